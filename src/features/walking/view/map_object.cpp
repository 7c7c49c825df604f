/*
 * Places and draws what stands on a walking map. A move to another cell updates the thing's z,
 * fades its body where the cell is transparent, and raises movedTo. The actor layer goes over the
 * things in sight once for each pass: it sets their pass_, and a thing then draws either its body
 * or its group for that pass. On each frame the layer also decides whose name has room. MapObject
 * makes such a thing from a row, and finds the cells where the lord stops or arrives.
 */
#include "walking/view/map_object.h"

#include "core/chance.h"
#include "game/game.h"
#include "scene/animation.h"
#include "scene/gpu/filters.h"
#include "ui/widgets/label.h"
#include "walking/view/walking_map.h"

namespace vq
{

namespace
{

constexpr float showsThrough = 200;
constexpr Rect widestThing{-200, -150, 400, 500}; // around its feet, with wings, title and bubble
constexpr float tapReach = 10;
constexpr int bodyZ = 40, tapAreaZ = 100;

// A figure goes before an animation of the same name, and what is neither is taken for a plain
// picture.
Node& addBody(Node& object, const std::string& picture)
{
    if (picture.empty())
        return object.add<Node>();
    if (Figure::exists(picture))
        return object.add<Figure>(picture);
    if (Pictures::current().hasFrames(picture))
        return object.addChild(getPlayingAnimation(picture));
    return object.add<Sprite>(picture);
}

Cell anyOf(const std::vector<Cell>& cells, Cell otherwise)
{
    if (cells.empty())
        return otherwise;
    return cells[static_cast<std::size_t>(anyFrom(0, static_cast<int>(cells.size()) - 1))];
}

}

TextOptions nameStyle(const char* colour)
{
    return {.color = colour, .face = "bold", .outline = "darkbrown", .outlineWidth = 2};
}

// Shows nothing while another pass than its own is drawn.
class MapThing::Group final : public Node
{
public:
    Group(const MapThing& thing, Pass own) : thing_(thing), own_(own) {}

private:
    void visit(Canvas& canvas, const Matrix& at, Color shade, Color below) override
    {
        // With no pass set each group matches its own, so that outside an actor layer they all
        // show.
        if (thing_.pass_.value_or(own_) == own_)
            Node::visit(canvas, at, shade, below);
    }

