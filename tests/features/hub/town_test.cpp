/*
 * Checks how a written town plan is turned into props and a walking grid, how ground hidden by
 * other ground is found, and which plans are refused. Most cases use a small plan written here,
 * whose places can be worked out by hand. The last one lays out the game's own town and looks up
 * each person and gift from the tables in its grid, so a change to the plan or to the tables can
 * break it.
 */
#include "core/files.h"
#include "hub/rules/gifts.h"
#include "hub/rules/town_plan.h"
#include "places.h"
#include "walking/rules/path_finder.h"

#include <gtest/gtest.h>

namespace vq
{

namespace
{

// A river from top to bottom with a ford, a tree on the near bank, and an island.
constexpr const char* smallPlan = R"({ "id": 1, "size": [1280, 640], "cell": 32, "heart": [100, 100],
  "soils": [
    { "name": "grass", "areas": [{ "r": 1, "patch": [[0, 0], [1280, 0], [1280, 640], [0, 640]] }] },
    { "name": "water", "walk": false, "areas": [{ "r": 64, "way": [[640, -99], [640, 800]] }, { "r": 200, "patch": [[1040, 480]] }] },
    { "name": "ford", "areas": [{ "r": 64, "way": [[500, 96], [800, 96]] }, { "r": 64, "patch": [[1040, 480]] }] }],
  "kinds": { "oak": { "round": 9, "hides": [70, 60] } },
  "props": [{ "of": ["oak"], "at": [[304, 496]] }, { "of": ["lily"], "on": "water", "step": 40 }] })";

TEST(TownPlan, TheGridFollowsWhatIsDrawn)
{
    const TownPlan plan = TownPlan::read(smallPlan);
    const TownLayout town = layOut(plan);
    using enum GridState;
    // Places are in pixels. The far bank is open only because the ford crosses the river; the
    // island has ford ground too, but water all around cuts it off. The pool's radius of 200
    // reaches 100 up and down, from 380 to 580, so y = 360 lies outside it.
    const std::tuple<const char*, Pixel, GridState> cases[] = {
        {"river", {630, 300}, NO_WALKING},   {"ford", {630, 90}, NORMAL},
        {"far bank", {800, 300}, NORMAL},    {"trunk", {304, 496}, NO_WALKING},
        {"behind", {304, 400}, TRANSPARENT}, {"before", {304, 560}, NORMAL},
        {"island", {1040, 470}, NO_WALKING}, {"a circle is half as high as wide", {1040, 360}, NORMAL}};
    for (const auto& [what, place, state] : cases)
        EXPECT_EQ(town.grid.at(town.grid.netPixel2Grid(place)), state) << what;
    // One oak is placed by hand, so more than 20 props show that lilies were strewn on the water
    // too. Without this the loop below could pass with hardly anything to check.
    ASSERT_GT(town.props.size(), 20u);
    for (const Prop& prop : town.props)
        EXPECT_FALSE(town.grid.isWalkEnable(town.grid.netPixel2Grid(prop.at))) << prop.name;
}

TEST(TownPlan, OnlyWhatLiesWhollyBelowSolidGroundIsLeftOut)
{
    // The cover given applies to the upper corners only, so 0 makes a facet that fades out towards
    // its top.
    const auto box = [](float left, float top, float right, float bottom, float coverAtTop = 1) {
        return Facet{{left, top, coverAtTop}, {right, top, coverAtTop}, {right, bottom}, {left, bottom}};
    };
    // Filled by the calls themselves, so the order of the cases matters. The last box spans 50 to
    // 150 and is covered by two neighbours that meet at 100, but it still shows, because one facet
    // alone must hide it.
    std::vector<Facet> above;
    const std::tuple<const char*, Facet, bool> fromTheTop[] = {
        {"fades out", box(0, 0, 200, 100, 0), true}, {"shrunk to a point", box(50, 50, 50, 50), true},
        {"solid", box(0, 0, 100, 100), true},        {"as large", box(0, 0, 100, 100), false},
        {"within", box(20, 20, 99, 90), false},      {"sticks out", box(20, 20, 101, 90), true},
        {"beside", box(100, 0, 200, 100), true},     {"below both, but neither hides it", box(50, 0, 150, 100), true}};
    for (const auto& [what, facet, shows] : fromTheTop)
        EXPECT_EQ(showsBelow(above, facet), shows) << what;
}

TEST(TownPlan, ABrokenOneIsRefused)
{
    for (const char* patch : {R"({"cell": 0})", R"({"soils": [{"name": "x", "areas": [{"r": 5, "way": [[1, 1]]}]}]})",
                              R"({"props": [{"of": ["lily"], "on": "water"}]})", R"({"props": [{"of": []}]})"}) {
        // Read anew each time, so that each patch is the only fault in an otherwise good plan.
        Value plan = Value::parse(smallPlan);
        plan.update(Value::parse(patch));
        EXPECT_ANY_THROW(TownPlan::read(plan.dump())) << patch;
    }
}

TEST(Camelot, EverybodyAndEveryGiftStandsInTheOpenAndCanBeReached)
{
    Packs packs;
    packs.open(inSource("content"));
    Tables tables(packs);
    const TownPlan plan = TownPlan::read(readFile(inSource("content/towns/10002.json")));
    const WalkGrid grid = layOut(plan).grid;
    std::map<std::string, NetPoint> places{{"dungeon's portal", {568, 2915}}, {"the sword", {1392, 3280}}};
    for (const auto& [id, person] : tables.get<NpcRow>())
        places["person " + id] = person.pos;
    for (const auto& [id, point] : tables.get<GiftPoint>())
        places["gift " + id] = point;
    // Also catches tables that weren't read and ids that fall together, since the map would keep
    // only one of two equal names.
    ASSERT_EQ(places.size(), 2u + 14 + 102);
    PathFinder finder(grid);
    for (const auto& [what, place] : places) {
        const Cell cell = grid.netPixel2Grid({place.x, place.y});
        // Ground behind something, which is TRANSPARENT, doesn't pass either, though one can walk
        // there: people and gifts must be in full view.
        EXPECT_EQ(grid.at(cell), GridState::NORMAL) << what;
        EXPECT_FALSE(finder.findPath(grid.netPixel2Grid({4376, 1381}), cell).empty()) << what;
    }
}

}

}
