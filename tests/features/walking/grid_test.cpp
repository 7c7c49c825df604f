/*
 * Checks the walking grid, the path finder and the bytes of the map messages against small cases
 * worked out by hand. Cells count from 1, with x across and y down. Grids come either from rows of
 * text or from a packed file built in memory, and the finder then works on such a grid. One larger
 * test compares its paths with a plain flood over a scattered grid, so that it doesn't rest on
 * drawn cases alone.
 */
#include "walking/rules/messages.h"
#include "walking/rules/path_finder.h"

#include <gmock/gmock.h>
#include <zlib.h>

namespace vq
{

// GoogleTest finds this through the namespace of its argument, so it stands in vq and not in the
// unnamed namespace below.
static void PrintTo(Cell cell, std::ostream* out)
{
    *out << cell.x << "," << cell.y;
}

namespace
{

using namespace std::string_literals;

// '#' is blocked. A cell is 20 by 10 pixels.
WalkGrid drawn(const std::vector<std::string>& rows)
{
    // The first row sets the width, so there must be one, and the others must be just as long.
    const int across = static_cast<int>(rows[0].size()), down = static_cast<int>(rows.size());
    WalkGrid grid({7, 20, 10, across, down, 20 * across, 10 * down});
    for (int y = 0; y < down; ++y)
        for (int x = 0; x < across; ++x)
            if (rows[y][x] == '#')
                grid.set({x + 1, y + 1}, GridState::NO_WALKING);
    return grid;
}

std::string mapFile(const std::vector<std::int32_t>& head, const std::string& cells)
{
    std::string plain;
    // Writes each number as four bytes, lowest first: 10002 is 0x2712 and becomes 12 27 00 00.
    for (const std::int32_t number : head)
        for (int shift = 0; shift < 32; shift += 8)
            plain += static_cast<char>(number >> shift);
    plain += cells;
    // 200 bytes are room enough for these tiny maps; a larger one would need compressBound().
    // compress() takes the room in length and leaves the true size there.
    std::string packed(200, '\0');
    uLongf length = packed.size();
    compress(reinterpret_cast<Bytef*>(packed.data()), &length, reinterpret_cast<const Bytef*>(plain.data()),
             plain.size());
    return packed.substr(0, length);
}

TEST(WalkGrid, itsFileRunsDownTheColumns)
{
    const std::vector head{10002, 32, 16, 2, 3, 64, 48, 0};
    // Two columns of three: 0, 5, 6 are cells (1,1) to (1,3), and 5, 9, 0 are (2,1) to (2,3), as
    // \11 is octal for 9. The suffix s keeps the zero bytes, at which a plain literal would end.
    const std::string cells = "\0\5\6\5\11\0"s;
    const WalkGrid grid = WalkGrid::read(mapFile(head, cells + "and more"));
    EXPECT_EQ(grid.info().mapId, 10002);
    EXPECT_FALSE(grid.isWalkEnable({1, 1}));
    EXPECT_TRUE(grid.isWalkEnable({1, 2}) && !grid.isTransparent({1, 2}));
    EXPECT_TRUE(grid.isWalkEnable({1, 3}) && grid.isTransparent({1, 3}));
    EXPECT_TRUE(grid.isWalkEnable({2, 2}) && !grid.isTransparent({2, 2}));
    for (const Cell outside : {Cell{0, 2}, {2, 0}, {3, 1}, {1, 4}})
        EXPECT_FALSE(grid.isWalkEnable(outside));
    // The surplus "and more" is ignored on reading and doesn't come back on writing, while the
    // cell values return unchanged.
    EXPECT_EQ(grid.write(), mapFile(head, cells));
}

TEST(WalkGrid, refusesFilesThatLie)
{
    const std::string good = mapFile({1, 32, 32, 2, 3, 64, 96, 0}, "555555");
    // The last ones aim at the arithmetic: -2 times -3 gives the right count of 6, and 65536 times
    // 65536 wraps to 0 in 32 bits, which would fit the empty cells.
    for (const std::string& file :
         {""s, "no zlib"s, good.substr(0, 14), mapFile({1, 32, 32}, ""), mapFile({1, 32, 32, 2, 3, 64, 96, 0}, "55555"),
          mapFile({1, 0, 32, 2, 3, 64, 96, 0}, "555555"), mapFile({1, 32, 32, -2, -3, 64, 96, 0}, "555555"),
          mapFile({1, 32, 32, 65536, 65536, 64, 96, 0}, "")})
        EXPECT_THROW(WalkGrid::read(file), DataError);
}

TEST(WalkGrid, turnsPixelsIntoCellsAndBack)
{
    const WalkGrid grid({1, 25, 10, 4, 3, 100, 30});
    // Pixels count y upwards from the bottom, so 30 in a map 30 high is the top row. Net pixels
    // count it downwards. A point outside lands in the nearest border cell.
    EXPECT_EQ(grid.pixel2Grid({0, 30}), (Cell{1, 1}));
    EXPECT_EQ(grid.pixel2Grid({200, -50}), (Cell{4, 3}));
    EXPECT_EQ(grid.netPixel2Grid({50, 10}), (Cell{2, 1})); // a border belongs to the cell before it
    // The centre of a cell is given. {0, 0} is first drawn in to {1, 1}: half of 25 across, and 30
    // - 5 = 25 up.
    EXPECT_EQ(grid.grid2Pixel({0, 0}), (Pixel{12.5f, 25}));
    EXPECT_EQ(grid.grid2NetPixel({2, 3}), (Pixel{37.5f, 25}));
}

TEST(Paths, aBlockedTargetGivesTheNearestFreeCellTowardsTheStart)
{
    const WalkGrid grid = drawn({"#.#..##."});
    // Blocked are 1, 3, 6 and 7. The search goes back from 7 over 6 to 5, the first free cell. In
    // the second case only the start itself is free, and in the third not even that.
    EXPECT_EQ(findWalkablePath(grid, {2, 1}, {7, 1}), (Cell{5, 1}));
    EXPECT_EQ(findWalkablePath(grid, {8, 1}, {6, 1}), (Cell{8, 1}));
    EXPECT_EQ(findWalkablePath(grid, {6, 1}, {7, 1}), std::nullopt);
}

TEST(Paths, aLineThatGrazesACornerIsRefused)
{
    const WalkGrid grid = drawn({".#...", ".....", "....."});
    // Only (2,1) is blocked. Between centres, the line from (1,2) to (4,1) meets the row border
    // exactly at that cell's corner and is refused. The one to (5,1) crosses half a cell further
    // on and is clear.
    const std::tuple<Cell, Cell, bool> lines[] = {{{1, 1}, {3, 3}, false},
                                                  {{1, 2}, {5, 1}, true},
                                                  {{1, 2}, {4, 1}, false},
                                                  {{1, 2}, {5, 2}, true},
                                                  {{1, 1}, {1, 3}, true}};
    for (const auto& [from, to, clear] : lines) {
        EXPECT_EQ(isLineClear(grid, from, to), clear) << testing::PrintToString(to);
        EXPECT_EQ(isLineClear(grid, to, from), clear) << testing::PrintToString(to);
    }
}

TEST(Paths, takeTheShorterWayRoundAndNameOnlyTheirTurns)
{
    const WalkGrid grid = drawn({".......", //
                                 "...#...", //
                                 "...#...", //
                                 "...#.##", //
                                 "...#.#.", //
                                 "......#"});
    PathFinder finder(grid);
    // The start isn't named, and the target comes last. The way over the top of the wall is
    // shorter than the one round its foot.
    EXPECT_THAT(finder.findPath({3, 3}, {5, 2}), testing::ElementsAre(Cell{3, 1}, Cell{5, 1}, Cell{5, 2}));
    EXPECT_THAT(finder.findPath({1, 1}, {3, 6}), testing::ElementsAre(Cell{3, 6}));
    EXPECT_THAT(finder.findPath({4, 3}, {6, 3}), testing::ElementsAre(Cell{6, 3})); // out of a wall
    EXPECT_THAT(finder.findPath({1, 1}, {4, 3}), testing::IsEmpty());
    EXPECT_THAT(finder.findPath({1, 1}, {7, 5}), testing::IsEmpty()); // only between two corners
}

TEST(Paths, reachAllThatAFloodReachesWithoutTouchingAWall)
{
    std::mt19937 chance(5);
    WalkGrid grid({1, 10, 10, 40, 30, 400, 300});
    // x begins at 2, so the first column stays free and with it the start. The fixed seed makes
    // the same grid on each run.
    for (int i = 0; i < 420; ++i)
        grid.set({2 + static_cast<int>(chance() % 39), 1 + static_cast<int>(chance() % 30)}, GridState::NO_WALKING);
    std::vector<Cell> flood{{1, 1}};
    // Goes by index because the list grows while it is walked, which would spoil iterators. Steps
    // are straight only, since a slanting one could slip between two corners.
    for (std::size_t i = 0; i < flood.size(); ++i)
        for (const Cell step : {Cell{1, 0}, {-1, 0}, {0, 1}, {0, -1}})
            if (const Cell next{flood[i].x + step.x, flood[i].y + step.y};
                grid.isWalkEnable(next) && std::ranges::count(flood, next) == 0)
                flood.push_back(next);

    PathFinder finder(grid);
    for (const Cell target : grid.freeAround({1, 1}, 0, 40)) {
        const Path path = finder.findPath({1, 1}, target);
        // Must hold both ways: a reached cell needs a path that ends there, and a cut-off one must
        // not get one.
        ASSERT_EQ(!path.empty() && path.back() == target, std::ranges::count(flood, target) > 0);
        Pixel from = grid.grid2Pixel({1, 1});
        for (const Cell turn : path) {
            const Pixel to = grid.grid2Pixel(turn);
            // Samples a hundred points on each leg. Its end is left out here and tested as the
            // start of the next leg, if there is one.
            for (float part = 0; part < 1; part += 0.01f)
                ASSERT_TRUE(
                    grid.isWalkEnable(grid.pixel2Grid({std::lerp(from.x, to.x, part), std::lerp(from.y, to.y, part)})));
            from = to;
        }
    }
}

TEST(Paths, aSectorsBorderBelongsToTheDirectionBeforeIt)
{
    // Straight directions are 30 degrees wide and slanting ones 60. As the angle grows, a border
    // still counts for the sector being left: 15 is east and 16 is south-east, while -15 is still
    // north-east.
    const std::pair<double, Direction> angles[] = {
        {15, DIR_EAST},  {16, DIR_EAST_SOUTH}, {75, DIR_EAST_SOUTH},   {105, DIR_SOUTH}, {165, DIR_WEST_SOUTH},
        {166, DIR_WEST}, {-165, DIR_WEST},     {-105, DIR_WEST_NORTH}, {-75, DIR_NORTH}, {-15, DIR_EAST_NORTH}};
    for (const auto& [degrees, direction] : angles) {
        const double angle = degrees * std::numbers::pi / 180;
        EXPECT_EQ(computerDir(std::cos(angle), std::sin(angle)), direction) << degrees;
    }
    // No movement has no angle, yet it must give a direction.
    EXPECT_EQ(computerDir(0, 0), DIR_EAST);
}

TEST(MapMessages, haveTheAgreedBytes)
{
    // Strings carry their length in front, and numbers take two bytes, highest first: \4\xb1 is
    // 1201, \3\xe9 is 1001 and \4\x4d is 1101.
    const std::string dress = "\2u7\0\3\0\0\4\xb1\3\xe9\4\x4d\3Ada\0"s;
    const auto reply = readBytes<CamelotEntered>("\0\1\1\2\0\x3c"s + dress + "\3TT1\xff\xff\xff\xfe\5\0\3\0\12"s);
    ASSERT_EQ(reply.list.size(), 1u);
    const MapActor& ada = reply.list[0];
    EXPECT_EQ(std::tie(ada.x, ada.y, ada.u, ada.n, ada.title, ada.gid, ada.vip),
              std::tuple(258, 60, "u7", "Ada", "TT1", -2, 5));
    EXPECT_EQ(ada.look(), (AvatarLook{.c = 1001, .m = 3, .w = 1201, .wp = 1101}));
    EXPECT_EQ(std::tie(reply.robots.robotMinNum, reply.robots.robotMaxNum), std::tuple(3, 10));
    // The same four bytes are read as -2 in an actor and as the unsigned 0xfffffffe here.
    EXPECT_EQ(readBytes<ActorChange>(dress + "\xff\xff\xff\xfe\5").gid, 0xfffffffeu);
    // The number of steps takes one byte, while the list of actors above has two for its count.
    EXPECT_EQ(writeBytes(ActorMove{"u7", {{258, 60}}}), "\2u7\1\1\2\0\x3c"s);
}

}
}
