#include "ui/maps/pan_map.h"

#include "scene/sprite.h"
#include "scene/stage.h"
#include "scene/text/label.h"
#include "scene/tween.h"

namespace vq
{

namespace
{

constexpr int cameraTag = 4100;
constexpr double undoSeconds = 0.2;
constexpr float flingReach = 0.3f; // the map glides as far as the finger would go in so many seconds
constexpr float fastestFling = 4000;

// Whatever can be seen or touched in front of a node, each piece by itself. What fills the screen is the air between
// them.
std::vector<Rect> inFrontOf(const Node& node)
{
    std::vector<Rect> pieces;
    const Rect screen{0, 0, node.stage()->size().width, node.stage()->size().height};
    const auto collect = [&](const auto& self, const Node& it) -> void {
        if (!it.visible() || it.opacity() == 0)
            return;
        const Rect place = it.toWorld().around({0, 0, it.size().width, it.size().height}).cutBy(screen);
        const bool isThing = it.takesTouches() || dynamic_cast<const Sprite*>(&it) || dynamic_cast<const Label*>(&it);
        if (isThing && !place.empty() && place.width * place.height < screen.width * screen.height / 2)
            return pieces.push_back(place);
        for (const auto& child : it.children())
            self(self, *child);
    };
    for (const Node* behind = &node; behind->parent(); behind = behind->parent()) {
        const auto& all = behind->parent()->children();
        const auto at = std::ranges::find(all, behind, [](const auto& child) { return child.get(); });
        for (auto other = all.begin(); other != all.end(); ++other)
            if ((*other)->z() > behind->z() || ((*other)->z() == behind->z() && other > at))
                collect(collect, **other);
    }
    return pieces;
}

// The nearest place on the screen where nothing else stands. From whatever is in the way a box can go to four sides.
class FreePlace
{
public:
    FreePlace(const Rect& room, std::vector<Rect> taken, std::function<bool(Vec2)> reaches)
        : room_(room), taken_(std::move(taken)), reaches_(std::move(reaches))
    {
    }

    Vec2 shiftOf(const Rect& box) const
    {
        constexpr int mostTries = 1000;
        const Vec2 onScreen = intoRoom(box);
        std::multimap<float, Vec2> open{{onScreen.length(), onScreen}}; // the shortest way first
        std::set<std::pair<float, float>> known;
        for (int tries = 0; tries < mostTries && !open.empty(); ++tries) {
            const Vec2 shift = open.extract(open.begin()).mapped();
            const Rect there{box.x + shift.x, box.y + shift.y, box.width, box.height};
            if (!known.emplace(shift.x, shift.y).second || intoRoom(there).length() > 1)
                continue;
            const auto inTheWay = std::ranges::find_if(taken_, [&](const Rect& other) {
                const Rect both = there.cutBy(other);
                return both.width > 1 && both.height > 1;
            });
            if (inTheWay == taken_.end() && reaches_(shift))
                return shift;
            if (inTheWay == taken_.end())
                continue;
            for (const Vec2 aside : {Vec2{inTheWay->right() - there.x, 0}, Vec2{inTheWay->x - there.right(), 0},
                                     Vec2{0, inTheWay->top() - there.y}, Vec2{0, inTheWay->y - there.top()}})
                open.emplace((shift + aside).length(), shift + aside);
        }
        return onScreen;
    }

private:
    // Too large a box keeps its lower left in the room.
    Vec2 intoRoom(const Rect& box) const
    {
        return {std::max(room_.x - box.x, std::min(0.0f, room_.right() - box.right())),
                std::max(room_.y - box.y, std::min(0.0f, room_.top() - box.top()))};
    }

