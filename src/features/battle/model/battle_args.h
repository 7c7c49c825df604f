#pragma once

#include "battle/rules/battle_kind.h"
#include "game/scene_ids.h"
#include "sim/statistics.h"

#include <functional>

// The way into a battle on the screen, and out of it:
//
//     game.scenes.enterNextScene(battleScene, BattleArgs{.start = reply.info, .type = BattleType::pveDungeon,
//                                                        .ended = [](const BattleOutcome& outcome) { ... }});
//
// The scene knows no server and no way back. It stays, with the armies at rest, until whoever started it changes the
// scene; results open above it. Start data that can't be fought leads to the city with a message.

namespace vq
{

struct BattleOutcome {
    // Its camps and its winner are numbered as in the start data. writeExact(writeStatistics(...)) is what a server
    // gets, and the "replay" in that record makes start data a replay.
    sim::BattleStatistics statistics;
    int ownCamp = 1; // 2 for a player who has watched somebody's attack on himself: he saw it mirrored
    bool skipped = false;
    bool timeUp = false; // both armies still stand
};

struct BattleArgs {
    Value start; // as the server sends it: campList, lord, seed, names, and for a replay its uses
    BattleType type = BattleType::pveDungeon; // counts in place of the start data's pk_type
    std::string battleId;                     // for the guide: the stage, the rank, the point
    std::string mapId;                        // "BR1" to "BR26"; the last unless told
    bool isReplay = false;                    // the player only watches
    bool isPast = false;                      // and it was fought before
    bool autoFightLock = false;
    std::string enemyName, guildName; // for the kinds whose opponent is named

    // One of the two follows, once. Without them the player comes to his city.
    std::function<void(const BattleOutcome&)> ended; // when the victors have had their moment
    std::function<void()> quit;                      // from the pause; the scene tells the guide of a lost battle
};

}
