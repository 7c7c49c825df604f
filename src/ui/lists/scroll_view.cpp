#include "ui/lists/scroll_view.h"

#include "scene/tween.h"

namespace vq
{

namespace
{

constexpr float deadZone = 5;      // a finger never rests quite still
constexpr float tapRoom = 20;      // so far a tap may stray; a finger that goes farther drags
constexpr float sureSpeed = 600;   // a finger as fast as this drags, however short its way is yet
constexpr float give = 0.5f;       // of the finger's way, past an edge
constexpr float overshoot = 60;    // a glide goes no farther past an edge
constexpr float notchLength = 60;  // that the mouse wheel scrolls
constexpr double glideTime = 0.3;  // after the slowest flick
constexpr float glideReach = 0.2f; // as far as the finger would have gone in so many seconds
constexpr double shortestGlide = 0.1;
constexpr double barTime = 0.3;
constexpr double bounceTime = 0.3;
constexpr float barWidth = 6;
constexpr float shortestBar = 24;
constexpr float barOpacity = 200;
constexpr float fadeLength = 24;

float largest(Vec2 way)
{
    return std::max(std::abs(way.x), std::abs(way.y));
}

}

UIScrollView::UIScrollView(const Options& options)
    : ClipRect({}), content_(add<Node>()), direction_(options.direction), length_(options.length),
      bounce_(options.bounce)
{
    content_.anchor(0, 1);
    if (options.bar) {
        bar_ = &add<Sprite>("scroll_bar");
        bar_->opacity(0);
    }
    onTouchFirst([this](Touch& touch) { return touched(touch); });
}

void UIScrollView::onResize()
{
    const auto [width, height] = size();
    contentSize(vertical() ? Size{width, length_ > 0 ? length_ : height} : Size{length_ > 0 ? length_ : width, height});
}

void UIScrollView::contentSize(Size size)
{
    const bool resized = size != content_.size();
    content_.size(size);
    if (finger_ == none && !running(slideTag))
        scrolled_ = inside(scrolled_);
    shift({});
    if (resized || scrolled_ != told_)
        tell();
}

void UIScrollView::tell()
{
    told_ = scrolled_;
    moved_.raise();
}

void UIScrollView::stack(float gap)
{
    float height = -gap;
    for (const auto& child : content_.children())
        if (child->visible())
            height += child->bounds().height + gap;
    length_ = std::max(height, size().height);
    float top = length_;
    for (const auto& child : content_.children()) {
        if (!child->visible())
            continue;
        const Rect box = child->bounds();
        child->pos(child->pos() + Vec2{size().width / 2 - box.centre().x, top - box.top()});
        top -= box.height + gap;
    }
    contentSize({size().width, length_});
}

Vec2 UIScrollView::farthest() const
{
    return {std::max(0.0f, content_.size().width - size().width),
            std::max(0.0f, content_.size().height - size().height)};
}

Vec2 UIScrollView::inside(Vec2 place) const
{
    const Vec2 end = farthest();
    return {std::clamp(place.x, 0.0f, end.x), std::clamp(place.y, 0.0f, end.y)};
}

void UIScrollView::shift(Vec2 way)
{
    scrolled_ += way;
    content_.pos(-scrolled_.x, size().height + scrolled_.y);
}

void UIScrollView::place(Vec2 scrolled)
{
    scrolled_ = bounce_ ? scrolled : inside(scrolled);
    shift({});
    contentMoved();
    if (bar_)
        showBar(true);
    tell();
}

void UIScrollView::slide(Vec2 way, double seconds, Ease kind, std::function<void()> then)
{
    gliding_ = false;
    // Moves by small steps, so that it doesn't undo a `shift` on the way.
    auto step = [this, way, kind](Node&, float& done, float part) {
        const float now = eased(kind, part);
        place(scrolled_ + way * (now - std::exchange(done, now)));
    };
    run(sequence(tween(seconds, nothingDone, step), call(std::move(then))), slideTag);
}

// A side fades where more content is hidden behind it, unless it lies on the edge of the screen.
Insets UIScrollView::fade() const
{
    if (!showsMore_ || !stage())
        return {};
    const auto [width, height] = size();
    const Vec2 after = farthest() - scrolled_;
    const auto side = [this](float hidden, Vec2 outside) {
        const Size& screen = stage()->size();
        const bool framed = Rect{0, 0, screen.width, screen.height}.contains(worldOf(outside));
        return framed ? std::clamp(hidden, 0.0f, fadeLength) : 0;
    };
    return {side(scrolled_.x, {-1, height / 2}), side(after.y, {width / 2, -1}), side(after.x, {width + 1, height / 2}),
            side(scrolled_.y, {width / 2, height + 1})};
}

void UIScrollView::scrollTo(Vec2 target, double seconds, std::function<void()> then)
{
    scrollBy(target - scrolled_, seconds, std::move(then));
}

void UIScrollView::scrollBy(Vec2 way, double seconds, std::function<void()> then)
{
    if (seconds <= 0) {
        stop(slideTag);
        place(inside(scrolled_ + way));
        return showBar(false);
    }
    if (running(slideTag))
        return;
    slide(inside(scrolled_ + way) - scrolled_, seconds, Ease::sineOut, [this, then = std::move(then)] {
        settle();
        if (then)
            then();
    });
}

void UIScrollView::scrollToNode(const Node& node, double seconds)
{
    const Vec2 low = fromWorld(node.worldOf({})), high = fromWorld(node.worldOf(node.size().vec()));
    auto way = [](float from, float to, float room) {
        return from < 0 ? from : to > room ? std::min(from, to - room) : 0;
    };
    scrollBy({way(low.x, high.x, size().width), way(size().height - high.y, size().height - low.y, size().height)},
             seconds);
}

void UIScrollView::settle()
{
    const Vec2 way = inside(scrolled_) - scrolled_;
    if (largest(way) > nearly)
        return slide(way, bounceTime, Ease::backOut, [this] { settle(); });
    if (way != Vec2())
        place(inside(scrolled_));
    showBar(false);
}

void UIScrollView::release(Vec2 speed)
{
    if (largest(speed) < flickSpeed)
        return settle();
    // A faster one takes longer to lose its speed.
    const float longer = std::pow(largest(speed) / flickSpeed, 0.6f);
    const Vec2 end = farthest(), way = speed * (glideReach * longer), far = scrolled_ + way;
    // Content that is past an edge already doesn't come back by this.
    const Vec2 target{std::clamp(far.x, std::min(scrolled_.x, -overshoot), std::max(scrolled_.x, end.x + overshoot)),
                      std::clamp(far.y, std::min(scrolled_.y, -overshoot), std::max(scrolled_.y, end.y + overshoot))};
    // An edge shortens the way, not the speed at which it begins.
    const float part = largest(target - scrolled_) / largest(way);
    slide(target - scrolled_, std::max(glideTime * longer * part, shortestGlide), Ease::sineOut, [this] { settle(); });
    gliding_ = true;
}

void UIScrollView::roll(float notches)
{
    const float way = notches * notchLength;
    scrollBy(vertical() ? Vec2{0, way} : Vec2{way, 0});
}

// ---- The finger

void UIScrollView::setScrollEnabled(bool enabled)
{
    enabled_ = enabled;
    if (!enabled && std::exchange(finger_, none) != none)
        settle();
}

bool UIScrollView::touched(Touch& touch)
{
    if (touch.byWheel()) {
        if (touch.began() && touch.finger.turn != 0 && enabled_ && !held())
            roll(-touch.finger.turn);
        return true;
    }
    if (touch.began()) {
        if (!enabled_ || finger_ != none)
            return true;
        finger_ = touch.finger.id;
        dragged_ = false;
        inner_ = {};
        // A finger that stops a glide means the content, and nothing that happens to come by below it.
        if (gliding_ && running(slideTag))
            touch.takeOver();
        stop(slideTag);
        for (Node* outer = parent(); outer; outer = outer->parent())
            if (auto* view = dynamic_cast<UIScrollView*>(outer))
                view->inner_ = view->inner_ ? view->inner_ : Weak(this);
        return true;
    }
    if (touch.finger.id != finger_)
        return true;
    if (touch.moved()) {
        drag(touch);
        return true;
    }
    finger_ = none;
    if (!dragged_ || touch.cancelled()) {
        settle();
        return true;
    }
    const Finger& finger = touch.finger;
    const Vec2 past = (scrolled_ - inside(scrolled_)) * (1 / give), speed = wayOf(finger.at, finger.at + finger.speed);
    if (isSure(touch))
        release(speed);
    else
        settle();
    if (past != Vec2())
        pulled_.raise(past);
    return true;
}

void UIScrollView::drag(Touch& touch)
{
    const Vec2 way = touch.finger.start - touch.at();
    if (!dragged_ && (!follows(way) || leftToInner(way)))
        return;
    dragged_ = true;
    if (isSure(touch))
        touch.takeOver();
    place(pulledBy(wayOf(touch.finger.before, touch.at())));
}

// Where the content goes when the finger moves it on.
Vec2 UIScrollView::pulledBy(Vec2 way) const
{
    const Vec2 edge = inside(scrolled_), finger = edge + (scrolled_ - edge) * (1 / give) + way, end = inside(finger);
    return end + (finger - end) * give;
}

// Whether a finger that has gone this way since it came down drags the view.
bool UIScrollView::follows(Vec2 way) const
{
    const float own = largest(along(way));
    return own >= deadZone && own >= largest(way);
}

// Whether a view inside this one has more to show that way.
bool UIScrollView::leftToInner(Vec2 way) const
{
    if (!inner_)
        return false;
    const Vec2 end = inner_->farthest(), own = inner_->along(way);
    const bool more = (own.x != 0 && end.x > 0) || (own.y != 0 && end.y > 0);
    return (more && inner_->enabled_ && inner_->follows(way)) || inner_->leftToInner(way);
}

// Whether the finger has gone too far or too fast for a tap.
bool UIScrollView::isSure(const Touch& touch) const
{
    const Finger& finger = touch.finger;
    return largest(along(finger.at - finger.start)) > tapRoom || largest(along(finger.speed)) >= sureSpeed;
}

// The part of a finger's way that the content can follow, right and down.
Vec2 UIScrollView::along(Vec2 way) const
{
    return {vertical() && direction_ != ScrollDirection::both ? 0 : way.x, vertical() ? -way.y : 0};
}

// How far the content goes, right and down, with a finger that moves from one place of the world to another.
Vec2 UIScrollView::wayOf(Vec2 from, Vec2 to) const
{
    return along(fromWorld(from) - fromWorld(to));
}

void UIScrollView::showBar(bool shown)
{
    if (!bar_)
        return;
    const Vec2 end = farthest();
    const bool upright = vertical();
    const float room = upright ? size().height : size().width, far = upright ? end.y : end.x;
    if (!shown || far <= 0) {
        if (!bar_->running())
            bar_->run(fadeTo(barTime, 0));
        return;
    }
    const float length = std::max(shortestBar, room * room / (room + far));
    const float at = std::clamp((upright ? scrolled_.y : scrolled_.x) / far, 0.0f, 1.0f) * (room - length);
    bar_->stopAll();
    bar_->size(barWidth, length).opacity(barOpacity);
    if (upright)
        bar_->pos(size().width - barWidth / 2, room - at - length / 2);
    else
        bar_->rotation(90).pos(at + length / 2, barWidth / 2);
}

}
