#include "walking/view/map_object.h"

#include "game/game.h"
#include "scene/animation.h"
#include "scene/gpu/filters.h"
#include "walking/view/walking_map.h"

#include <random>

namespace vq
{

namespace
{

constexpr float showsThrough = 200;
constexpr Rect widestThing{-200, -150, 400, 500}; // around its feet, with wings, title and bubble
constexpr float tapReach = 10;
constexpr int bodyZ = 40, tapAreaZ = 100;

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
    std::random_device chance;
    return cells[std::uniform_int_distribution<std::size_t>(0, cells.size() - 1)(chance)];
}

}

WalkingMap& MapThing::map() const
{
    require(map_ != nullptr, "a thing that is on no map has no cell");
    return *map_;
}

void MapThing::mapMoveTo(Cell cell)
{
    mapMoveToPixel(map().gird2Pixel(cell));
}

void MapThing::mapMoveToPixel(Vec2 point)
{
    pos(point);
    const Cell cell = map().pixel2Gird(point);
    if (std::exchange(cell_, cell) == cell)
        return;
    if (byRow_)
        z(cell.y);
    fadeBody();
    movedTo.raise(cell);
}

void MapThing::keepOnTop()
{
    byRow_ = false;
    z(std::numeric_limits<int>::max());
}

void MapThing::fadeBody()
{
    if (body_ && map_)
        body_->opacity(map_->grid.isTransparent(cell_) ? showsThrough : 255);
}

void MapThing::setBody(Node& body)
{
    body_ = body;
    fadeBody();
}

void MapThing::visit(Canvas& canvas, const Matrix& at, Color shade, Color below)
{
    if (!map_ || !stage() ||
        !at.around(widestThing).cutBy({0, 0, stage()->size().width, stage()->size().height}).empty())
        Node::visit(canvas, at, shade, below);
}

MapObject::MapObject(Game& its, MapObjectRow kind, Value named)
    : row(std::move(kind)), id(std::move(named)), game(its), body_(addBody(*this, row.picture))
{
    body_.pos(row.pictureAt).z(bodyZ);
    setBody(body_);
    onGround_ = row.onGround;
    if (!row.tapArea.empty())
        takeTaps();
}

void MapObject::takeTaps()
{
    const Rect& area = row.tapArea;
    Node& taps = add<Node>().anchor(0, 0).pos(area.x, area.y).size(area.width, area.height).z(tapAreaZ).name("tap");
    taps.onTouch([this, isTap = false](Touch& touch) mutable {
        isTap = touch.began() || (isTap && distance(touch.at(), touch.finger.start) <= tapReach);
        if (row.outlined && !touch.moved())
            body_.filter(touch.began() ? outlineFilter() : Filter());
        if (touch.ended() && isTap)
            game.events.dispatchEvent({row.event, {{row.field, id}}});
        return true;
    });
}

Cell MapObject::getAreaPos() const
{
    const Cell stop{getGirdPos().x + row.stop.x, getGirdPos().y + row.stop.y};
    return anyOf(map().grid.freeAround(stop, 1, row.spread), stop);
}

Cell MapObject::getEnterPos(int reach) const
{
    return anyOf(map().grid.freeAround(getGirdPos(), 0, reach), getGirdPos());
}

}
