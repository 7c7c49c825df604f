#include "ui/view.h"

namespace vq
{

namespace
{

constexpr float maskOpacity = 170;
constexpr int openTag = 7001;

const std::map<std::string, ViewType, std::less<>> typeOfFrame = {
    {"MIN", ViewType::SMALL_VIEW},
    {"MIDEX1", ViewType::MID_EXT_VIEW},
    {"MID", ViewType::MID_VIEW},
    {"BIG", ViewType::LARGE_VIEW},
};

}

void View::asPage(Size room)
{
    isPage_ = true;
    size(room);
}

void View::prepare()
{
    const std::string file = "layouts/" + layoutName_ + ".json";
    const auto built = game.device.packs.load(file, [&](const std::string& text) {
        buildFrom(text, file);
        return true;
    });
    if (!built)
        throw DataError(fmt::format("there is no good layout {}", file));
}

void View::buildFrom(const std::string& text, const std::string& file)
{
    // What an attempt with a broken layout has left behind goes first.
    while (!children().empty())
        children().back()->removeNow();
    endTies();
    frame_ = nullptr;
    mask_ = nullptr;
    content_ = this;

    layout_ = std::make_unique<Layout>(text, file);
    const auto options = readRecord<FrameOptions>(layout_->head(), file);
    if (!isPage_ && !options.frame.empty()) {
        registerViewType(typeOfFrame.at(options.frame));
        frame_ = &add<Frame>(options, [this] { closeView(); });
        size(frame_->size());
        frame_->pos(size().width / 2, size().height / 2);
        content_ = &frame_->content();
        if (options.mask)
            addMask();
    } else if (!isPage_) {
        size(game.stage.size());
        if (getViewType() == ViewType::UNKOWN_TYPE_VIEW && layout_->head().value("full", false))
            registerViewType(ViewType::FULL_VIEW);
    }
    layout_->addTo(*content_);
    build();
}

void View::setTitleName(std::string_view keyOrText)
{
    if (frame_)
        frame_->setTitleName(keyOrText);
}

void View::addMask()
{
    const Size& screen = game.stage.size();
    mask_ = &add<Sprite>("plain");
    mask_->color(rgb(0x120803)).opacity(maskOpacity).size(screen.width + 4, screen.height + 4);
    mask_->pos(size().width / 2, size().height / 2).z(-1);
    mask_->onClick([this](const Touch&) { closeView(); });
}

void View::onEnter()
{
    if (frame_)
        open();
    BaseView::onEnter();
}

// Grows into sight; until it has settled nothing on the screen can be touched.
void View::open()
{
    frame_->setScale(0.8f).opacity(0);
    Hold lock = game.stage.lockTouch();
    frame_->run(sequence(together(ease(Ease::backOut, scaleTo(0.22, 1)), fadeIn(0.12)),
                         call([lock]() mutable { lock.release(); })),
                openTag);
    if (mask_) {
        mask_->opacity(0);
        mask_->run(fadeTo(0.2, maskOpacity));
    }
}

void View::onResize()
{
    if (layout_)
        layout_->arrange();
}

}
