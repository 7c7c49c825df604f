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

// Whatever can be seen or touched in front of a node, each piece by itself. A node that is larger than half the screen
// covers nothing itself, only its children do.
std::vector<Rect> inFrontOf(const Node& node)
{
    std::vector<Rect> pieces;
    const Rect screen{0, 0, node.stage()->size().width, node.stage()->size().height};
    const auto collect = [&](const auto& self, const Node& it) -> void {
        const bool comes = it.opacity() > 0 || it.running();
        if (!it.visible() || !comes)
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
    // Leaves out a piece that lies wholly on a larger one.
    std::ranges::sort(pieces, std::greater(), [](const Rect& piece) { return piece.width * piece.height; });
    std::vector<Rect> outermost;
    for (const Rect& piece : pieces)
        if (std::ranges::none_of(outermost, [&](const Rect& other) {
                return other.contains({piece.x, piece.y}) && other.contains({piece.right(), piece.top()});
            }))
            outermost.push_back(piece);
    return outermost;
}

// Where a point may lie.
struct Area {
    Vec2 least, most;

    Area cutBy(const Area& other) const
    {
        return {{std::max(least.x, other.least.x), std::max(least.y, other.least.y)},
                {std::min(most.x, other.most.x), std::min(most.y, other.most.y)}};
    }
    bool empty() const
    {
        constexpr float rounding = 0.01f;
        return least.x > most.x + rounding || least.y > most.y + rounding;
    }
    Vec2 nearest(Vec2 point) const
    {
        return {std::max(least.x, std::min(most.x, point.x)), std::max(least.y, std::min(most.y, point.y))};
    }
};

// Where a point of the screen may lie, so that boxes which stand around it are free.
class FreePlaces
{
public:
    FreePlaces(const Node& behind, const std::vector<Rect>& boxes)
    {
        const Rect safe = behind.stage()->safeArea();
        const std::vector<Rect> others = inFrontOf(behind);
        onScreen_ = {{safe.x, safe.y}, {safe.right(), safe.top()}};
        for (const Rect& box : boxes) {
            onScreen_ = onScreen_.cutBy(
                {{safe.x - box.x, safe.y - box.y}, {safe.right() - box.right(), safe.top() - box.top()}});
            for (const Rect& other : others)
                barred_.push_back(whereTheyMeet(box, other));
        }
    }

    // The same where so much of each edge may be covered.
    FreePlaces yielding(Size edge) const
    {
        FreePlaces more = *this;
        for (Rect& place : more.barred_)
            place = {place.x + edge.width, place.y + edge.height, place.width - 2 * edge.width,
                     place.height - 2 * edge.height};
        return more;
    }

    // The nearest one to a wish.
    std::optional<Vec2> nearest(Vec2 wish, const Area& reach) const
    {
        const Area area = onScreen_.cutBy(reach);
        if (area.empty())
            return {};
        // The nearest place is as high as the wish, or at the upper or lower edge of a barred one.
        std::vector<float> heights{area.nearest(wish).y};
        for (const Rect& place : barred_)
            for (const float edge : {place.y, place.top()})
                if (edge > area.least.y && edge < area.most.y)
                    heights.push_back(edge);
        std::optional<Vec2> found;
        const auto isNearer = [&](Vec2 point) { return !found || distance(point, wish) < distance(*found, wish); };
        for (const float height : heights)
            for (const bool rightwards : {false, true}) {
                Vec2 point{area.nearest(wish).x, height};
                const auto isBetter = [&] { return isNearer(point) && point == area.nearest(point); };
                for (const Rect* bar; isBetter() && (bar = barAt(point));)
                    point.x = rightwards ? bar->right() : bar->x;
                if (isBetter())
                    found = point;
            }
        return found;
    }

    // Where no place is free: the nearest with all boxes on the screen, or the lower left of too large ones.
    Vec2 onScreen(Vec2 wish, const Area& reach) const { return onScreen_.cutBy(reach).nearest(wish); }

private:
    // Where the point lies when the box touches the other.
    static Rect whereTheyMeet(const Rect& box, const Rect& other)
    {
        constexpr float noHarm = 1;
        const Rect touching{other.x - box.right(), other.y - box.top(), other.width + box.width,
                            other.height + box.height};
        return touching.grownBy(-noHarm);
    }

    const Rect* barAt(Vec2 point) const
    {
        const auto found = std::ranges::find_if(barred_, [point](const Rect& place) {
            return point.x > place.x && point.x < place.right() && point.y > place.y && point.y < place.top();
        });
        return found == barred_.end() ? nullptr : &*found;
    }

    Area onScreen_;
    std::vector<Rect> barred_;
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
    const bool movable = movable_; // as it was: who hears of the touch's end may set the map free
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

float PanMap::makeRoom(Vec2 around, const std::vector<Rect>& boxes, double seconds)
{
    constexpr float nearer = 1.05f;
    constexpr float mostOfEdge = 40;
    const FreePlaces whole(*this, boxes);
    const Camera before = camera();
    const Vec2 now = before.corner + around * before.scale;
    // The nearer the map, the further its borders let the point go.
    const auto reachAt = [&](float scale) {
        return Area{window().vec() - (size().vec() - around) * scale, around * scale};
    };
    // Where even the nearest look has no room for whole boxes, as little of their edges as need be is covered.
    float nearestScale = before.scale;
    while (nearestScale * nearer <= options_.most)
        nearestScale *= nearer;
    const auto fits = [&](Size edge) { return whole.yielding(edge).nearest(now, reachAt(nearestScale)).has_value(); };
    Size edge;
    while (edge.width < mostOfEdge && !fits(edge))
        edge = {edge.width + 5, edge.height + 2};
    // As little of the height as possible comes first, as captions stand at the foot.
    while (edge.height > 0 && fits({edge.width, edge.height - 1}))
        --edge.height;
    while (edge.width > 0 && fits({edge.width - 1, edge.height}))
        --edge.width;
    const FreePlaces free = whole.yielding(edge);
    // The best look moves the least on the screen. A nearer one moves all that is around the point.
    std::optional<Camera> best;
    float scale = before.scale, spread = 0, least = std::numeric_limits<float>::max();
    do {
        const auto place = free.nearest(now, reachAt(scale));
        if (const float way = place ? distance(*place, now) + spread : least; way < least) {
            least = way;
            best = Camera{*place - around * scale, scale};
        }
        scale *= nearer;
        spread = (scale / before.scale - 1) * window().width / 2;
    } while (scale <= options_.most && spread < least);
    if (!best)
        best = Camera{free.onScreen(now, reachAt(before.scale)) - around * before.scale, before.scale};

    if (best->scale == before.scale && distance(best->corner, before.corner) < 1)
        stopMove();
    else
        moveCamera(*best, {.seconds = seconds});
    return best->scale;
}

}
