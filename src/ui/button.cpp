/*
 * A button keeps a few flags (enabled, resting, pressed, selected), and refresh() picks its
 * picture and the strength of its label from them. Touches go through touched(), which turns them
 * into presses and, when the finger lifts in the right place, into a click. arrange() places icon
 * and label afresh whenever the size or the words change.
 */
#include "ui/button.h"

#include "game/device.h"
#include "scene/pictures.h"

namespace vq
{

namespace
{

constexpr float margin = 12; // a finger is wider than a small button
constexpr float pressedScale = 0.95f;
// The two tags differ, so that stopping the long press leaves the zoom running.
constexpr int longPressTag = 888;
constexpr int zoomTag = 889;
constexpr float iconGap = 6;
constexpr float textRoom = 24; // that the caps of the picture take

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
    // Never narrower than the picture: with a picture of 100 and words of 80 the button becomes 80
    // + 48 = 128 wide.
    size(std::max(picture.width, options.text.empty() ? 0 : label_.textSize().width + 2 * textRoom), picture.height);
    refresh();
    touchMargin(margin);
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
    const float width = iconWidth + label_.textSize().width;
    // A long word in some language shrinks instead of leaving the button.
    const float fit = std::min(1.0f, (size().width - textRoom) / std::max(1.0f, width));
    const float left = (size().width - width * fit) / 2, middle = size().height / 2 + 2;
    if (icon_)
        icon_->pos(left + icon_->size().width * icon_->scale().x * fit / 2, middle);
    label_.setScale(fit).pos(left + (iconWidth + label_.textSize().width / 2) * fit, middle);
}

bool QEButton::touched(Touch& touch)
{
    const Vec2 at = fromWorld(touch.at());
    const bool inside = Rect{-margin, -margin, size().width + 2 * margin, size().height + 2 * margin}.contains(at);
    if (touch.began()) {
        if (!enabled_ || resting_.held())
            return false;
        press(true);
        return true;
    }
    // Remembered before press() changes it, since lifting the finger always releases the button.
    // Sliding off releases it too, and sliding back presses it again; a finger that lifts outside
    // clicks nothing.
    const bool wasPressed = pressed_;
    press(touch.moved() && inside);
    if (!touch.ended() || !inside || !wasPressed)
        return true;
    Device::current().music.playEffect(options_.sound);
    // The delayed call does nothing itself. It holds the rest for so many seconds, during which
    // new touches are turned away. The rest begins before the click is raised, so it already holds
    // while the handlers run.
    if (options_.limit > 0)
        performWithDelay([rest = rest()] {}, options_.limit);
    clicked_.raise();
    return true;
}

void QEButton::press(bool down)
{
    // Moves within the button end here; otherwise each would start the wait for the long press
    // anew.
    if (down == pressed_)
        return;
    pressed_ = down;
    refresh();
    body_.run(scaleTo(0.05, down ? pressedScale : 1), zoomTag);
    stop(longPressTag);
    if (down && longPress_)
        schedule(longPress_, longInterval_, 0, longPressTag);
}

void QEButton::refresh()
{
    const bool on = enabled_ && !resting_.held();
    const std::string state = !on ? "_disabled" : pressed_ || selected_ ? "_pressed" : "";
    // A picture without a variant for this state stays plain, and only the label's opacity tells
    // that the button is disabled.
    const bool own = Pictures::current().has(options_.image + state);
    face_.picture(own ? options_.image + state : options_.image);
    face_.size(size());
    label_.opacity(on ? 255 : 170);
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

QEButton& QEButton::setIsEnabled(bool enabled)
{
    enabled_ = enabled;
    if (!enabled)
        press(false);
    // Needed even after press(false), which does nothing when the button wasn't pressed.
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
    // The button keeps its size, so longer words shrink to fit.
    arrange();
    return *this;
}

}
