/*
 * Lays out the land of the city map: ground strips, scenery from a table, moving water and birds.
 * Each table row gets a Planter that draws its chances from a seed made of the row's first place,
 * turns u and v into map points and sets the pieces by depth. Water lies just above the ground and
 * birds fly above the scenery. The map owns the nodes, and the endless movements run on as actions
 * of those nodes.
 */
#include "city/view/map/valley.h"

#include "core/tables.h"
#include "scene/animation.h"
#include "scene/particles.h"

#include <numbers>
#include <random>

namespace vq
{

namespace
{

// getZorderByPosY gives 0 at the top of the map and 237 at its bottom, so the ground lies below
// this range and the sky above it.
constexpr Vec2 feet{0.5f, 0.25f};
constexpr int groundDepth = -10, skyDepth = 500;

void addGround(Node& map)
{
    // Three strides of 1268 make the map's width of 3804.
    constexpr float stride = 1268, enlarged = 2.5f;
    for (int strip = 0; strip < 3; ++strip)
        map.add<Sprite>(fmt::format("city_ground_{}", strip))
            .anchor(0, 1)
            .pos(stride * static_cast<float>(strip), cityMapSize.height)
            .setScale(enlarged)
            .z(groundDepth);
    // Beside a panel the camera looks past the right edge.
    const Size meadow{760, cityMapSize.height};
    // It starts 4 units inside the map and one step below the ground, so no gap shows at the seam.
    map.add<Sprite>("plain")
        .color(rgb(0x7fb548))
        .size(meadow)
        .anchor(0, 0)
        .pos(cityMapSize.width - 4, 0)
        .z(groundDepth - 1);
}

// Sets the pieces of one row. Its chances are the same at every visit, and on every machine.
class Planter
{
public:
    // A first place of {10, 20} gives the seed 10 * 31 + 20 + 1 = 331. The standard fixes the
    // numbers of minstd_rand but not those of its distributions, hence the plain remainder in
    // chance(). A draw added, dropped or moved changes the pieces that follow in the row. The row
    // is held by reference and must outlive the planter.
    Planter(Node& map, const SceneryRow& row)
        : map_(map), row_(row), dice_(static_cast<unsigned>(std::abs(row.at.at(0)[0] * 31 + row.at[0][1])) + 1)
    {
    }

    void plant()
    {
        // A grid starts from the first place; further places in `at` are not used then.
        if (row_.to)
            return plantGrid(row_.at[0], *row_.to);
        for (const IsoPlace& place : row_.at)
            put(place);
    }

private:
    float chance() { return static_cast<float>(dice_() % 1000) / 1000; }

    void plantGrid(IsoPlace from, IsoPlace to)
    {
        // A step of zero would keep the loops below from ending.
        require(row_.step[0] >= 1 && row_.step[1] >= 1, "scenery needs room between its pieces");
        for (float u = from[0]; u <= to[0]; u += row_.step[0])
            for (float v = from[1]; v <= to[1]; v += row_.step[1]) {
                // Runs from -1 to 1 along each side of the grid. In a round row a corner, at
                // length 1.41, is dropped, while the middle of a side, at length 1, stays.
                const Vec2 offMiddle{2 * (u - from[0]) / (to[0] - from[0]) - 1,
                                     2 * (v - from[1]) / (to[1] - from[1]) - 1};
                if (chance() >= row_.gaps && !(row_.round && offMiddle.length() > 1.05f))
                    put({u, v});
            }
    }

    void put(IsoPlace place)
    {
        for (float& each : place)
            each += (chance() * 2 - 1) * row_.stray;
        const Vec2 at = isoPoint(place);
        const std::string& name = row_.of.at(dice_() % row_.of.size());
        const float scale = std::lerp(row_.sizes[0], row_.sizes[1], chance());
        // The chances are drawn before this test, so a piece that falls outside still uses up its
        // draws. The margin grows with the piece, as a large one may reach in from further off.
        if (!Rect{0, 0, cityMapSize.width, cityMapSize.height - 90}.grownBy(110 * scale).contains(at))
            return;
        Node& piece =
            row_.moves ? map_.addChild(getPlayingAnimation("city_" + name)).anchor(feet) : addScenery(map_, name);
        piece.pos(at).setScale(scale).z(getZorderByPosY(at.y) + row_.depth);
        // A drift of 40 takes from 6 to nearly 16 seconds each way, so that pieces of one row do
        // not move in step.
        if (row_.drift > 0)
            wander(piece, row_.drift * (0.6f + chance()) / 4);
    }

