#pragma once

#include "game/user.h"

#include <string_view>

namespace vq
{

// The scenes by the names that tables and guides have for them; the city is User::cityScene.
inline constexpr const char *hubScene = "CamelotScene", *islandScene = "ResIslandScene", *battleScene = "BattleScene";
// The part of the hub that the program brings along, while the hub's pack isn't here.
inline constexpr const char* smallHubScene = "MiniCamelotScene";

// Where the player has time for news.
constexpr bool isTown(std::string_view scene)
{
    return scene == User::cityScene || scene == hubScene;
}
// Where he is between two adventures.
constexpr bool isHome(std::string_view scene)
{
    return isTown(scene) || scene == islandScene;
}

}
