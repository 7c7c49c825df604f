#include "ui/notices/float_msg.h"

#include "game/plot_event.h"
#include "ui/icons/icon.h"

namespace vq
{

namespace
{

constexpr float height = 100; // of its centre above the lower edge
constexpr float lineGap = 6;
constexpr float rim = 5;          // free at the right, inside the safe area
constexpr Size onlyRoom{250, 84}; // for the text of a card that has nothing else
constexpr Size headlineRoom{174, 54};
constexpr float textWidth = 200;
constexpr double slideTime = 1;
constexpr int slideTag = 7002;

std::string cardOf(const FloatMsg& msg)
{
    return "card " + msg.id + " " + msg.item;
}

}

QEFloatMsgView::QEFloatMsgView(Game& its, FloatMsg msg)
    : View(its, msg.btntext.empty() ? "float_label" : "float_msg", "app.ui.QEFloatMsgView"), msg_(std::move(msg))
{
    name(cardOf(msg_));
}

void QEFloatMsgView::build()
{
    QELabel& headline = label("text1").setString(msg_.text1);
    button("close").onClicked([this] { closeView(); });
    if (msg_.btntext.empty())
        return fitInto(headline, onlyRoom);
    QEButton& go = button("go");
    fitInto(headline, headlineRoom);
    QELabel& text = label("text2").setString(msg_.text2);
    text.pos(headline.pos().x, headline.bounds().y - lineGap);
    fitInto(text, {textWidth, text.pos().y - go.bounds().top()});
    part<QEIcons>("icon").show({.id = msg_.item, .num = msg_.num});
    go.setLabelString(msg_.btntext).onClicked([this] {
        if (leaving_)
            return;
        pressed_.raise();
        closeView();
    });
    // As high as the card, so that the guide's arrow stands above it and leaves its text free.
    const Size spot{go.size().width, 2 * (size().height - go.pos().y)};
    game.controls.registerControlID("btn_float_msg_ok", {.ctrl = &go, .size = spot});
}

void QEFloatMsgView::onEnter()
{
    View::onEnter();
    pos(game.stage.size().width + size().width / 2, game.stage.safeArea().y + height);
    slide(-way(), [this] { tell(true); });
}

bool QEFloatMsgView::onCloseView()
{
    if (!std::exchange(leaving_, true)) {
        name({}); // so that the next news of this kind find the new card, not this one
        slide(way(), [this] { removeNow(); });
    }
    return true;
}

// From behind the edge of the screen to its place.
float QEFloatMsgView::way() const
{
    return size().width + rim + game.stage.size().width - game.stage.safeArea().right();
}

void QEFloatMsgView::slide(float way, std::function<void()> then)
{
    run(sequence(ease(Ease::sineOut, moveBy(slideTime, {way, 0})), call(std::move(then))), slideTag);
}

void QEFloatMsgView::tell(bool shown)
{
    game.events.dispatchEvent(
        {PlotEvent::FloatMsgShow, {{"bShow", shown}, {"view", path()}, {"id", msg_.id}, {"item", msg_.item}}});
}

// The card isn't opened by `views`, so the player can go on with the open views while it stands there.
Weak<QEFloatMsgView> showFloatMsg(Game& game, const FloatMsg& msg, Owner& owner, std::function<void()> go)
{
    BaseScene* scene = game.scenes.getScene();
    Node& layer = scene ? scene->getUILayer() : game.stage.root();
    if (!msg.id.empty())
        if (auto* before = dynamic_cast<QEFloatMsgView*>(layer.child(cardOf(msg))))
            before->closeView();
    auto card = std::make_unique<QEFloatMsgView>(game, msg);
    card->prepare();
    if (go)
        card->pressed_.bind(owner, std::move(go));
    return static_cast<QEFloatMsgView&>(layer.addChild(std::move(card)));
}

}