    Rect room_;
    std::vector<Rect> taken_;
    std::function<bool(Vec2)> reaches_;
};

}

PanMap::PanMap(Options options) : options_(options)
{
    anchor(0, 0).size(options.size);
    touchMargin(2000); // a forced look shows what lies beyond the map
    onTouchFirst([this](Touch& touch) { return follow(touch); });
    onTouch([this](Touch& touch) {
        if (touch.ended() && !dragged_ && !pinched_)
            tapped.raise(fromWorld(touch.at()));
        return true;
    });
}

bool PanMap::follow(Touch& touch)
{
    if (touch.began() && locks_.held())
        return false;
    if (touch.began() && touch.fingers.size() == 1)
        dragged_ = pinched_ = false;
    pinched_ = pinched_ || touch.fingers.size() > 1;
    const bool movable = movable_; // until whoever hears of the touch sets the map free with its end
    if (!touch.byWheel())
        touched.raise(touch);
    if (touch.fingers.size() > 1) {
        touch.takeOver();
        if (movable_ && !locks_.held()) {
            stopMove();
            pinch_.scaleNode(*this, touch, smallestScale(), options_.most);
        }
    } else if (touch.moved()) {
        drag(touch);
    } else if (touch.ended() && movable && dragged_ && !pinched_) {
        fling(touch.finger);
    }
    if (!moving() && (touch.moved() || touch.began()))
        checkBorder();
    return true;
}

void PanMap::drag(Touch& touch)
{
    if (!dragged_ && distance(touch.at(), touch.finger.start) <= options_.reach)
        return;
    dragged_ = true;
    touch.takeOver();
    if (!movable_ || locks_.held())
        return;
    stopMove();
    pos(pos() + parent()->fromWorld(touch.at()) - parent()->fromWorld(touch.finger.before));
}

// The map goes on at the finger's speed and slows down evenly.
void PanMap::fling(const Finger& finger)
{
    const Vec2 going = parent()->fromWorld(finger.at + finger.speed) - parent()->fromWorld(finger.at);
    const float speed = going.length();
    if (speed == 0 || locks_.held())
        return;
    const Vec2 from = pos(), way = going * (flingReach * std::min(1.0f, fastestFling / speed));
    constexpr float power = 3;
    run(ease(Ease::powerOut,
             tween(flingReach * power, nothingDone,
                   [this, from, way](Node&, float, float part) {
                       show(withinBorders({from + way * part, scale().x}));
                   }),
             power),
        cameraTag);
}

Size PanMap::window() const
{
    return parent() ? parent()->size() : Size();
}

float PanMap::smallestScale() const
{
    return std::max({options_.least, window().width / size().width, window().height / size().height});
}

PanMap::Camera PanMap::withinBorders(Camera wanted) const
{
    const Vec2 spare = window().vec() - size().vec() * wanted.scale;
    wanted.corner.x = std::max(std::min(wanted.corner.x, 0.0f), spare.x);
    wanted.corner.y = std::min(std::max(wanted.corner.y, spare.y), 0.0f);
    return wanted;
}

void PanMap::show(Camera camera)
{
    pos(camera.corner).setScale(camera.scale);
}

void PanMap::checkBorder()
{
    show(withinBorders(camera()));
}

Rect PanMap::inSight() const
{
    return toParent().inverse().around({0, 0, window().width, window().height});
}

Vec2 PanMap::getLookAtTranslate(Vec2 point, const Move& move) const
{
    return window().vec() * move.screen - point * (move.scale > 0 ? move.scale : scale().x) - pos();
}

void PanMap::lookAt(Vec2 point, Move move)
{
    const Vec2 by = getLookAtTranslate(point, move);
    translate(by, std::move(move));
}

void PanMap::translate(Vec2 by, Move move)
{
    const Camera wanted{pos() + by, move.scale > 0 ? move.scale : scale().x};
    const Camera to = move.force ? wanted : withinBorders(wanted);
    moveCamera(to, std::move(move));
}

void PanMap::moveCamera(Camera to, Move move)
{
    stopMove();
    if (move.seconds <= 0) {
        show(to);
        move.meanwhile.release();
        return move.then ? move.then() : void();
    }
    const Camera from = camera();
    ActionPtr way = tween(move.seconds, nothingDone, [this, from, to](Node&, float, float part) {
        show({from.corner + (to.corner - from.corner) * part, std::lerp(from.scale, to.scale, part)});
    });
    // The holds belong to the action, so they end with it, however it ends.
    auto arrive = [held = std::move(move.meanwhile), lock = move.locksTouch ? locks_.take() : Hold(),
                   then = std::move(move.then)]() mutable {
        held.release();
        lock.release();
        if (then)
            then();
    };
    run(sequence(move.even ? std::move(way) : ease(Ease::sineInOut, std::move(way)), call(std::move(arrive))),
        cameraTag);
}

void PanMap::stopMove()
{
    stop(cameraTag);
}

bool PanMap::moving() const
{
    return running(cameraTag);
}

void PanMap::presaveMovePoint()
{
    if (!saved_)
        saved_ = camera();
}

std::optional<float> PanMap::savedScale() const
{
    return saved_ ? std::optional(saved_->scale) : std::nullopt;
}

bool PanMap::undoLookAt(std::function<void()> then)
{
    const std::optional<Camera> saved = std::exchange(saved_, std::nullopt);
    if (saved)
        moveCamera(withinBorders(*saved), {.seconds = undoSeconds, .then = std::move(then)});
    return saved.has_value();
}

Vec2 PanMap::shiftIntoSight(const Rect& box) const
{
    const FreePlace search{stage()->safeArea(), inFrontOf(*this), [this](Vec2 shift) {
                               const Camera moved{pos() + shift, scale().x};
                               return distance(withinBorders(moved).corner, moved.corner) < 1;
                           }};
    return search.shiftOf(box);
}

}
