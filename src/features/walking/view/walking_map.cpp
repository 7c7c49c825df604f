/*
 * Runs a walking map: it reads the grid, stacks background, ground things and actors on a ground
 * that can be panned, and moves the camera. A tap becomes a cell, then a path that the lord walks,
 * and actorMove carries the move on in the server's units. joinCamelot ties this to the hub: moves
 * of the lord go out, and what the hub tells about others goes to the map's crowd. Whatever is
 * placed, the lord included, passes through enterMap, which gives it its map and its layer.
 */
#include "walking/view/walking_map.h"

#include "game/game.h"
#include "game/plot_event.h"
#include "lord/model/lord_mgr.h"
#include "peerage/model/peerage_mgr.h"
#include "scene/animation.h"
#include "ui/widgets/label.h"
#include "vip/rules/vip.h"
#include "walking/model/actor_animation.h"
#include "walking/model/camelot_mgr.h"
#include "walking/view/map_pieces.h"
#include "walking/view/walking.h"

namespace vq
{

namespace
{

// The higher lies in front. The destination flag shares groundZ with things on the ground, so
// actors walk over it.
enum { piecesZ = -1, groundZ = 1, actorsZ };

constexpr float groundTapReach = 20;
constexpr double tidyInterval = 20; // seconds
constexpr Vec2 aboveFeet{0, 100};   // where the camera aims
constexpr float followTime = 0.15f; // seconds that the camera stays behind whom it follows

WalkGrid readMapInfo(const Packs& packs, const std::string& file)
{
    auto grid = packs.load("maps/" + file, WalkGrid::read);
    // Nothing on the map works without its grid, so the constructor fails here, before there are
    // any layers.
    require(grid.has_value(), fmt::format("the map {} can't be read", file));
    return *std::move(grid);
}

PanMap::Options groundOf(const MapInfo& info)
{
    return {.size = {static_cast<float>(info.gridWidth), static_cast<float>(info.gridHeight)}, .reach = groundTapReach};
}

// A pennant that drops onto the spot, in a ring that spreads again and again.
Node& addFlag(Node& ground, Vec2 at)
{
    Node& flag = ground.add<Node>().pos(at).z(groundZ).name("flag");
    // The two steps without duration make the ring small and opaque again before each round.
    flag.add<Sprite>("camelot_dst_ring")
        .run(forever(
            sequence(scaleTo(0, 0.3f), fadeIn(0), together(scaleTo(0.8, 1), ease(Ease::sineIn, fadeOut(0.8))))));
    Node& pennant = flag.addChild(getPlayingAnimation("camelot_dst_flag")).anchor(0.1f, 0.03f).pos(0, 24);
    pennant.run(ease(Ease::sineIn, moveTo(0.12, {})));
    return flag;
}

// Says that the lord is being led, with three dots that hop in turn.
Node& addFindingTheWay(Node& map, Vec2 centre)
{
    Node& sign = map.add<Node>().pos(centre + Vec2{-120, 200}).name("findPath");
    Node& words = sign.add<QELabel>(TextOptions{.text = "find_way",
                                                .size = "qe_30",
                                                .color = "white",
                                                .face = "title",
                                                .outline = "darkbrown",
                                                .outlineWidth = 2.5f,
                                                .paint = "paint_gold"})
                      .anchor(0, 0.5f);
    // Each dot's round takes 0.95 seconds, whatever its delay, so they stay in step: the last
    // waits 0.3, hops for 0.35 and waits 0.3 again.
    for (int i = 0; i < 3; ++i)
        sign.add<Sprite>("find_way_point")
            .pos(words.size().width + 12 + 16 * static_cast<float>(i), -8)
            .run(forever(sequence(wait(0.15 * i), jumpBy(0.35, {}, 10), wait(0.6 - 0.15 * i))));
    return sign;
}

}

// grid needs policy.mpt, ground_ needs the grid's size and actors_ needs ground_, so they have to
// be initialised in this order.
WalkingMap::WalkingMap(Game& its, MapPolicy rules)
    : game(its), policy(std::move(rules)), grid(readMapInfo(game.device.packs, policy.mpt)),
      ground_(add<PanMap>(groundOf(grid.info()))), actors_(ground_.add<ActorLayer>().z(actorsZ))
{
    anchor(0, 0).size(game.stage.size());
    if (policy.getMapCellName)
        ground_
            .add<MapPieces>(
                ground_, [this](int row, int column) { return policy.getMapCellName(grid.info().mapId, row, column); })
            .z(piecesZ);
    ground_.setMoveEnabled(false);
    ground_.tapped.bind(*this, [this](Vec2 point) { playerRunTo(pixel2Grid(point)); });
    onFrame([this](float seconds) { glide(seconds); });
    schedule([this] { game.get<ActorAnimationManager>().releaseUnworn(); }, tidyInterval);
}

void WalkingMap::onResize()
{
    ground_.checkBorder();
}

void WalkingMap::onCleanup()
{
    game.get<ActorAnimationManager>().releaseAll();
}

Vec2 WalkingMap::grid2Pixel(Cell cell) const
{
    const Pixel centre = grid.grid2Pixel(cell);
    return {centre.x, centre.y};
}

Pixel WalkingMap::toWire(Cell cell) const
{
    // Must use the same unit as fromWire, or a cell that is sent would come back as another.
    return policy.unit == MapPolicy::Unit::cell ? Pixel{static_cast<float>(cell.x), static_cast<float>(cell.y)}
                                                : grid.grid2NetPixel(cell);
}

Cell WalkingMap::fromWire(MapPoint point) const
{
    // A cell from the server is clamped to the grid, as it need not lie on this map.
    return policy.unit == MapPolicy::Unit::cell
               ? grid.clamp({point.x, point.y})
               : grid.netPixel2Grid({static_cast<float>(point.x), static_cast<float>(point.y)});
}

MapThing& WalkingMap::enterMap(std::unique_ptr<MapThing> thing, Cell cell)
{
    // Taken before the move into addChild, which leaves the pointer empty.
    MapThing& placed = *thing;
    // mapMoveTo below asks for the map, and throws without one.
    placed.map_ = this;
    if (placed.onGround_) {
        // Otherwise the first move would replace groundZ by the row, and the thing could cover the
        // actors.
        placed.byRow_ = false;
        ground_.addChild(std::move(thing), groundZ);
    } else {
        actors_.addChild(std::move(thing));
    }
    placed.mapMoveTo(cell);
    return placed;
}

CamelotActor& WalkingMap::addAvatar(Cell cell, const ActorOptions& options)
{
    auto avatar = policy.ActorBase ? policy.ActorBase(options) : std::make_unique<CamelotActor>(game, options);
    // enterMap returns the very thing it was given, so the cast gives back the avatar's own type.
    return static_cast<CamelotActor&>(enterMap(std::move(avatar), cell));
}

CamelotActor& WalkingMap::initPlayer(Cell cell)
{
    lookAtGrid(cell, 0);
    // A second call just moves him. Another avatar would leave two lords on the map, both bound to
    // the same name and title.
    if (lord_) {
        lord_->mapMoveTo(cell);
        return *lord_;
    }
    const Lord& lord = game.get<UserLordMgr>().lord;
    const CamelotMgr& session = game.get<CamelotMgr>();
    CamelotActor& avatar =
        addAvatar(cell, {.look = session.getLordInfo(), .vip = validVipLevel(game.books), .isPlayer = true});
    lord.name.bind(avatar, [&avatar](const std::string& name) { avatar.setName(name); });
    lord.title.bind(avatar, [&avatar](const std::string& id) { avatar.setTitle(id); });
    game.get<PeerageMgr>().nobility.bind(avatar, [&avatar](Nobility now) { avatar.setPeerage({now.lv, now.show}); });
    game.events.addTaskListener(avatar, PlotEvent::ActorChange,
                                [&avatar, &session](auto&) { avatar.change(session.getLordInfo()); });
    lord_ = avatar;
    return avatar;
}

// True if he set off. A lord who is missing or dead gives a silent false, while a target without a
// way also raises cannotFindPath. Then he keeps to whatever he was doing, and onArrive isn't
// handed on.
bool WalkingMap::playerRunTo(Cell target, std::function<void()> onArrive, bool showFindPath)
{
    if (!lord_ || lord_->isDead())
        return false;
    const Cell start = lord_->getGridPos();
    // This chooses the cell to end on, which need not be the target; findPath then finds the way
    // there. Flag, setOff and server get this end, not the tapped cell.
    const std::optional<Cell> end = findWalkablePath(grid, start, target);
    const Path path = end ? findPath(start, *end) : Path();
    if (path.empty()) {
        cannotFindPath.raise(target);
        return false;
    }
    // The options are worked out before the call, so hurryAlong still sees the pace of the walk
    // that this one replaces.
    lord_->mapRunPath2(path, {.lookAt = true,
                              .hurry = showFindPath ? hurryAlong(path) : 1,
                              .meanwhile = markWalk(*end, showFindPath),
                              .done = std::move(onArrive)});
    setOff.raise(*end);

    std::vector<Pixel> told;
    // With paths the server hears the whole way, otherwise just its end.
    for (const Cell cell : policy.moves == MapPolicy::Moves::paths ? path : Path{*end})
        told.push_back(toWire(cell));
    actorMove.raise(told);
    return true;
}

// Who is led can only look on, so he runs faster where the way is long. A second tap doesn't slow him down.
float WalkingMap::hurryAlong(const Path& path) const
{
    constexpr float patience = 5, fastest = 2.4f; // seconds; times his usual pace
    float way = 0;
    for (Vec2 from = lord_->pos(); const Cell cell : path)
        way += distance(std::exchange(from, grid2Pixel(cell)), grid2Pixel(cell));
    // A way of 10 seconds at his usual pace gives 2, and one of 20 gives 4, cut to 2.4. One of 4
    // seconds gives 0.8, which is raised to the pace he has now.
    return std::clamp(way / (CamelotActor::moveSpeed * patience), lord_->hurry(), fastest);
}

Hold WalkingMap::markWalk(Cell end, bool showFindPath)
{
    std::vector<Weak<Node>> marks;
    if (policy.destinationFlag)
        marks.emplace_back(addFlag(ground_, grid2Pixel(end)));
    if (showFindPath)
        marks.emplace_back(addFindingTheWay(*this, size().vec() * 0.5f));
    // The walk keeps this Hold as its meanwhile, so the marks belong to that walk and not to the
    // map. They are held weakly, because ground or map may have dropped them before.
    return Hold([marks] {
        for (const Weak<Node>& mark : marks)
            if (mark)
                mark->removeNow();
    });
}

void WalkingMap::lookAtPixel(Vec2 point, double seconds)
{
    // Otherwise glide would draw the camera back to the one it followed as soon as this move is
    // over.
    followed_.reset();
    ground_.lookAt(point + aboveFeet, {.seconds = seconds, .even = true});
}

// Aims at the point itself, without the lift of aboveFeet that lookAtPixel adds.
void WalkingMap::forceLookAt(Vec2 point, float scale, double seconds, std::function<void()> then)
{
    followed_.reset();
    ground_.lookAt(point, {.seconds = seconds, .scale = scale, .then = std::move(then)});
}

// The camera closes in on what it follows until it comes no nearer. A move that was asked for goes first.
void WalkingMap::glide(float seconds)
{
    if (!followed_ || seconds <= 0 || ground_.moving())
        return;
    const Vec2 from = ground_.getLookAt();
    // The share of the way depends on the time passed, not on the number of frames: 0.15 seconds
    // cover about 63 percent, in one frame or in several.
    ground_.lookAt(from + (*followed_ + aboveFeet - from) * (1 - std::exp(-seconds / followTime)));
    // Slower than one pixel a second counts as arrived. The place is read back from the ground, so
    // a camera that can't get any further stops following too.
    if (distance(from, ground_.getLookAt()) < seconds)
        followed_.reset();
}

void joinCamelot(WalkingMap& map, std::function<void(const RobotNum&)> robots)
{
    CamelotMgr& hub = map.game.get<CamelotMgr>();
    Crowd& crowd = map.crowd;
    // The reply to an entry lists who is there now, so after a lost connection reconcile also
    // removes those who left unheard.
    hub.session.on(map, hub::enter, [&crowd, robots](auto& reply) {
        crowd.reconcile(reply.list);
        robots(reply.robots);
    });
    hub.session.on(map, hub::actorEnters, [&crowd](auto& player) { crowd.createActor(player); });
    hub.session.on(map, hub::actorMoves, [&crowd](auto& push) { crowd.onActorMove(push); });
    hub.session.on(map, hub::actorLeaves, [&crowd](auto& push) { crowd.removeActor(push.u); });
    hub.session.on(map, hub::actorChanges, [&crowd](auto& push) { crowd.onActorChange(push); });
    hub.session.on(map, hub::robots, robots);

    GlobalEvent& events = map.game.events;
    // playerRunTo has already put the points through toWire.
    map.actorMove.bind(map, [&hub](const std::vector<Pixel>& points) { hub.actorMove(points); });
    // The avatar listens to the same event to change its look here; this one tells the others.
    events.addTaskListener(map, PlotEvent::ActorChange, [&hub](auto&) { hub.actorChange(hub.getLordInfo()); });

    // A lord who is on his way enters where it ends: his move was told to nobody.
    const auto login = [&hub, &map] { hub.login([&map] { return map.toWire(map.getLordActor()->destination()); }); };
    // login reads the lord's destination through getLordActor without a check, which is why he has
    // to stand on the map before joining.
    events.addTaskListener(map, PlotEvent::EnterBackground, [&hub](auto&) { hub.leave(); });
    events.addTaskListener(map, PlotEvent::EnterForeground, [login](auto&) { login(); });
    // Not before the map is on the stage: the scene that it replaces may be the hub too.
    map.life().bind(map, [&hub, login](Node::Life life) {
        // Off the stage the map leaves the hub but keeps its listeners, so entering again needs
        // nothing but a login.
        if (life == Node::Life::enter)
            login();
        else if (life == Node::Life::exit)
            hub.leave();
    });
    // A map that is already on the stage has had its enter, and would wait for the next one in
    // vain.
    if (map.stage())
        login();
}

void registerWalking(Features& features)
{
    // WalkingMap and joinCamelot fetch both managers with game.get, so this registration comes
    // before any map.
    features.manager<CamelotMgr>();
    features.manager<ActorAnimationManager>();
}

}
