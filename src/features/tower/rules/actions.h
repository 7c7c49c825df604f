#pragma once

#include "session/rules/agreed.h"
#include "tower/rules/climb.h"

// What can be asked for at the towers. Their battles begin and end as all battles do.

namespace vq::action
{

inline constexpr AgreedView<ViewTowers, std::variant<TowerList, TowerRun>> viewTowers{"DnfAction.view"};
// The same question with a tower to enter, which may take a reset.
inline constexpr Agreed<ViewTowers, std::variant<TowerList, TowerRun>> enterTower{viewTowers.name};
inline constexpr Agreed<OfTower> claimTower{
    "DnfAction.getReward", [](Ledger& me, const OfTower& tower) { me.grant(towerPrize(me.tables(), tower.type)); }};
inline constexpr Agreed<NoParams> leaveTower{"DnfAction.exitDnf"};
inline constexpr Agreed<NoParams> buyRetry{"DnfAction.buyTimes"};
inline constexpr Agreed<OfTower, TowerSweep> sweepTower{"DnfAction.rushDnf"};

inline constexpr AgreedView<TowerRankPage, TowerRanking> rankClimbers{"DnfAction.ranking"};
inline constexpr AgreedView<OfFloor, FloorVideos> viewFloorVideos{"DnfAction.videoView"};

inline constexpr Agreed<NoParams, TowerGift> claimDailyClimb{
    "AttackDnfAction.getDailyReward",
    [](Ledger& me, const NoParams&, const TowerGift& gift) { me.grant(gift.reward); }};
inline constexpr Agreed<OfTarget, TowerGift> claimFloorTarget{
    "AttackDnfAction.getTargetReward",
    [](Ledger& me, const OfTarget&, const TowerGift& gift) { me.grant(gift.reward); }};

}
