/*
 * Builds a window frame: a picture behind everything, a content node inside its wooden border, and
 * a title band and close button on top. The size is settled first, since the content, the longest
 * title and the button's place are all worked out from it.
 */
#include "ui/windows/frame.h"

#include "ui/widgets/button.h"

namespace vq
{

namespace
{

struct Style {
    const char* picture;
    Size least;
    float top; // the height of the wood above the content
};

constexpr std::array<Style, 4> styles{{
    {"frame_min", {560, 329}, 47},
    {"frame_mid", {760, 475}, 52},
    {"frame_mid_ex1", {466, 475}, 52},
    {"frame_big", {760, 600}, 52},
}};

constexpr float side = 16;   // the wood left and right of the content
constexpr float bottom = 14; // and below it
constexpr float bandWidth = 300;
constexpr float bandEnds = 140; // of the band, where no letters stand

}

Frame::Frame(const FrameOptions& options, std::function<void()> close)
    : content_(add<Node>()), band_(add<Sprite>("title_red")),
      title_(add<QELabel>(TextOptions{.size = "qe_22", .color = "goldwhite", .face = "bold", .outline = "darkbrown"}))
{
    // The enum's value is the index, so the table must keep the enum's order; at() throws for a
    // value beyond it.
    const Style& style = styles.at(static_cast<std::size_t>(options.frame));
    const FrameSize usual = frameSize(options.frame);
    const auto [width, height] = options.frameSize[0] > 0 ? Size{options.frameSize[0], options.frameSize[1]}
                                                          : Size{float(usual.width), float(usual.height)};
    // Asking for 400 x 300 with the first style still gives 560 x 329, and so a content of 528 x
    // 256.
    const Size whole{std::max(width, style.least.width), std::max(height, style.least.height)};
    size(whole);
    stopTouches(); // those that no part takes end here

    add<Sprite>(style.picture).size(whole).pos(whole.width / 2, whole.height / 2).z(-1);
    content_.anchor(0, 0).size(whole.width - 2 * side, whole.height - style.top - 26).pos(side, bottom);
    if (options.background == FrameContBgStyle::eNor) {
        const Size room{content_.size().width - options.strip[0], content_.size().height - options.strip[1]};
        content_.add<Sprite>("panel_parchment").size(room).pos(room.width / 2, room.height / 2).z(-1);
    }

    band_.pos(whole.width / 2, whole.height - 20);
    title_.pos(whole.width / 2, whole.height - 16).z(1);
    setTitleName(options.title);
    add<QEButton>(QEButton::Options{.image = "close"})
        .onClicked(std::move(close))
        .name("frame_close")
        .pos(whole.width - 24, whole.height - 21)
        .z(2);
}

void Frame::setTitleName(std::string_view keyOrText)
{
    const float most = size().width - 120; // beside the corners and the button
    title_.setString(keyOrText).shrink(most - bandEnds);
    // A text 100 wide asks for 240 and gets the least, 300. The narrowest style, 466, makes `most`
    // 346; a frame under 420 wide would put it below bandWidth, which std::clamp doesn't allow.
    band_.size(std::clamp(title_.textSize().width + bandEnds, bandWidth, most), band_.size().height);
    band_.visible(!title_.text().empty());
}

}
