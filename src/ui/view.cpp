#include "ui/view.h"

#include "scene/gpu/capture.h"

namespace vq
{

namespace
{

constexpr int openTag = 7001;
constexpr float smallAtFirst = 0.8f;
constexpr float openScaleRate = 1.05f; // it grows a little too large, then settles
constexpr double openScaleDt1 = 0.2;
constexpr double openScaleDt2 = 0.1;
constexpr float smallAtLast = 0.9f;
constexpr double closing = 0.12;

// What the head of a layout says beside its frame.
struct Standing {
    Value frame, size;
    bool full = false;
    bool scale = true;     // it grows into sight
    bool mask = true;      // darkens what lies behind
    float maskAlpha = 170; // so much, of 255

    static void fields(auto& f)
    {
        f("frame", &Standing::frame);
        f("size", &Standing::size);
        f("full", &Standing::full);
        f("scale", &Standing::scale);
        f("mask", &Standing::mask);
        f("maskAlpha", &Standing::maskAlpha);
    }
};

constexpr std::array typeOfFrame{ViewType::SMALL_VIEW, ViewType::MID_VIEW, ViewType::MID_EXT_VIEW,
                                 ViewType::LARGE_VIEW};

// A window that closes is gone at once, with all that is bound to it. What the player sees go is its picture.
void showGoing(Node& panel, const Sprite* mask, Node& layer)
{
    Node& trace = layer.add<Node>().anchor(0, 0);
    if (!trace.stage())
        return; // the whole scene ends
    Device::current().music.playEffect("dialog_close");
    if (mask) {
        auto& dusk = trace.add<Sprite>("plain").size(mask->size());
        dusk.pos(trace.fromWorld(mask->worldPos())).color(mask->color()).opacity(mask->opacity());
        dusk.run(fadeOut(closing));
    }
    fadeAway(panel, trace, closing, smallAtLast);
    trace.run(sequence(wait(closing), removal()));
}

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
    removeAllChildren();
    endTies();
    panel_ = frame_ = nullptr;
    mask_ = nullptr;
    content_ = this;

    layout_ = std::make_unique<Layout>(text, file);
    if (game.device.pictures)
        game.device.pictures->expect(layout_->words());
    const auto standing = readRecord<Standing>(layout_->head(), file);
    maskAlpha_ = standing.maskAlpha;
    if (window_) {
        // As large as the page of its window.
    } else if (!standing.frame.is_null()) {
        const auto options = readRecord<FrameOptions>(layout_->head(), file);
        registerViewType(typeOfFrame.at(static_cast<std::size_t>(options.frame)));
        panel_ = frame_ = &add<Frame>(options, [this] { closeView(); });
        content_ = &frame_->content();
    } else if (!standing.size.is_null()) {
        panel_ = content_ = &add<Node>();
        panel_->size(layout_->sizeIn(game.stage.size()));
        panel_->stopTouches();
    } else {
        size(game.stage.size());
        if (standing.full)
            registerViewType(ViewType::FULL_VIEW);
    }
    if (panel_) {
        size(panel_->size());
        panel_->pos(size().width / 2, size().height / 2);
        if (standing.mask)
            addMask();
        if (!standing.scale)
            panel_ = nullptr;
    }
    layout_->addTo(*content_, game.stage.coveredIn(content_->size()));
    if (!window_)
        onKey([this](const std::string& key) { return key == "back" && goBack(); });
    build();
}

// What the back key does: the same as a tap on the view's way out. False when it has none.
bool View::goBack()
{
    // A view that goes on with a tap anywhere has a part "glass" over all others.
    if (const Node* glass = child("glass")) {
        game.stage.tap(glass->worldBounds().centre());
        return true;
    }
    if (frame_ || mask_) {
        closeView();
        return true;
    }
    const auto* back = dynamic_cast<const QEButton*>(child("back"));
    if (!back || !back->visible())
        return false;
    game.stage.tap(back->worldBounds().centre());
    return true;
}

View& View::addPage(Node& room, std::unique_ptr<View> page)
{
    View& added = *page;
    added.window_ = this;
    added.size(room.size());
    added.prepare();
    room.addChild(std::move(page)).pos(room.size().vec() * 0.5f);
    return added;
}

View& View::addPage(Node& room, const std::string& path)
{
    const auto& views = game.device.features.views;
    const auto factory = views.find(path);
    if (factory == views.end())
        throw Error(fmt::format("there is no view {}", path));
    std::unique_ptr<BaseView> made = factory->second(game);
    auto* page = dynamic_cast<View*>(made.get());
    require(page, "a page comes from a layout");
    made.release();
    return addPage(room, std::unique_ptr<View>(page));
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
    // Larger than the screen, since the window may grow.
    mask_->color(rgb(0x120803)).opacity(maskAlpha_).size(screen.width * 3, screen.height * 3);
    mask_->pos(size().width / 2, size().height / 2).z(-1);
    mask_->onClick([this](const Touch&) { closeView(); });
}

// An open window has darkened the screen already, so the next one above it needs little more.
bool View::isDarkBehind() const
{
    const auto darkens = [this](const auto& other) {
        const auto* view = dynamic_cast<const View*>(other.get());
        return view && view != this && view->mask_ && view->visible();
    };
    BaseScene* scene = game.scenes.getScene();
    return std::ranges::any_of(parent()->children(), darkens) ||
           (scene && std::ranges::any_of(scene->getUILayer().children(), darkens));
}

bool View::onCloseView()
{
    if (window_)
        window_->closeView();
    return window_ != nullptr;
}

// Until it has arrived, nothing on the screen can be touched.
void View::onEnter()
{
    if (!panel_)
        return arrived();
    opening_ = game.stage.lockTouch();
    game.device.music.playEffect("dialog_open");
    panel_->setScale(smallAtFirst).opacity(0);
    panel_->run(sequence(together(scaleTo(openScaleDt1, openScaleRate), fadeIn(openScaleDt1 / 2)),
                         scaleTo(openScaleDt2, 1), call([this] { arrived(); })),
                openTag);
    if (mask_) {
        mask_->opacity(0);
        mask_->run(fadeTo(openScaleDt1, isDarkBehind() ? maskAlpha_ / 2 : maskAlpha_), openTag);
    }
}

void View::arrived()
{
    opening_.release();
    guard("view", [&] { onScaleOver(); });
    tellEntered();
}

void View::onExit()
{
    opening_.release();
    const bool isInFront = visible() && parent()->children().back().get() == this;
    if (panel_ && isInFront && game.device.window)
        showGoing(*panel_, mask_, *parent());
    BaseView::onExit();
}

void View::onResize()
{
    if (layout_)
        layout_->arrange(game.stage.coveredIn(content_->size()));
}

void openAbove(std::unique_ptr<View> view, bool onTop)
{
    Game& game = view->game;
    view->prepare();
    view->pos(game.stage.centre());
    BaseScene* scene = game.scenes.getScene();
    if (!scene)
        game.stage.root().addChild(std::move(view), SceneManager::MAXIMUM_LEVEL);
    else if (onTop)
        scene->views.ask(std::move(view), game.stage.root(), SceneManager::MAXIMUM_LEVEL);
    else
        scene->views.ask(std::move(view), scene->getUILayer());
}

}
