/*
 * Carries objects from box to box under one finger. `lift` asks the owner and notes the source
 * box, `carry` moves the object onto the sheet once the finger has gone far enough, and `drop`
 * seats it on another box or leaves it to `putBack`. The owner may take boxes away while he is
 * told of a step, so source_ and carried_ are weak and are tested again afterwards. The formation
 * sheet puts a wait before `lift`, because a list may want the same finger.
 */
#include "ui/widgets/drag.h"

#include "scene/clip.h"
#include "scene/stage.h"

namespace vq
{

namespace
{

constexpr float flyingOpacity = 150; // of an object whose box still shows a copy
constexpr int flyingZ = 10;

// Both are measured from where the touch began: past the first an upward way lifts a hero, past
// the second any other way gives him up to the list.
constexpr float CHECK_DIS_4_FMT_MIN = 15;
constexpr float CHECK_DIS_4_FMT_MAX = 50;
constexpr float upwards = 1.428f; // width of the upward fan at a height of 1: it begins 35 degrees above the level
constexpr double longPress = 0.3;
constexpr int pickUpTag = 4141;

}

// ---- Boxes and their objects

void QEDragItem::setDragObj(std::unique_ptr<Node> object)
{
    if (object_)
        object_->removeNow();
    object_ = {};
    // A box without a parent can't take an object; the one handed in is then destroyed on return.
    if (!object || !box_ || !box_->parent())
        return;
    seat(box_->parent()->addChild(std::move(object)));
}

// Where the box can't be seen, because it is hidden, scrolled out of a list or in a spare row, it holds nothing.
bool QEDragItem::holds(Vec2 at) const
{
    for (const Node* above = box_.get(); above; above = above->parent())
        if (const auto* clip = dynamic_cast<const ClipRect*>(above);
            !above->visible() || (clip && !clip->containsWorld(at)))
            return false;
    return box_ && box_->stage() && box_->containsWorld(at);
}

void QEDragItem::seat(Node& object)
{
    if (!box_ || !box_->parent())
        return object.removeSelf();
    object_ = object;
    object.changeParent(*box_->parent());
    // Measured after the change of parent, so that both centres are in the same coordinates. A box
    // centred at (100, 50) and an object at (130, 90) give a way of (-30, -40).
    const Vec2 way = box_->bounds().centre() - object.bounds().centre();
    // Opacity and z undo what `carry` set for the flight.
    object.pos(object.pos() + way).opacity(255).z(box_->z() + above_);
}

QEDrag::QEDrag(const Options& options) : options_(options)
{
    anchor(0, 0);
    onTouch([this](Touch& touch) {
        if (touch.began()) {
            // A second finger is refused while the first is held, and the owner isn't even asked.
            const bool taken = finger_ == none && touchBegan(touch);
            if (taken)
                finger_ = touch.finger.id;
            return taken;
        }
        if (touch.finger.id != finger_)
            return true;
        if (touch.moved()) {
            touchMoved(touch);
        } else {
            finger_ = none;
            touchEnded(touch);
        }
        return true;
    });
}

void QEDrag::onEnter()
{
    pos(parent()->fromWorld({})).size(stage()->size());
}

QEDragItem& QEDrag::addDragItem(Node& box, std::unique_ptr<Node> object, int group, int above)
{
    QEDragItem& item = *items_.emplace_back(new QEDragItem(box, above));
    item.group = group;
    item.setDragObj(std::move(object));
    return item;
}

void QEDrag::removeDragItem(const QEDragItem& item)
{
    // The object goes home first, or it would be left on the sheet with no box to return to.
    if (source_ == &item)
        putBack();
    std::erase_if(items_, [&](const auto& each) { return each.get() == &item; });
}

QEDragItem* QEDrag::find(const Node& box) const
{
    for (const auto& item : items_)
        if (item->box_ == &box)
            return item.get();
    return nullptr;
}

void QEDrag::removeDragAll()
{
    // Must come first: while a box shows a copy, its object_ is the copy, and the loop below would
    // miss the carried object.
    putBack();
    for (const auto& item : items_)
        item->setDragObj(nullptr);
    items_.clear();
    hinders_.clear();
}

// ---- A touch

std::vector<Weak<QEDragItem>> QEDrag::occupied(Vec2 at) const
{
    for (const auto& hinder : hinders_)
        if (hinder && hinder->containsWorld(at))
            return {};
    std::vector<Weak<QEDragItem>> found;
    for (const auto& item : items_)
        if (item->object_ && item->holds(at))
            found.emplace_back(*item);
    return found;
}

bool QEDrag::touchBegan(Touch& touch)
{
    // Overlapping boxes are asked in the order they were added, until the owner lets one be
    // lifted.
    return std::ranges::any_of(occupied(touch.at()), [&](const auto& item) { return item && lift(*item, touch.at()); });
}

void QEDrag::touchMoved(Touch& touch)
{
    // With an offset of 15, a finger that has gone (9, 12) starts to drag. Once carried, the
    // object also follows back inside that distance.
    if (source_ && (carried_ || distance(touch.at(), touch.finger.start) >= options_.touchOffsetDis))
        carry(touch.at());
}

void QEDrag::touchEnded(const Touch& touch)
{
    // A tap is told as a click and then, below, as a put-down without a target, since it was
    // lifted too.
    if (source_ && source_->object_ && !carried_ && touch.ended())
        tell({Step::eDragOnClicked, *source_, touch.at()});
    if (touch.ended() && carried_)
        return drop(touch.at());
    if (source_)
        tell({Step::eDragDownBefore, *source_, touch.at()});
    putBack();
}

bool QEDrag::lift(QEDragItem& item, Vec2 at, bool longpress)
{
    const Weak<QEDragItem> alive(item);
    if (!tell({Step::eDragUpBefore, item, at, nullptr, longpress}) || !alive || !item.object_)
        return false;
    source_ = item;
    // An object at (100, 80) under a finger at (90, 70) gives (10, 10), so it doesn't jump to the
    // finger when it is carried.
    grip_ = item.object_->worldPos() - at;
    tell({Step::eDragUpAfter, item, at, nullptr, longpress});
    return true;
}

void QEDrag::carry(Vec2 at)
{
    if (!carried_) {
        tell({Step::eDragMoveBefore, *source_, at});
        if (!source_ || !source_->object_)
            return;
        carried_ = source_->object_;
        carried_->changeParent(*this).z(flyingZ);
        if (source_->copy) {
            // Let go of first, because `setDragObj` removes whatever object_ still refers to, and
            // that is the carried one.
            source_->object_ = {};
            source_->setDragObj(source_->copy());
            carried_->opacity(flyingOpacity);
        }
    }
    carried_->pos(fromWorld(at + grip_));
    light(&at);
    tell({Step::eDragMove, *source_, at});
}

void QEDrag::drop(Vec2 at)
{
    // Tells whether a box was asked. If all that were asked refused, the owner doesn't hear of a
    // put-down without a target as well.
    bool over = false;
    // The owner may take boxes away while he is asked.
    for (std::size_t i = 0; i < items_.size() && source_ && !source_->holds(at); ++i) {
        QEDragItem& target = *items_[i];
        if (!target.holds(at))
            continue;
        over = true;
        if (dropOn(target, at))
            return;
    }
    if (source_ && !over)
        tell({Step::eDragDownBefore, *source_, at});
    putBack();
}

bool QEDrag::dropOn(QEDragItem& target, Vec2 at)
{
    const Weak<QEDragItem> alive(target);
    if (!tell({Step::eDragDownBefore, *source_, at, &target}) || !source_ || !carried_ || !alive)
        return false;
    if (target.object_ && !options_.exchange)
        return false;
    // From here the drag is over, so a `putBack` that the owner causes while he hears of the end
    // moves nothing.
    QEDragItem& source = *std::exchange(source_, {});
    Node& object = *carried_;
    carried_ = {};
    if (source.copy)
        source.setDragObj(nullptr);
    source.object_ = {};
    // The other object has to leave before `seat` makes the target refer to the new one.
    if (Node* other = target.object_.get())
        source.seat(*other);
    target.seat(object);
    // Each maker of copies goes along with its object.
    std::swap(source.copy, target.copy);
    light(nullptr);
    tell({Step::eDragDownAfter, source, at, &target});
    return true;
}

// The lifted object returns to its box.
void QEDrag::putBack()
{
    light(nullptr);
    const Weak<QEDragItem> source = std::exchange(source_, {});
    const Weak<Node> object = std::exchange(carried_, {});
    // An object that was lifted but not carried never left its box, so there is nothing to move.
    if (!source || !object)
        return;
    if (source->copy)
        source->setDragObj(nullptr);
    source->seat(*object);
}

void QEDrag::light(const Vec2* at) const
{
    for (const auto& item : items_)
        if (item->lit)
            item->lit(at && item->holds(*at));
}

// ---- Formations

bool QEDragForFormation::touchBegan(Touch& touch)
{
    const auto items = occupied(touch.at());
    // Only the first box counts here, and only heroes of the list wait; the rest are lifted at
    // once.
    if (items.empty() || items.front()->group != LIST_HERO)
        return !items.empty() && lift(*items.front(), touch.at());
    waiting_ = items.front();
    touch.passOn(); // the list may want the same finger
    performWithDelay(
        [this, at = touch.at()] {
            if (const auto hero = waiting_; hero && lift(*hero, at, true))
                waiting_ = {}; // a hero who may not be lifted can still be tapped
        },
        longPress, pickUpTag);
    return true;
}

// The list lies at the bottom, so an upward way leaves it.
bool QEDragForFormation::leavesList(Vec2 way) const
{
    // At a height of 10 the fan reaches 14.28 to either side: (14, 10) leaves the list, (15, 10)
    // doesn't.
    return way.y > 0 && std::abs(way.x) <= way.y * upwards;
}

void QEDragForFormation::touchMoved(Touch& touch)
{
    if (waiting_) {
        const Vec2 way = touch.at() - touch.finger.start;
        const float far = way.length();
        // (10, 20) is 22 long and steep enough, so it lifts and, further down, is carried in the
        // same move. (30, 5) stays undecided, and (60, 5) is scrolling.
        if (far > CHECK_DIS_4_FMT_MIN && leavesList(way)) {
            stop(pickUpTag);
            // waiting_ is emptied before the owner is asked, so after a refusal here the finger
            // can't tap any more.
            lift(*std::exchange(waiting_, {}), touch.at());
        } else if (far > CHECK_DIS_4_FMT_MAX) {
            stop(pickUpTag);
            waiting_ = {};
        }
    }
    if (!lifted())
        return;
    touch.takeOver();
    QEDrag::touchMoved(touch);
}

void QEDragForFormation::touchEnded(const Touch& touch)
{
    // Otherwise the hero could be lifted after the finger has gone.
    stop(pickUpTag);
    if (const auto hero = std::exchange(waiting_, {}); hero && touch.ended())
        tell({Step::eDragOnClicked, *hero, touch.at()});
    QEDrag::touchEnded(touch);
}

}
