/*
 * Puts the scenery on the map node as sprites and keeps no hold on them. The sea lies lowest, then
 * the ground and the ships at fixed depths below zero, while trees and rocks take depthAt and so
 * mix with the points by their height on the map.
 */
#include "island/view/map/land.h"

#include <random>

namespace vq
{

namespace
{

constexpr int seaDepth = -10, shipDepth = -5;
constexpr Vec2 feet{0.5f, 0.25f};

void addGround(Node& map)
{
    // The pieces hang from their upper left corner: row 0 reaches from 1720 down to 1020, row 1
    // down to 320, and four columns of 500 fill the width of 2000.
    constexpr float width = 500, height = 700, top = 1720; // of the pieces, and where the upper ones begin
    map.add<Sprite>("plain").color(rgb(0x2f86c8)).size(islandMapSize).anchor(0, 0).z(seaDepth - 1);
    for (int row = 0; row < 2; ++row)
        for (int column = 0; column < 4; ++column)
            map.add<Sprite>(fmt::format("island_ground_{}{}", row, column))
                .anchor(0, 1)
                .pos(width * float(column), top - height * float(row))
                .z(seaDepth);
}

// What grows on the kind of ground that the nearest plot has.
std::string_view growthOn(IslandGround ground, unsigned roll)
{
    constexpr std::array<std::array<std::string_view, 6>, 3> growth{
        {{"palm", "cactus", "sandstone", "palm", "cactus", "sandstone"},
         {"oak", "oak", "cherry", "bush", "elm", "boulder"},
         {"fir", "fir", "iceberg", "fir", "iceberg", "fir"}}};
    // A kind that is listed more often grows more often: four of six rolls on the third ground
    // give a fir.
    return growth.at(std::size_t(ground)).at(roll % 6);
}

// It grows where no plot is near, and the same at every visit.
void addGrowth(Node& map, const IslandLand& land)
{
    constexpr float clearing = 62;
    // The fixed seed makes each visit alike. Each tile draws its three numbers before it may be
    // skipped, so a clearing doesn't shift the growth on later tiles.
    std::minstd_rand dice(7);
    for (const auto& [fog, tiles] : land.fog)
        for (const IslandTile tile : tiles) {
            const Vec2 at = getMapPosByTile(tile) + Vec2{float(dice() % 25) - 12, float(dice() % 13) - 6};
            const auto away = [&](const auto& plot) { return distance(at, getMapPosByTile(plot.first)); };
            // There must be at least one plot, as the result is followed unchecked.
            const auto nearest = std::ranges::min_element(land.plots, {}, away);
            const unsigned roll = unsigned(dice() >> 4);
            if (away(*nearest) < clearing)
                continue;
            Sprite& piece = map.add<Sprite>(fmt::format("island_{}", growthOn(nearest->second, roll)));
            // Sizes vary from 0.85 to 1.15 of pieceScale.
            piece.anchor(feet).pos(at).setScale(pieceScale * (0.85f + 0.03f * float(roll % 11))).z(depthAt(at));
        }
}

// Ships that go to and fro before the coast.
void addShips(Node& map)
{
    constexpr Vec2 lanes[][2] = {
        {{60, 260}, {520, 180}}, {{1240, 250}, {1900, 480}}, {{1930, 1420}, {1500, 1690}}, {{60, 1500}, {160, 1180}}};
    for (const auto& [from, to] : lanes) {
        Sprite& ship = map.add<Sprite>("island_ship");
        // A negative width mirrors the ship, so it faces the way it sails.
        const float side = to.x > from.x ? pieceScale : -pieceScale;
        // 14 map units a second: the first lane, about 467 long, takes some 33 seconds.
        const double seconds = distance(from, to) / 14;
        const auto leg = [&](Vec2 there, float facing) {
            return sequence(scaleTo(0, facing, pieceScale), ease(Ease::sineInOut, moveTo(seconds, there)), wait(3));
        };
        ship.anchor(feet).pos(from).z(shipDepth).run(forever(sequence(leg(to, side), leg(from, -side))));
    }
}

}

void addLand(Node& map, const IslandLand& land)
{
    addGround(map);
    addGrowth(map, land);
    addShips(map);
}

}
