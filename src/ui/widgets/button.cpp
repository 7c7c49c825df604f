#include "ui/widgets/button.h"

#include "game/base_view.h"
#include "game/device.h"
#include "scene/clip.h"
#include "scene/gpu/filters.h"
#include "scene/text/plain_text.h"
#include "ui/tips/tips.h"
#include "ui/widgets/red_dot.h"

namespace vq
{

namespace
{

constexpr float pressedScale = 0.95f;
constexpr int longPressTag = 888;
constexpr int tipsTag = 999;
constexpr double tipsPatience = 1.3;
constexpr double longestTap = 0.3; // a finger that stays longer holds the button down
constexpr int zoomTag = 889;
constexpr float iconGap = 6;
constexpr float textRoom = 28;    // that the caps of the picture take
constexpr float lineRoom = 8;     // the same above and below
constexpr float linesRoom = 14;   // for two lines, of which the upper one comes near the rim
constexpr float twoLines = 0.75f; // a line that would get smaller than this is put on two

// Whether lines of this width cut no word, by the average width of a letter.
bool wordsFit(const QELabel& label, float width)
{
    std::size_t longest = 0, from = 0;
    for (const std::size_t to : lineBreaks(label.text())) {
        longest = std::max(longest, to - from);
        from = to;
    }
    return label.textSize().width * static_cast<float>(longest) <= width * static_cast<float>(label.text().size());
}

bool hasButtonAt(const Node& node, Vec2 at)
{
    const auto* clip = dynamic_cast<const ClipRect*>(&node);
    if (!node.visible() || (clip && !clip->containsWorld(at)))
        return false;
    if (const auto* button = dynamic_cast<const QEButton*>(&node))
        return button->containsWorld(at);
    return std::ranges::any_of(node.children(), [at](const auto& child) { return hasButtonAt(*child, at); });
}

// Whether a finger that misses a button is right on another one of its view. Who taps on one that is disabled means
// that one, too.
bool isOnNeighbour(const Node& button, Vec2 at)
{
    const Node* view = &button;
    while (view->parent() && !dynamic_cast<const BaseView*>(view))
        view = view->parent();
    return !button.containsWorld(at) && hasButtonAt(*view, at);
}

}

QEButton::QEButton(const Options& options)
    : options_(options), body_(add<Node>()), face_(body_.add<Sprite>()),
      label_(body_.add<QELabel>(TextOptions{
          .text = options.text, .size = options.font, .color = options.color, .face = "bold", .outline = "darkbrown"})),
      resting_([this](bool) { refresh(); }), enabled_(options.enabled)
{
    if (options_.image.empty())
        options_.image = "btn_" + options.style;
    if (!options.icon.empty())
        icon_ = &body_.add<Sprite>(options.icon);
    face_.picture(options_.image);
    const Size picture = face_.picture().size;
    size(std::max(picture.width, options.text.empty() ? 0 : label_.textSize().width + 2 * textRoom), picture.height);
    refresh();
    touchMargin(options.margin);
    onTouch([this](Touch& touch) { return touched(touch); });
}

void QEButton::onResize()
{
    arrange();
}

void QEButton::arrange()
{
    body_.size(size()).pos(size().width / 2, size().height / 2);
    face_.size(size()).pos(size().width / 2, size().height / 2);
    const float iconWidth = icon_ ? icon_->size().width * icon_->scale().x + (label_.text().empty() ? 0 : iconGap) : 0;
    const float room = size().width - textRoom;
    const auto fitting = [&](float rim) {
        const Size words = label_.textSize();
        return std::min({1.0f, room / std::max(1.0f, iconWidth + words.width),
                         (size().height - rim) / std::max(1.0f, words.height)});
    };
    // Long words in some language take two lines where those are easier to read, and shrink before they leave the
    // button.
    label_.wrap(0);
    float fit = fitting(lineRoom);
    const float lineWidth = room / twoLines - iconWidth;
    if (label_.textSize().width > lineWidth && wordsFit(label_, lineWidth)) {
        label_.wrap(lineWidth);
        const float onTwo = fitting(linesRoom);
        if (onTwo < fit)
            label_.wrap(0);
        fit = std::max(fit, onTwo);
    }
    const Size words = label_.textSize();
    const float width = iconWidth + words.width;
    const float left = (size().width - width * fit) / 2, middle = size().height / 2 + 2;
    if (icon_)
        icon_->pos(left + icon_->size().width * icon_->scale().x * fit / 2, middle);
    label_.setScale(fit).pos(left + (iconWidth + words.width / 2) * fit, middle);
}

bool QEButton::touched(Touch& touch)
{
    if (touch.began()) {
        if (isOnNeighbour(*this, touch.at()))
            return false;
        press(true);
        return true;
    }
    const bool inside = containsWorld(touch.at(), options_.margin);
    const bool wasPressed = pressed_;
    press(touch.moved() && inside);
    if (!touch.ended() || !inside || !wasPressed)
        return true;
    Device::current().music.playEffect(options_.sound);
    if (options_.limit > 0)
        performWithDelay([rest = rest()] {}, options_.limit);
    clicked_.raise();
    return true;
}

void QEButton::press(bool down)
{
    if (down == pressed_)
        return;
    pressed_ = down;
    refresh();
    body_.run(scaleTo(0.05, down ? pressedScale : 1), zoomTag);
    stop(longPressTag);
    if (down && longPress_)
        run(sequence(wait(std::max(0.0, longestTap - longInterval_)),
                     forever(sequence(wait(longInterval_), call(longPress_)))),
            longPressTag);
    stop(tipsTag);
    if (down && tips_)
        performWithDelay(
            [this] {
                enableTouch(false).enableTouch(true); // this touch is over, wherever the finger goes
                tips_();
            },
            tipsPatience, tipsTag);
}

void QEButton::refresh()
{
    const bool on = enabled_ && !resting_.held();
    enableTouch(on);
    const std::string state = !on ? "_disabled" : pressed_ || selected_ ? "_pressed" : "";
    const bool own = Pictures::current().has(options_.image + state);
    face_.picture(own ? options_.image + state : options_.image).size(size());
    face_.filter(on || own ? Filter() : greyFilter());
    label_.opacity(on ? 255 : 220); // fainter, but still easy to read
    // A disabled button shows no red dot.
    if (QERedDot* mark = getBindRedDot(*this))
        mark->opacity(on ? 255 : 0);
}

QEButton& QEButton::onClicked(Owner& owner, std::function<void()> handler)
{
    clicked_.bind(owner, std::move(handler));
    return *this;
}

QEButton& QEButton::onLongPressed(std::function<void()> handler, double interval)
{
    longPress_ = std::move(handler);
    longInterval_ = interval;
    return *this;
}

QEButton& QEButton::onLongPressedShowTips(std::string keyOrText)
{
    tips_ = [this, keyOrText = std::move(keyOrText)] { showTips(*this, keyOrText); };
    return *this;
}

QEButton& QEButton::setIsEnabled(bool enabled)
{
    enabled_ = enabled;
    refresh();
    return *this;
}

QEButton& QEButton::setIsSelected(bool selected)
{
    selected_ = selected;
    refresh();
    return *this;
}

QEButton& QEButton::setLabelString(std::string_view keyOrText)
{
    label_.setString(keyOrText);
    arrange();
    return *this;
}

}
