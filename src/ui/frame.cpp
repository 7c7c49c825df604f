/*
 * Builds the frame of a dialog in one go. The style named by the options gives the picture, the
 * sizes and the height of the title band; from the resulting size the constructor works out where
 * content, title and close button stand.
 */
#include "ui/frame.h"

#include <map>

namespace vq
{

namespace
{

struct Style {
    const char* picture;
    Size size;
    // A size wished by the layout is raised to this.
    Size least;
    float top; // the title band
};

const std::map<std::string, Style, std::less<>> styles = {
    {"MIN", {"frame_min", {560, 329}, {560, 329}, 47}},
    {"MID", {"frame_mid", {760, 475}, {760, 475}, 52}},
    {"MIDEX1", {"frame_mid_ex1", {466, 600}, {466, 475}, 52}},
    {"BIG", {"frame_big", {930, 600}, {760, 600}, 52}},
};

}

Frame::Frame(const FrameOptions& options, std::function<void()> close) : content_(add<Node>()), title_(add<QELabel>())
{
    const auto found = styles.find(options.frame);
    if (found == styles.end())
        throw DataError(fmt::format("there is no frame {}", options.frame));
    const Style& style = found->second;
    Size whole = style.size;
    // Any other count of numbers leaves the style's own size. Each side is raised by itself: "BIG"
    // with {700, 650} becomes 760 by 650.
    if (options.frameSize.size() == 2)
        whole = {std::max(options.frameSize[0], style.least.width), std::max(options.frameSize[1], style.least.height)};
    size(whole);
    onTouch([](Touch&) { return true; }); // what the parts don't take ends here

    add<Sprite>(style.picture).size(whole).pos(whole.width / 2, whole.height / 2).z(-1);
    auto& band = add<Sprite>("title_red");
    band.size(std::min(whole.width * 0.6f, 420.0f), band.size().height).pos(whole.width / 2, whole.height - 20);

    // Content starts at the lower left corner: a "BIG" frame of 930 by 600 leaves it 898 by 522.
    content_.anchor(0, 0).size(whole.width - 32, whole.height - style.top - 26).pos(16, 14);
    if (options.background == "nor") {
        // With fewer than two numbers in strip, at() throws.
        const Size room{content_.size().width - options.strip.at(0), content_.size().height - options.strip.at(1)};
        content_.add<Sprite>("panel_parchment").size(room).pos(room.width / 2, room.height / 2).z(-1);
    }

    title_.pos(whole.width / 2, whole.height - 16).z(1);
    title_.setString(options.title);
    add<QEButton>(QEButton::Options{.image = "close"})
        .onClicked(std::move(close))
        .pos(whole.width - 24, whole.height - style.top + 26)
        .z(2);
}

}
