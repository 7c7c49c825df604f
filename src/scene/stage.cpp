#include "scene/stage.h"

namespace vq
{

namespace
{
constexpr int wheelFingers = -2;   // and the next; no real finger has such a number
constexpr double doubleTap = 0.25; // seconds; sooner nobody has seen what is there now
constexpr double surprise = 0.5;   // sooner nobody can mean what he hasn't expected there
constexpr double insistence = 1.2; // who taps on for so long has seen it, and wants it
constexpr float samePlace = 30;

bool isWithin(const Node* node, const Node* whole)
{
    while (node && node != whole)
        node = node->parent();
    return node != nullptr;
}
}

Stage::Stage(Size size)
    : size_(size), touchLock_([this](bool held) {
          if (held)
              touches_.cancelAll();
      }),
      root_(std::make_unique<Node>())
{
    root_->anchor(0, 0).size(size);
    root_->enter(*this);
}

Stage::~Stage()
{
    root_->exit();
    root_->leaving_ = true;
    root_->cleanup();
}

void Stage::follow(Node& node, const Size& before, const Size& now)
{
    for (const auto& child : node.children()) {
        if (child->pos() == Vec2{before.width / 2, before.height / 2})
            child->pos(now.width / 2, now.height / 2);
        if (child->size() != before)
            continue;
        follow(*child, before, now);
        if (now != before)
            child->size(now);
        else
            child->onResize(); // its edges are covered in another way
    }
}

void Stage::resize(Size size, const Insets& covered)
{
    const Size before = std::exchange(size_, size);
    if (std::exchange(covered_, covered) != covered || size != before)
        follow(*root_, before, size);
    root_->size(size);
}

Rect Stage::safeArea() const
{
    return {covered_.left, covered_.bottom, size_.width - covered_.left - covered_.right,
            size_.height - covered_.bottom - covered_.top};
}

void Stage::step(double seconds)
{
    std::exchange(gone_, {}).clear();
    touches_.pass(static_cast<float>(seconds));
    lastTouch_.ago += seconds;
    kept_.rest += seconds;
    kept_.vain += seconds;
    const auto leaving = std::exchange(leaving_, {});
    for (const auto& node : leaving)
        if (node)
            node->removeNow();

    // Nodes that get something to do meanwhile begin with the next step; those that leave empty their place.
    const float passed = static_cast<float>(seconds) * timeFactor_;
    const std::size_t count = busy_.size();
    for (std::size_t i = 0; i < count; ++i)
        if (busy_[i] && !busy_[i]->paused())
            busy_[i]->step(passed);

    std::size_t kept = 0;
    for (Node* node : busy_) {
        if (!node)
            continue;
        const bool idle = node->running_.empty() && !(node->extras_ && node->extras_->frame);
        node->busyAt_ = idle ? -1 : static_cast<int>(kept);
        if (!idle)
            busy_[kept++] = node;
    }
    busy_.resize(kept);
}

void Stage::draw(Canvas& canvas)
{
    root_->render(canvas);
}

void Stage::touchBegan(int finger, Vec2 at)
{
    if (kept_.rest >= surprise || kept_.vain >= insistence)
        kept_.in = {}; // he has seen what is there now
    const double vain = std::exchange(kept_.vain, 0);
    const LastTouch last = lastTouch_;
    const bool isSecond = distance(at, last.at) < samePlace;
    if (touchLocked())
        return;
    if (isSecond && last.ago < last.shut) {
        lastTouch_.shut = lastTouch_.shutForOthers = 0; // a third one is meant
        return;
    }
    touches_.began(*root_, finger, at);
    const Node* const holder = touches_.holder(finger);
    const bool isNarrowed = std::exchange(isNarrowed_, false);
    const bool isSurprised = (isNarrowed || (isSecond && last.ago < last.shutForOthers)) && !last.meant(holder);
    const bool isKeptOff =
        distance(at, kept_.to.at) < samePlace && isWithin(holder, kept_.in.get()) && !kept_.to.meant(holder);
    if (isKeptOff && !isNarrowed)
        kept_.vain = vain; // one more that was lost for it
    if (isKeptOff || isSurprised) {
        touches_.allowOnlyDrag(finger);
        lastTouch_.shut = lastTouch_.shutForOthers = 0;
    }
}

void Stage::touchEnded(int finger, Vec2 at)
{
    if (distance(at, kept_.to.at) < samePlace)
        kept_.rest = 0; // also if this tap is lost
    if (touches_.onlyDrags(finger))
        lastTouch_.ago = 0; // this tap is lost, and the one before it stays the last
    else if (const Node* holder = touches_.holder(finger))
        lastTouch_ = {.at = at, .holder = holder, .name = holder->name()};
    touches_.ended(finger, at);
}

bool Stage::LastTouch::meant(const Node* node) const
{
    const bool isThere = holder && holder->containsWorld(at);
    return node == holder.get() || (node && !isThere && !name.empty() && node->name() == name);
}

void Stage::loseDoubleTap()
{
    lastTouch_.shut = doubleTap;
    lastTouch_.shutForOthers = surprise;
    kept_.vain = 0; // only now he can see what lies there
}

void Stage::asksServer()
{
    if (lastTouch_.ago > 0)
        return;
    lastTouch_.shut = doubleTap;
    lastTouch_.shutForOthers = std::max(lastTouch_.shutForOthers, doubleTap);
}

bool Stage::narrowToLastTap(Vec2 at)
{
    isNarrowed_ = distance(at, lastTouch_.at) < samePlace;
    return isNarrowed_;
}

void Stage::wheel(Vec2 at, float turn)
{
    if (turn == 0 || touchLocked()) // without a turn it was pushed sideways
        return;
    touches_.began(*root_, wheelFingers, at, turn);
    touchCancelled(wheelFingers);
    const float reach = 100, moved = reach + (turn > 0 ? 16.0f : -16.0f);
    touchBegan(wheelFingers, at - Vec2{reach, 0});
    touchBegan(wheelFingers + 1, at + Vec2{reach, 0});
    touchMoved(wheelFingers, at - Vec2{moved, 0});
    touchMoved(wheelFingers + 1, at + Vec2{moved, 0});
    touchCancelled(wheelFingers);
    touchCancelled(wheelFingers + 1);
}

void Stage::tap(Vec2 at)
{
    lastTouch_.shut = lastTouch_.shutForOthers = 0; // it means what is there now
    kept_.in = {};
    touchBegan(0, at);
    touchEnded(0, at);
}

bool Stage::key(const std::string& key)
{
    // A key may open a question, which couldn't be answered while the screen is locked.
    return !touchLocked() && offerKey(*root_, key);
}

bool Stage::offerKey(Node& node, const std::string& key)
{
    if (!node.visible())
        return false;
    if (node.unsorted_)
        node.sortChildren();
    const auto& children = node.children();
    for (std::size_t i = children.size(); i-- > 0;)
        if (i < children.size() && offerKey(*children[i], key))
            return true;
    bool answered = false;
    if (node.extras_ && node.extras_->key) {
        const auto handler = node.extras_->key;
        guard("key", [&] { answered = handler(key); });
    }
    return answered;
}

}
