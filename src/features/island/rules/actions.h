/*
 * Names each islands request once, as a constant that ties the server's method to the types of its
 * question and answer, and the managers build their Request objects on these. Some entries carry a
 * function that books the answer in the Ledger; for others, such as refreshIslands, the manager's
 * own callback does the work. The method names are sent as spelled here, uneven capitals included,
 * so tidying them would break the call.
 */
#pragma once

#include "island/rules/auto_raids.h"
#include "island/rules/contest.h"
#include "island/rules/day.h"
#include "island/rules/island.h"
#include "island/rules/journal.h"
#include "island/rules/ranking.h"
#include "session/rules/agreed.h"

// What can be asked about the islands. Their battles begin and end as all battles do.

namespace vq
{

namespace action
{

// ---- The points

inline constexpr AgreedRecord<NoParams, IslandView> viewIslands{"ResourceIslandAction.IslandView"};
// Nothing is booked here, because the times in the news must first be shifted to ResIslandMgr's
// toldAt_. Its hear() does that and then books, for changeRival too.
inline constexpr Agreed<RefreshIsland, IslandNews> refreshIslands{"ResourceIslandAction.IslandRefresh"};
inline constexpr Agreed<OfPoint, IslandNews> changeRival{"ResourceIslandAction.IslandChange"};
// The qualifier is needed: inside its own initializer the plain name would mean this constant and
// not the function in vq.
inline constexpr Agreed<UnlockCloud, IslandNews> liftFog{"ResourceIslandAction.IslandUnlockCloud", vq::liftFog};
// Two managers ask this, ResIslandMgr about a point and IslandJournalMgr about a lord, so keeping
// the report is left to them.
inline constexpr Agreed<SpyOn, SpyReport> spyOnIsland{"ResourceIslandAction.IslandSpy"};
inline constexpr Agreed<SetGuard, GuardSet> setIslandGuard{"ResourceIslandAction.IslandsetFormation"};
inline constexpr AgreedView<NoParams, RaidList> viewRaidTargets{"ResourceIslandAction.rushResource"};

inline constexpr AgreedView<NoParams, IslandYield> viewYield{"ResourceIslandAction.IslandRewardView"};
// The whole reward is granted here, and ResIslandMgr strips zero entries only from what it tells
// its listeners.
inline constexpr Agreed<NoParams, YieldFetched> fetchYield{
    "ResourceIslandAction.IslandgetReward",
    [](Ledger& me, const NoParams&, const YieldFetched& got) { me.grant(got.reward); }};

// ---- What there is to win. The type says which of the two records is asked for.

inline constexpr AgreedRecord<DailyOf, IslandDay> viewIslandDay{"ResourceIslandAction.dailyTaskView"};
// Borrows the name from viewIslandDay, so the two can't drift apart. They differ in the record
// that the answer fills, so the type in the question has to fit it.
inline constexpr AgreedRecord<DailyOf, MedalReward> viewMedalReward{viewIslandDay.name};
inline constexpr Agreed<TakeDaily, Claimed> takeIslandPrize{"ResourceIslandAction.getDailyTaskReward",
                                                            [](Ledger& me, const TakeDaily& asked, const Claimed& got) {
                                                                me.grant(got.reward_list);
                                                                // Marks by the question, which says what was taken.
                                                                markTaken(me, asked);
                                                            }};
inline constexpr Agreed<OfIslandTask, IslandTaskDone> takeIslandTask{"ResourceIslandAction.getIslandTaskReward",
                                                                     vq::takeIslandTask};
inline constexpr AgreedView<IslandRankPage, IslandRanking> rankIslanders{"ResourceIslandAction.IslandRank"};
inline constexpr Agreed<NoParams> buySafeTime{"ResourceIslandAction.buySafeTime", vq::buySafeTime};

// Serves both WorldChallengeMgr's look_ and its renew. The price isn't part of this entry, since
// only renew has to pay, by its own rule.
inline constexpr Agreed<ViewChallenge, WorldChallenge> viewChallenge{"ResourceIslandAction.worldChallengeView"};
// Both totals in TryBought may be missing, and WorldChallengeMgr then counts the purchase itself.
inline constexpr Agreed<NoParams, TryBought> buyChallengeTry{"ResourceIslandAction.worldChallengeBuyTimes"};

// ---- The journal. Its third list holds the guild's calls for revenge.

inline constexpr AgreedView<AskIslandLog, IslandLogPage<IslandLogRecord>> readIslandLog{
    "ResourceIslandAction.IslandLog"};
// The same method as readIslandLog with another type of entry, so the question must ask for the
// list that holds the calls.
inline constexpr AgreedView<AskIslandLog, IslandLogPage<RevengeCall>> readRevengeCalls{readIslandLog.name};
inline constexpr Agreed<OfBattle> callForRevenge{"ResourceIslandAction.sendGroupHelp", countRevengeCall};

}

namespace push
{

inline constexpr AgreedPush<RevengeTaken> revengeTaken{SOCKET_STP::ISL_HELP_REVENGE};

}

}
