#pragma once

#include "island/rules/points.h"
#include "scene/sprite.h"

// The land of the islands on the screen. Points of the map count from its left bottom, and what stands on it is drawn
// at half its size: the nearest look doubles that.

namespace vq
{

inline constexpr Size islandMapSize{2000, 2000};
inline constexpr float pieceScale = 0.5f;

// The middle of a tile.
constexpr Vec2 getMapPosByTile(IslandTile tile)
{
    constexpr float width = 95, rise = 23.8f;
    return {width * (float(tile.x) + (tile.y % 2 == 0 ? 0.5f : 1)), rise * float(IslandTile::rows - tile.y - 1)};
}
// What stands lower on the map stands in front.
constexpr int depthAt(Vec2 point)
{
    return int(islandMapSize.height - point.y);
}

// Lays the ground in its sea, with trees and rocks between the plots.
void addLand(Node& map, const IslandLand& land);

}
