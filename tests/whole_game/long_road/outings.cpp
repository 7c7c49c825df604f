/*
 * Takes the traveller to battle, with one outing that fights in a sitting as a rule. goOut asks
 * the outings in turn, and the first to return true ends the search, so a function here must
 * return false when it found nothing to fight. They look at the server's state first, collect what
 * is due, and only then choose an opponent. The counts in lord.defeats keep travel and sail from
 * running into the same defeat again and again.
 */
#include "traveller.h"

#include "arena/model/arena_mgr.h"
#include "expedition/model/expedition_mgr.h"
#include "guild/model/boss_mgr.h"
#include "guild/model/guild_mgr.h"
#include "island/model/challenge_mgr.h"
#include "island/model/island_mgr.h"
#include "island/model/prizes_mgr.h"
#include "lord/model/lord_mgr.h"
#include "task/model/task_mgr.h"

namespace vq
{

namespace
{

// Each tells whether there was a battle.

// Against the highest who isn't clearly stronger, or else against the weakest: a defeat pays, too.
bool enterArena(Traveller& lord, Arena& hall)
{
    if (!lord.has(hall.arena.feature))
        return false;
    const auto look = [&] { lord.act("look at the arena", [&](Owner&, Traveller::Then then) { hall.look(then); }); };
    if (lord.occurs(hall.arena.feature))
        look();
    if (hall.bolAdmiredTimes())
        lord.act("admire", hall.AdmireHero, {1});
    // With no rest set the value is 0, which is never later than now, so he may fight.
    const double now = lord.game().serverTime.now();
    if (hall.getAttackNums() == 0 || hall.restsUntil->value_or(0) > now)
        return false;
    look(); // others have climbed since
    const ArenaFighter *rival = nullptr, *weakest = nullptr;
    for (const auto& [place, fighter] : hall.opponents.get()) {
        // In whole numbers this allows a rival up to a tenth stronger: with 1000 of his own, 1100
        // is accepted and 1101 isn't. The first match in the order of the list stays.
        if (!rival && fighter.sword * 10 <= hall.info->my_info->sword * 11)
            rival = &fighter;
        if (!weakest || fighter.sword < weakest->sword)
            weakest = &fighter;
    }
    // Stays null only when the list of opponents is empty.
    rival = rival ? rival : weakest;
    if (!rival)
        return false;
    // The rival is copied, because the pointer leads into the list of opponents, which a later
    // answer may replace.
    duel(lord, hall.arena.abroad ? "cross-arena" : "arena", hall.arena.feature,
         [&, whom = *rival] { hall.challenge(whom); });
    return true;
}

// Counts as the whole outing: when this returns true, goOut tries nothing else. The look comes
// first, since isUp and revives are judged by what it brings.
bool strikeGuildBoss(Traveller& lord)
{
    if (!lord.get<GuildMgr>().isMember())
        return false;
    GuildBossMgr& boss = lord.get<GuildBossMgr>();
    if (lord.occurs("guild boss"))
        lord.act("look for the boss", boss.getGroupActivityView);
    if (!boss.isUp() || boss.revives > lord.game().serverTime.now())
        return false;
    duel(lord, "guild-boss", "the guild's boss", [&] { boss.challengeGuildBoss(); });
    return true;
}

// He gives up for now after two defeats, and sets out anew when a trail is done.
bool travel(Traveller& lord, Trail trail)
{
    if (!lord.has("EXPEDITION"))
        return false;
    constexpr int mostDefeats = 2;
    ExpeditionMgr& journey = lord.get<ExpeditionMgr>();
    const std::string name = trail == Trail::ancient ? "ruins" : "expedition";
    // Both trails are bound, so the same look serves openMap for either of them and reset too.
    // Should both be written, then merely runs twice, which changes nothing.
    const auto look = [&](FunctionRef<void()> ask) {
        lord.act("look at the trail", [&](Owner& owner, Traveller::Then then) {
            journey.info.bindWrites(owner, [then](auto&) { then(); });
            journey.ancient.bindWrites(owner, [then](auto&) { then(); });
            ask();
        });
    };
    if (lord.occurs(name))
        look([&] { journey.openMap(trail); });
    // A name without an entry reads as 0 defeats.
    const bool isDone = journey.progress(trail).next() > stagesOfATrail || lord.defeats[name] >= mostDefeats;
    // Only the expedition is begun anew, and only when the reset costs nothing. Two defeats with a
    // free reset left therefore lead to a new start, not to a stop. Ruins that are done simply
    // return false.
    if (isDone && trail == Trail::expedition && journey.resetsLeft() > 0 &&
        resetPrice(lord.tables(), journey.info->num).empty()) {
        look([&] { journey.reset(); });
        // Without this the old defeats would count against the new trail and end it before its
        // first battle.
        lord.defeats.erase(name);
    } else if (isDone) {
        return false;
    }
    // The chest is opened only if the duel returns true. The outing itself counts either way, as
    // there was a battle.
    if (duel(lord, name, name, [&] { journey.prepareBattle(trail); }))
        lord.act(name + " chest", [&](Owner& owner, Traveller::Then then) { journey.openChest(trail, owner, then); });
    return true;
}

// Called by sail before it decides on a battle, so prizes are taken even on days when he doesn't
// fight. The looks come first, because the claims below judge by their answers.
void takeIslandPrizes(Traveller& lord)
{
    const ResIslandMgr& islands = lord.get<ResIslandMgr>();
    const IslandPrizesMgr& prizes = lord.get<IslandPrizesMgr>();
    if (lord.occurs("islands")) {
        lord.act("look at the islands", islands.view);
        lord.act("look at the islands", islands.viewDay, {1});
        lord.act("look at the islands", prizes.viewForMedals, {TakeDaily::forMedals});
    }
    if (prizes.yieldWaits)
        lord.act("yield", islands.getReward);
    // The chests on offer depend on the band his medals put him in, and the key of each is the
    // number of victories it asks for.
    for (const auto& [victories, chest] : bandOf(lord.tables(), islands.island.medal).challenge_reward)
        if (victoryChest(lord.me(), victories).ready())
            lord.act("island's chest", prizes.takeDaily, {TakeDaily::chest, std::to_string(victories)});
    for (const auto& [id, task] : lord.me().table<IslandTask>())
        if (islandTask(lord.me(), id).ready())
            lord.act("island's task", prizes.takeTask, {id});
    if (prizes.forMedals.task_state == MedalReward::waits) {
        const Items& offered = prizes.forMedals.reward;
        // Diamonds if they are among the choices, or else the first in key order. The offer must
        // not be empty while the reward waits.
        const std::string choice = offered.contains("D") ? "D" : offered.begin()->first;
        lord.act("medals", prizes.takeDaily, {TakeDaily::forMedals, choice});
    }
    for (const auto& [id, fog] : lord.me().table<IslandFog>()) {
        const std::string point = getIdByFogId(lord.tables(), id);
        // He must hold double the need: a fog that asks for 300 is lifted only with 600 in hand.
        // One fog at most is lifted in a call.
        Items plenty = fog.need_res;
        for (auto& [letter, amount] : plenty)
            amount *= 2;
        if (!point.empty() && !islands.pointAt(point) && isLevelReach(lord.me(), fog) && lord.canPay(plenty))
            return lord.act("lift fog", islands.unlockFog, {id});
    }
}

// Until the day's last chest is won.
bool sail(Traveller& lord)
{
    if (!lord.has("ISRES"))
        return false;
    takeIslandPrizes(lord);
    constexpr int lastChest = 20;
    ResIslandMgr& islands = lord.get<ResIslandMgr>();
    if (islands.day.win_times >= lastChest)
        return false;
    // What he has least of.
    std::map<std::int64_t, std::string> open;
    // A single defeat at a point is enough to leave it out, as are his own points and protected
    // ones.
    for (const auto& [id, point] : islands.island.builds)
        if (!point.isMine() && !islands.isProtected(point) && lord.defeats[id] == 0) {
            const IslandType yields = lord.me().table<IslandProduce>().at(id).is_type;
            // The map sorts by the amount he holds, so its first entry is what he lacks most: with
            // 500 of one and 200 of another, the point for the second is chosen. When two amounts
            // are equal, emplace keeps the point that came first.
            open.emplace(lord.me().count(std::string(letterOf(yields))), id);
        }
    if (open.empty())
        return false;
    const std::string id = open.begin()->second;
    fight(lord, "island", id, islands.battleFor(id));
    return true;
}

// The weakest first.
bool challengeWorld(Traveller& lord)
{
    if (!lord.has("ISRES"))
        return false;
    WorldChallengeMgr& contest = lord.get<WorldChallengeMgr>();
    if (lord.occurs("world challenge"))
        lord.act("look at the world challenge", [&](Owner& owner, Traveller::Then then) { contest.look(owner, then); });
    if (contest.season->value().can_challenge_num == 0)
        return false;
    // Starts from his own strength with index -1, so only a weaker lord can take its place. With
    // 1000 of his own against 900 and 950, the 900 is chosen; if nobody is below 1000 the index
    // stays -1 and there is no battle.
    std::tuple<std::int64_t, int, int> weakest{lord.get<UserLordMgr>().lord.sword, 0, -1};
    for (const auto& [section, lords] : contest.season->value().challenge_list.value())
        for (int index = 0; index < std::ssize(lords); ++index)
            if (lords[std::size_t(index)].win == 0)
                weakest = std::min(weakest, {lords[std::size_t(index)].sword, section, index});
    const auto [power, section, index] = weakest;
    if (index < 0)
        return false;
    duel(lord, "world-challenge", "the world challenge", [&] { contest.challenge(section, index); });
    // Looked at again so that the wins and remaining challenges are current for the next choice.
    lord.act("look at the world challenge", [&](Owner& owner, Traveller::Then then) { contest.look(owner, then); });
    return true;
}

}

// Each sitting begins with another of them, so that none is always left out when time runs short.
void goOut(Traveller& lord)
{
    if (!lord.get<TaskMgr>().isFinishNoviceGuide())
        return;
    using Outing = std::function<bool()>;
    // Where two are joined by ||, the second is tried only if the first had no battle: the ruins
    // after the expedition, the world challenge after the cross-arena.
    const std::array outings{
        Outing([&] { return enterArena(lord, lord.get<ArenaMgr>()); }),
        Outing([&] { return travel(lord, Trail::expedition) || travel(lord, Trail::ancient); }),
        Outing([&] { return sail(lord); }),
        Outing([&] { return enterArena(lord, lord.get<CrossArenaMgr>()) || challengeWorld(lord); }),
        Outing([&] {
            // The towers are judged by whether deedsInAll has grown. Traveller::act raises it for
            // any finished deed, so one without a battle counts as an outing, too.
            const int before = lord.deedsInAll;
            climbTowers(lord);
            return lord.deedsInAll != before;
        }),
    };
    if (strikeGuildBoss(lord))
        return;
    // In sitting 7 the start is 7 % 5 = 2, so he sails first, then come 3, 4, 0 and 1. The order
    // moves on only if lord.sittings does.
    for (std::size_t turn = 0; turn < outings.size(); ++turn)
        if (outings[(std::size_t(lord.sittings) + turn) % outings.size()]())
            return;
}

}
