#pragma once

#include "battle/model/battle_mgr.h"
#include "island/rules/island.h"
#include "island/rules/journal.h"

// The windows about points, and what they are opened with.

namespace vq
{

namespace IslandPath
{
inline constexpr const char* scanInfo = "app.View.resIsland.ScanInfoBaseView";        // with the point's id
inline constexpr const char* scanGuard = "app.View.resIsland.ScanGuardFormationView"; // with ScanGuardArgs
inline constexpr const char* thankRevenge = "app.View.resIsland.ResThankRevengeView";
inline constexpr const char* attacked = "app.View.resIsland.IslandAttackedView"; // with IslandAttackNews
}

// A lord on whom the player may take revenge, as his spies have found him.
struct Revenge {
    SpyReport guardData;
    BattleRequest battle;
    std::int64_t until = 0; // on the server's clock
    int canRevengeNum = 0;
};

// A point, or a lord.
struct ScanGuardArgs {
    std::string b_id;
    std::optional<Revenge> revenge;
};

// A point of the player's that somebody has attacked, or taken without a fight.
struct IslandAttackNews {
    std::string build_id;
    IslandLogSide offensive;
    int refresh = 0;
    std::int64_t intervalTime = 0; // seconds since then
};

// Who has taken revenge for the player, and in which battle.
struct ThankArgs {
    std::string uid, name, pk_key;

    static void fields(auto& f)
    {
        f("uid", &ThankArgs::uid);
        f("name", &ThankArgs::name);
        f("pk_key", &ThankArgs::pk_key);
    }
};

void registerScanInfo(Features& features);
void registerScanGuard(Features& features);
void registerThanks(Features& features);
void registerIslandOverlay(Features& features);
void registerIslandPrizes(Features& features);
void registerIslandJournal(Features& features);
void registerWorldChallenge(Features& features);
void registerAutoRaids(Features& features);

}