    void wander(Node& piece, double seconds) const
    {
        // The negative x scale mirrors the piece for its way to the right. The scale must be set
        // before this is read, and the two moves cancel out, so the piece does not creep away.
        const float scale = piece.scale().x;
        const auto way = [&](float side) {
            return sequence(scaleTo(0, -side * scale, scale),
                            ease(Ease::sineInOut, moveBy(seconds, {side * row_.drift, 0})), wait(seconds / 2));
        };
        piece.run(forever(sequence(way(-1), way(1))));
    }

    Node& map_;
    const SceneryRow& row_;
    std::minstd_rand dice_;
};

// Light that drifts down the river, plays on the lake and leaps in the fountain.
void addGlints(Node& map)
{
    // From the north to the lake, and on to the west.
    constexpr IsoPlace river[][2] = {{{2822, -1080}, {2822, -500}}, {{2822, -500}, {2822, 80}},
                                     {{2822, 80}, {2824, 700}},     {{2824, 700}, {2806, 1260}},
                                     {{2800, 1280}, {2680, 1470}},  {{2680, 1470}, {2460, 1580}},
                                     {{1960, 1680}, {1600, 1620}}};
    constexpr IsoPlace lake{2215, 1675}, fountain{1800, 400};
    for (const auto& [spring, mouth] : river) {
        // The first stretch goes from {3902, 1501} to {3322, 1211}: the particles lie at its
        // middle, about 648 long. The angle is negated because atan2 counts against the clock and
        // rotation with it.
        const Vec2 from = isoPoint(spring), way = isoPoint(mouth) - from;
        Node& current = map.add<Particles>("city_current").size(way.length(), 56).pos(from + way * 0.5f);
        current.rotation(-std::atan2(way.y, way.x) * 180 / std::numbers::pi_v<float>).z(groundDepth + 1);
    }
    map.add<Particles>("city_glints").size(430, 150).pos(isoPoint(lake)).z(groundDepth + 1);
    const Vec2 jet = isoPoint(fountain) + Vec2{0, 64};
    // The depth comes from the fountain's foot, not from the jet 64 units higher, which would put
    // the spray too far back.
    map.add<Particles>("city_spray").pos(jet).z(getZorderByPosY(isoPoint(fountain).y) + 1);
}

// A few doves that cross the valley again and again.
void addFlock(Node& map, Vec2 from, Vec2 to)
{
    constexpr float speed = 90;
    Node& flock = map.add<Node>().z(skyDepth);
    float frameTime = 0.036f;
    // Each bird's frame time is 0.003 longer than the last one's, from 0.039 on, so their wings do
    // not beat together.
    for (const Vec2 place : {Vec2{0, 0}, {-34, 22}, {-42, -16}, {-76, 38}, {-88, -28}})
        flock.addChild(getPlayingAnimation("city_bird", frameTime += 0.003f)).pos(place);
    flock.run(forever(sequence(moveTo(0, from), moveTo(distance(from, to) / speed, to))));
}

}

Sprite& addScenery(Node& parent, std::string_view name)
{
    Sprite& piece = parent.add<Sprite>(fmt::format("city_{}", name));
    piece.anchor(feet);
    return piece;
}

void addValley(Node& map, Tables& tables)
{
    addGround(map);
    // Each row has dice of its own, so a change in one row leaves the others as they were.
    for (const auto& [id, row] : tables.get<SceneryRow>())
        Planter(map, row).plant();
    addGlints(map);
    addFlock(map, {-50, 1500}, {4000, 2300});
    addFlock(map, {-700, 1200}, {4000, 300});
}

}
