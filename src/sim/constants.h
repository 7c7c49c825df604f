#pragma once

#include <array>
#include <cstdint>

// The words that the fight shares with its display, its server and its tables.

namespace vq::sim
{

// The kinds of battle, as the server numbers them.
enum class BattleType {
    pvpGuide = 0, // the prologue of a new player
    pveRes = 1,
    pveDnf = 2,
    pvpArena = 3,
    pveDungeon = 4,
    pvpGuildwar = 5,
    pveBoss = 6,
    pvpIsland = 8,
    pveExpedition = 9,
    pvpHelpRevenge = 10,
    pvpWorldBoss = 11,
    pvpWorldChallenge = 12,
    pveAncientEp = 14,
    pvpCrossArena = 15,
    eveDebug = 999
};

// Front faces and walks towards higher columns, back towards lower ones.
enum class TeamDirection : std::uint8_t { front, back };

enum class TeamState : std::uint8_t { stand, run, attack };

// How a blow went.
enum class HitKind : std::uint8_t { plain, crit, aegis, dodge };

// What sets a hero's skill off: its turn in the attack order, full anger, the player, or the record of his hand.
enum class SkillCause : std::uint8_t { turn, anger, hand, replay };

// Places in a camp's formation: 1 to 3 stand in front, one in each row, and 7 to 9 at the back.
inline constexpr int formationPlaces = 9;

// A battle goes in steps of this many seconds; every third one the teams think, walk and strike.
inline constexpr double stepTime = 0.033;
inline constexpr int stepsPerDecision = 3;
inline constexpr double battleTime = 180;

inline constexpr int columns = 72, lines = 24;  // of the cell grid, both counted from 1
inline constexpr std::array rowLine{8, 15, 22}; // the line on which each row stands
inline constexpr int teamWidthCell = 6;         // a team's block: three block columns of two cells each
inline constexpr int soldierWidth = 2;

inline constexpr double frameTime = 1.0 / 24;                           // of every animation
inline constexpr double soldierCoverSpeed = 100, projectileSpeed = 600; // layer units a second

inline constexpr double fullAnger = 1000;

}
