#pragma once

#include "core/record.h"
#include "scene/sprite.h"

// The land on which the city stands. Points of the map count from its left bottom. Tables say places as the drawings
// do: u runs to the right and down from the map's left top, v to the left and down, z up.

namespace vq
{

class Tables;

inline constexpr Size cityMapSize{3804, 2372};

// A way along u, v and z as one on the map.
constexpr Vec2 isoWay(float u, float v, float z = 0)
{
    return {u - v, z - (u + v) / 2};
}
using IsoPlace = std::array<float, 2>;
constexpr Vec2 isoPoint(IsoPlace place)
{
    return Vec2{0, cityMapSize.height} + isoWay(place[0], place[1]);
}
constexpr IsoPlace isoPlaceAt(Vec2 point)
{
    const float down = 2 * (cityMapSize.height - point.y);
    return {(down + point.x) / 2, (down - point.x) / 2};
}

// What stands lower on the map stands in front.
constexpr int getZorderByPosY(float y)
{
    return std::max(0, static_cast<int>((cityMapSize.height - y) / 10));
}

// Trees, walls and houses: one at a place, or many on a grid from there to another.
struct SceneryRow {
    static constexpr auto table = "city_scenery";

    std::vector<std::string> of; // pictures, without "city_"; each place takes one by chance
    std::vector<IsoPlace> at;
    std::optional<IsoPlace> to;
    IsoPlace step{70, 70};
    float stray = 0;    // so far each may stand off its place
    float gaps = 0;     // this part of the places stays empty
    bool round = false; // only the oval inside the grid
    std::array<float, 2> sizes{1, 1};
    int depth = 0;      // drawn so many steps further in front
    float drift = 0;    // it wanders so far to the side and back
    bool moves = false; // its picture is an animation

    static void fields(auto& f)
    {
        f("of", &SceneryRow::of, needed), f("at", &SceneryRow::at, needed);
        f("to", &SceneryRow::to), f("step", &SceneryRow::step);
        f("stray", &SceneryRow::stray), f("gaps", &SceneryRow::gaps), f("round", &SceneryRow::round);
        f("sizes", &SceneryRow::sizes), f("depth", &SceneryRow::depth);
        f("drift", &SceneryRow::drift), f("moves", &SceneryRow::moves);
    }
};

// Lays the ground on a map and sets the scenery on it, each piece at its depth.
void addValley(Node& map, Tables& tables);

// A piece of the scenery by its name without "city_". Its feet stand at its position.
Sprite& addScenery(Node& parent, std::string_view name);

}