    const MapThing& thing_;
    const Pass own_;
};

Node& MapThing::drawnWith(Pass pass)
{
    // A group is made when it is first asked for, and the layer skips a null one. Shadows at -1
    // lie under the body at 40; marks at 102 up to signs at 105 lie above the tap area.
    Node*& group = groups_[static_cast<std::size_t>(pass)];
    if (!group)
        group = &add<Group>(*this, pass).z(pass == Pass::shadows ? -1 : tapAreaZ + static_cast<int>(pass));
    return *group;
}

WalkingMap& MapThing::map() const
{
    require(map_ != nullptr, "a thing that is on no map has no cell");
    return *map_;
}

void MapThing::mapMoveTo(Cell cell)
{
    mapMoveToPixel(map().grid2Pixel(cell));
}

void MapThing::mapMoveToPixel(Vec2 point)
{
    pos(point);
    const Cell cell = map().pixel2Grid(point);
    // Within the same cell only the position changes. Row, fading and listeners wait for a new
    // cell.
    if (std::exchange(cell_, cell) == cell)
        return;
    if (byRow_)
        z(cell.y);
    fadeBody();
    movedTo.raise(cell);
}

void MapThing::fadeBody()
{
    // A constructor may call setBody before enterMap has set map_; then there is no cell to ask
    // about yet.
    if (body_ && map_)
        body_->opacity(map_->grid.isTransparent(cell_) ? showsThrough : 255);
}

void MapThing::setBody(Node& body)
{
    body_ = body;
    fadeBody();
}

bool MapThing::inSight(const Matrix& at) const
{
    // The box reaches 200 to both sides of the feet, 150 below and 350 above them. With no map or
    // stage to compare with, the thing counts as in sight.
    return !map_ || !stage() ||
           !at.around(widestThing).cutBy({0, 0, stage()->size().width, stage()->size().height}).empty();
}

Rect MapThing::writing(std::initializer_list<Pass> passes) const
{
    Rect all;
    // Goes from the group through the thing to the layer, so that the boxes of different things
    // can be compared.
    for (const Pass pass : passes)
        if (const Node* group = groups_[static_cast<std::size_t>(pass)])
            all = all.unitedWith(group->boundsAt(toParent() * group->toParent()));
    return all;
}

void MapThing::fadeNames(bool covered, float seconds)
{
    constexpr float fadeTime = 0.2f;
    // One covered frame sets the time back to 0, so isNamed turns false at once and needs more
    // than half a second of room to return. A frame of 0.05 seconds changes the opacity by 63.75,
    // a whole fade takes 0.2 seconds.
    roomFor_ = covered ? 0 : roomFor_ + seconds;
    const float change = (isNamed() ? 255 : -255) * seconds / fadeTime;
    for (const Pass pass : {Pass::titles, Pass::names})
        if (Node* group = groups_[static_cast<std::size_t>(pass)])
            group->opacity(std::clamp(group->opacity() + change, 0.0f, 255.0f));
}

void MapThing::visit(Canvas& canvas, const Matrix& at, Color shade, Color below)
{
    // The layer renders a thing in these passes after checking that it has the group, so the
    // pointer isn't null here.
    if (pass_.value_or(Pass::bodies) != Pass::bodies)
        groups_[static_cast<std::size_t>(*pass_)]->render(canvas, at, below);
    else if (inSight(at))
        Node::visit(canvas, at, shade, below);
}

ActorLayer::ActorLayer()
{
    onFrame([this](float seconds) { shareRoomForNames(seconds); });
}

// Of two names over each other neither can be read. Whoever has a sign keeps his: people, places, who speaks, and the
// player's lord. Then whoever stands in front has his, and the others' fade until there is room.
void ActorLayer::shareRoomForNames(float seconds)
{
    using enum MapThing::Pass;
    constexpr float spare = 4; // or names that just touch would flicker
    named_.clear();
    written_.clear();
    for (const auto& child : children())
        if (auto* thing = dynamic_cast<MapThing*>(child.get()); thing && thing->visible())
            named_.push_back(thing);
    // The smallest y stands in front. x settles ties, so that two things in one row don't swap
    // their claims.
    std::ranges::sort(named_, {}, [](const MapThing* thing) { return std::pair(thing->pos().y, thing->pos().x); });

    // Signs take their room in the first round, before any name without a sign asks for its own.
    for (const bool hasSign : {true, false})
        for (MapThing* thing : named_) {
            if (thing->writing({signs}).empty() == hasSign)
                continue;
            const Rect room = thing->writing({titles, names, signs});
            // A shown name stays while it overlaps another by 3, but a hidden one is still held
            // back by a gap of 3.
            const Rect asked = room.grownBy(thing->isNamed() ? -spare : spare);
            const auto covers = [&](const Rect& other) { return !asked.cutBy(other).empty(); };
            thing->fadeNames(!hasSign && std::ranges::any_of(written_, covers), seconds);
            // A name that has lost its room claims none, so one further back may have it.
            if (hasSign || thing->isNamed())
                written_.push_back(room);
        }
}

void ActorLayer::visit(Canvas& canvas, const Matrix& at, Color shade, Color below)
{
    using enum MapThing::Pass;
    seen_.clear();
    for (const auto& child : children())
        if (auto* thing = dynamic_cast<MapThing*>(child.get());
            thing && thing->visible() && thing->inSight(at * thing->toParent()))
            seen_.push_back(thing);

    for (const MapThing::Pass pass : {shadows, bodies, marks, titles, names, signs}) {
        for (MapThing* thing : seen_) {
            thing->pass_ = pass;
            if (pass != bodies && thing->groups_[static_cast<std::size_t>(pass)])
                thing->render(canvas, at, below);
        }
        // The layer's own children are drawn here, which keeps the rows in order. Things that
        // aren't in seen_ have no pass_ and drop out in MapThing::visit.
        if (pass == bodies)
            Node::visit(canvas, at, shade, below);
    }
    // A thing left in the last pass and then drawn elsewhere would ask for a signs group that it
    // may not have.
    for (MapThing* thing : seen_)
        thing->pass_.reset();
}

// addBody reads row.picture, because kind has been moved from by then; row must stay declared
// before body_.
MapObject::MapObject(Game& its, MapObjectRow kind, Value named)
    : row(std::move(kind)), id(std::move(named)), game(its), body_(addBody(*this, row.picture))
{
    body_.pos(row.pictureAt).z(bodyZ);
    setBody(body_);
    // enterMap reads this to choose the layer, so it has to be set before the object is placed.
    onGround_ = row.onGround;
    if (!row.tapArea.empty())
        takeTaps();
}

void MapObject::takeTaps()
{
    const Rect& area = row.tapArea;
    Node& taps = add<Node>().anchor(0, 0).pos(area.x, area.y).size(area.width, area.height).z(tapAreaZ).name("tap");
    taps.onTouch([this, isTap = false](Touch& touch) mutable {
        // Once the finger has been more than tapReach from its start the touch is no tap, even if
        // it comes back.
        isTap = touch.began() || (isTap && distance(touch.at(), touch.finger.start) <= tapReach);
        if (row.outlined && !touch.moved())
            body_.filter(touch.began() ? outlineFilter() : Filter());
        if (touch.ended() && isTap)
            game.events.dispatchEvent({row.event, {{row.field, id}}});
        return true;
    });
}

// Best in front of it and to its side, where neither hides the other's face or name.
Cell MapObject::getAreaPos() const
{
    const Cell stop{getGridPos().x + row.stop.x, getGridPos().y + row.stop.y};
    const std::vector<Cell> free = map().grid.freeAround(stop, 1, row.spread);
    std::vector<Cell> best = free;
    // For a spread of 3 this leaves the columns two or three away, in the row of the stop or
    // further south.
    std::erase_if(best, [&](Cell cell) { return cell.y < stop.y || 2 * std::abs(cell.x - stop.x) <= row.spread; });
    return anyOf(best.empty() ? free : best, stop);
}

Cell MapObject::getEnterPos(int reach) const
{
    // Counts from 0, so the thing's own cell may be chosen if it is free and outside the tap area.
    std::vector<Cell> free = map().grid.freeAround(getGridPos(), 0, reach);
    std::erase_if(free, [this](Cell cell) { return row.tapArea.contains(map().grid2Pixel(cell) - pos()); });
    return anyOf(free, getGridPos());
}

}
