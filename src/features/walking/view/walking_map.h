#pragma once

#include "ui/maps/pan_map.h"
#include "walking/view/camelot_actor.h"

namespace vq
{

// All in which one walking map differs from another.
struct MapPolicy {
    // Its file in the packs' folder "maps": "10002_map.mpt".
    std::string mpt;
    // The picture of a background piece, by row and column from 0; see MapPieces. None: the scene paints the ground.
    std::function<std::string(int mapId, int row, int column)> getMapCellName;

    // The unit of positions on its socket.
    enum class Unit { netPixel, cell } unit = Unit::cell;
    // What a move on the socket tells. With `paths` it is every turn of the way, of which only the last counts for the
    // others. With `targets` it is only the end; there a move of three points is queued behind the earlier ones, and a
    // move with the player's own uid moves his lord, too.
    enum class Moves { paths, targets } moves = Moves::targets;

    bool hideRules = false;       // the player's settings may hide other players
    bool destinationFlag = false; // a flag stands where the lord goes

    // Makes an avatar of the map's own kind; none: a CamelotActor.
    std::function<std::unique_ptr<CamelotActor>(const ActorOptions&)> ActorBase;
    // Who stays in sight when there are too many; none: the player's guild before strangers.
    std::function<int(const MapActor&)> computerActorPriority;
};

// The other players on a map, by uid. The pushes of its socket go here as they come.
class Crowd
{
public:
    static constexpr int MAX_ACTOR = 100;                               // in sight at once
    static constexpr int alwaysShown = std::numeric_limits<int>::max(); // a priority beyond that limit

    explicit Crowd(WalkingMap& map) : map_(map) {}

    // False hides all of them, on a map with hide rules.
    Observable<bool> needShow{true};

    // After every entry: those who are listed stand where the list says, and nobody else stays.
    void reconcile(const std::vector<MapActor>& list);
    // One who is there already is brought up to date. The player's own uid only makes his lord, if there is none.
    void createActor(const MapActor& record);
    void removeActor(const std::string& uid);
    void onActorMove(const ActorMove& move);
    void onActorChange(const ActorChange& change);

    // The player's own uid gives his lord. Null for who isn't there.
    CamelotActor* find(const std::string& uid) const;
    std::vector<std::string> getActorList() const;
    void each(FunctionRef<void(const CamelotActor&)> step) const;
    int shownCount() const;

private:
    struct Member {
        Weak<CamelotActor> avatar;
        int priority = 0;
    };

    bool isOwn(const std::string& uid) const;
    void admit(const MapActor& record, CamelotActor& avatar);
    // The shown one who matters least, or the hidden one who matters most.
    const Member* nextInLine(bool shown) const;

    WalkingMap& map_;
    std::map<std::string, Member> members_;
};

// A map on which the player's lord walks among others: the hub, the world boss, the guild war. It fills the screen, a
// tap sends the lord there, and the camera follows him. The scene around it brings the socket and the things on it.
//
//     auto& map = add<WalkingMap>(game, MapPolicy{.mpt = "20002_map.mpt", .getMapCellName = pieceName});
//     map.initPlayer(start);
//     map.actorMove.bind(*this, [this](auto& points) { send(points); });
class WalkingMap : public Node
{
public:
    // Throws when the map's file can't be read.
    WalkingMap(Game& its, MapPolicy rules);

    Game& game;
    const MapPolicy policy;
    const WalkGrid grid;
    Crowd crowd{*this};

    // ---- Places. Vec2 is a map pixel, which is the unit of both layers.

    Cell pixel2Grid(Vec2 point) const { return grid.pixel2Grid({point.x, point.y}); }
    Vec2 grid2Pixel(Cell cell) const;
    // To and from the unit of its socket.
    Pixel toWire(Cell cell) const;
    Cell fromWire(MapPoint point) const;
    Path findPath(Cell from, Cell to) { return finder_.findPath(from, to); }

    // ---- What stands on it

    // The ground, which is also the camera. The pieces lie on it at z -1, what lies on the ground at 1.
    PanMap& getMapLayer() { return ground_; }
    // At z 2 of the ground. Whatever stands on it has its cell's row as its z.
    Node& getActorLayer() { return actors_; }

    // Makes a thing and puts it on a cell. It leaves with removeNow.
    template <class Thing, class... Args>
    Thing& place(Cell cell, Args&&... args)
    {
        return static_cast<Thing&>(enterMap(std::make_unique<Thing>(game, std::forward<Args>(args)...), cell));
    }
    MapThing& enterMap(std::unique_ptr<MapThing> thing, Cell cell);
    // An avatar of the map's own kind that the crowd knows nothing of: a robot.
    CamelotActor& addAvatar(Cell cell, const ActorOptions& options);

    // ---- The player's lord

    // Makes him, or puts him elsewhere. The camera is there at once. He follows the lord's look, name and title.
    CamelotActor& initPlayer(Cell cell);
    // Null until then.
    CamelotActor* getLordActor() const { return lord_.get(); }

    // Sends him to a cell, or as near as one gets; `showFindPath` tells the player that he is being led. False when
    // there is no way: then he goes on as before, and `onArrive` is never called.
    bool playerRunTo(Cell target, std::function<void()> onArrive = {}, bool showFindPath = false);
    // In this order: he has set off for this cell; his way, as it is to be sent on the socket; no way leads to this
    // cell.
    Signal<Cell> setOff;
    Signal<const std::vector<Pixel>&> actorMove;
    Signal<Cell> cannotFindPath;

    // ---- The camera. It looks a little above the point, and never beyond the map's edge.

    void lookAtPixel(Vec2 point, double seconds = 0.3);
    void lookAtGrid(Cell cell, double seconds = 0.3) { lookAtPixel(grid2Pixel(cell), seconds); }
    // For a point that moves: tell it every frame.
    void follow(Vec2 point) { followed_ = point; }
    // Puts the very point in the middle, at a scale; 0 keeps the one it has.
    void forceLookAt(Vec2 point, float scale, double seconds, std::function<void()> then = {});

protected:
    void onResize() override;
    void onCleanup() override;

private:
    void glide(float seconds);
    float hurryAlong(const Path& path) const;
    Hold markWalk(Cell end, bool showFindPath);

    PathFinder finder_{grid};
    PanMap& ground_;
    Node& actors_;
    Weak<CamelotActor> lord_;
    std::optional<Vec2> followed_;
};

}
