#pragma once

#include "arena/rules/arena.h"
#include "session/rules/agreed.h"

namespace vq
{

// How one arena differs from the other, and what can be asked of it.
struct ArenaKind {
    const char* feature; // its key among the unlocks, and in the table of rules
    BattleType battle;
    const char* rewards;   // the table of what a place pays
    const char* promptKey; // of the question for one more try
    const char* land;      // the map of its battles
    bool abroad;           // lords of other worlds stand there

    AgreedView<NoParams, ArenaInfo> view;
    Agreed<NoParams, OtherOpponents> refresh;
    Agreed<ArenaRankPage, ArenaRanking> ranking;
    Agreed<OfArenaPlace, Admired> admire;
    Agreed<NoParams, ArenaLog> log;
    Agreed<NoParams, ArenaTries> buyTimes;
    Agreed<NoParams> cancelTime;
};

inline constexpr ArenaKind homeArena{
    .feature = "ARENA",
    .battle = BattleType::pvpArena,
    .rewards = "arena_ranking_reward",
    .promptKey = "arena_buy_times",
    .land = "BR21",
    .abroad = false,
    .view = {"AttackArenaAction.viewArena",
             [](Ledger& me, const NoParams&, const ArenaInfo& told) { hearOfArena(me, homeArena, told); }},
    .refresh = "AttackArenaAction.refreshRank",
    .ranking = "AttackArenaAction.arenaRank",
    .admire = {"AttackArenaAction.topAdmired",
               [](Ledger& me, const OfArenaPlace&, const Admired& admired) { admire(me, homeArena, admired); }},
    .log = "AttackArenaAction.arenaLog",
    .buyTimes = "AttackArenaAction.buyTimes",
    .cancelTime = "AttackArenaAction.cancelTime"};

inline constexpr ArenaKind crossArena{
    .feature = "CROSS_ARENA",
    .battle = BattleType::pvpCrossArena,
    .rewards = "cross_arena_ranking_reward",
    .promptKey = "cross_arena_buy_times",
    .land = "BR12",
    .abroad = true,
    .view = {"ArenaAction.view",
             [](Ledger& me, const NoParams&, const ArenaInfo& told) { hearOfArena(me, crossArena, told); }},
    .refresh = "", // its opponents change with the player's place only
    .ranking = "ArenaAction.rank",
    .admire = {"ArenaAction.admired",
               [](Ledger& me, const OfArenaPlace&, const Admired& admired) { admire(me, crossArena, admired); }},
    .log = "ArenaAction.pkLog",
    .buyTimes = "ArenaAction.buyTimes",
    .cancelTime = "ArenaAction.cancelTime"};

namespace push
{

// Somebody has taken the player's place.
inline constexpr AgreedPush<> arenaPlaceLost{SOCKET_STP::ARENA_REFRESH};

}

}
