#include "server/engine/actions.h"
#include "server/engine/day.h"
#include "server/features/battle/formations.h"
#include "server/features/lord/lord.h"
#include "server/features/shops.h"
#include "server/features/towers/rivals.h"
#include "session/rules/session.h"
#include "task/rules/measures.h"
#include "vip/rules/vip.h"

#include <numeric>

// Each open tower can be run once a day, and again after a reset. A run lasts, also over night, until its player gives
// up or stands on the top.

namespace vq::server
{

namespace
{

using Stars = std::vector<int>; // floor by floor from the first

int sumOf(const Stars& stars)
{
    return std::accumulate(stars.begin(), stars.end(), 0);
}

struct TowerProgress {
    Stars best;
    bool spent = false; // a run has ended today
    bool rewarded = false;

    static void fields(auto& f)
    {
        f("best", &TowerProgress::best);
        f("spent", &TowerProgress::spent);
        f("rewarded", &TowerProgress::rewarded);
    }
};

struct Climbs {
    static constexpr auto block = "climbs";

    std::map<std::string, TowerProgress> towers;
    std::int64_t day = 0;
    int bought = 0, lost = 0, resets = 0; // on that day

    std::string running; // the tower, while a run is under way
    Stars run;
    int battles = 0;
    std::string fighting; // the floor on which the last battle was begun

    int nextFloor() const { return int(run.size()) + 1; }

    static void fields(auto& f)
    {
        f("towers", &Climbs::towers);
        f("day", &Climbs::day);
        f("bought", &Climbs::bought);
        f("lost", &Climbs::lost);
        f("resets", &Climbs::resets);
        f("running", &Climbs::running);
        f("run", &Climbs::run);
        f("battles", &Climbs::battles);
        f("fighting", &Climbs::fighting);
    }
};

Climbs& climbsToday(Call& call)
{
    Climbs& climbs = call.mine<Climbs>();
    if (isNewDay(call, climbs.day)) {
        climbs.bought = climbs.lost = climbs.resets = 0;
        for (auto& [id, tower] : climbs.towers)
            tower.spent = false;
    }
    return climbs;
}

Climbs& climbsInRun(Call& call)
{
    Climbs& climbs = climbsToday(call);
    call.require(!climbs.running.empty(), "dungeons_no_run");
    return climbs;
}

void endRun(Climbs& climbs)
{
    climbs.towers[std::exchange(climbs.running, {})].spent = true;
    climbs.run.clear();
    climbs.battles = 0;
}

void endRunOnTop(Call& call, Climbs& climbs)
{
    if (climbs.nextFloor() > getMaxLvByType(call.tables(), climbs.running))
        endRun(climbs);
}

// ---- What the player is told

bool isClimbed(Call& call, const std::string& tower)
{
    return std::ssize(call.mine<Climbs>().towers[tower].best) >= getMaxLvByType(call.tables(), tower);
}

TowerEntry entryOf(Call& call, const TowerRow& tower)
{
    const TowerProgress& own = call.mine<Climbs>().towers[tower.id()];
    return {.open = tower.condition.empty() ? isFeatureOpen(call, "DUNGEON") : isClimbed(call, tower.condition),
            .attack = own.spent,
            .reward = own.rewarded                  ? TowerEntry::received
                      : isClimbed(call, tower.id()) ? TowerEntry::ready
                                                    : 0,
            .lv = int(own.best.size()),
            .star = sumOf(own.best)};
}

int resetsLeft(Call& call)
{
    return std::max(0, getStaticEffects(call).dungeon_num - call.mine<Climbs>().resets);
}

TowerList listOf(Call& call)
{
    TowerList list{.refresh_num = resetsLeft(call)};
    for (const auto& [id, tower] : call.table<TowerRow>())
        list.dnf_list[id] = entryOf(call, tower);
    return list;
}

// It shows the last floor won and those above.
TowerRun runOf(Call& call, Climbs& climbs)
{
    const TowerRow& tower = call.table<TowerRow>().at(climbs.running);
    TowerRun run{.type = climbs.running,
                 .lv = int(climbs.run.size()),
                 .max_lv = int(climbs.towers[climbs.running].best.size()),
                 .buy_num = climbs.bought,
                 .rev_num = climbs.lost,
                 .challenge_times = climbs.battles,
                 .star_num = sumOf(climbs.run)};
    constexpr int shown = TowerRun::floorsShown;
    const int top = getMaxLvByType(call.tables(), run.type), lowest = std::max(1, std::min(run.lv, top - shown + 1));
    for (int floor = lowest; floor < lowest + shown && floor <= top; ++floor) {
        FloorRecord& record = run.dnf_info[floorKey(run.type, floor)] = rivalsOn(call, tower, floor);
        if (floor <= run.lv)
            record.dc_lv = climbs.run[std::size_t(floor - 1)];
    }
    return run;
}

// ---- Actions

void enterTower(Call& call, Climbs& climbs, const std::string& id)
{
    if (climbs.running == id)
        return;
    call.require(entryOf(call, call.need(call.table<TowerRow>().find(id))).open == 1, "dungeons_locked");
    call.require(climbs.running.empty(), "dungeons_one_run");
    if (std::exchange(climbs.towers[id].spent, false)) {
        call.require(resetsLeft(call) > 0, "dungeons_tips50");
        call.pay({{"D", towerRules(call.tables()).reset_price}});
        ++climbs.resets;
    }
    climbs.running = id;
}

std::variant<TowerList, TowerRun> viewTowers(Call& call, const ViewTowers& asked)
{
    Climbs& climbs = climbsToday(call);
    if (asked.type)
        enterTower(call, climbs, *asked.type);
    if (climbs.running.empty() || (!asked.type && asked.d_view == 1))
        return listOf(call);
    return runOf(call, climbs);
}

void getTotalReward(Call& call, const OfTower& tower)
{
    const std::string& id = tower.type;
    claim(call, totalReward(call.tables(), id, entryOf(call, call.need(call.table<TowerRow>().find(id)))));
    call.mine<Climbs>().towers[id].rewarded = true;
}

void buyRetry(Call& call)
{
    Climbs& climbs = climbsInRun(call);
    call.require(climbs.bought < towerRules(call.tables()).buy_num, "msg_code_804");
    call.pay({{"D", retryPrice(call.tables(), climbs.bought++)}});
}

// Swept floors keep the stars of their best battle.
TowerSweep rushTower(Call& call, const OfTower& tower)
{
    Climbs& climbs = climbsInRun(call);
    call.require(tower.type == climbs.running);
    const Stars& best = climbs.towers[climbs.running].best;
    call.require(!best.empty(), "dungeons_tips47");
    const TowerRun before{.type = climbs.running, .lv = int(climbs.run.size())};
    std::map<std::string, Items> boxes;
    for (int floor = climbs.nextFloor(); floor <= std::ssize(best); ++floor) {
        climbs.run.push_back(best[std::size_t(floor - 1)]);
        if (const std::string key = floorKey(before.type, floor); floor % floorsABox == 0)
            boxes[key] = towerPrize(call.tables(), key);
    }
    const TowerSweep sweep{int(best.size()), std::move(boxes)};
    paySweep(call, before, sweep);
    if (*sweep.max_lv > before.lv)
        call.note("tower_battle", "sweep", *sweep.max_lv - before.lv);
    endRunOnTop(call, climbs);
    return sweep;
}

// ---- Battles

TowerFloor nextFloorOf(Call& call, const Climbs& climbs, const BattleOrder& order)
{
    const auto floor = getLvInfo(call.tables(), climbs.running, climbs.nextFloor(), order.dc_lv.value_or(0));
    call.require(floor.has_value());
    return *floor;
}

// It counts as lost until it is won, so that leaving it saves no retry.
BattleSide guardsOfFloor(Call& call, const BattleOrder& order)
{
    Climbs& climbs = climbsInRun(call);
    call.require(retriesLeft(call.tables(), climbs.bought, climbs.lost) > 0, "dungeons_no_retry");
    const TowerFloor floor = nextFloorOf(call, climbs, order);
    climbs.fighting = floorKey(climbs.running, floor.lv);
    ++climbs.lost;
    return {.teams = enemyTeams(call.tables(), hostOf(call.tables(), floor)), .lord = {{"sword", floor.power}}};
}

void payFloor(Call& call, const Fight& fight, BattleServerResult& result)
{
    Climbs& climbs = climbsInRun(call);
    const TowerFloor floor = nextFloorOf(call, climbs, fight.order);
    // The battle counts only for the floor on which it was begun: a sweep may have led to a higher one since then.
    call.require(climbs.fighting == floorKey(climbs.running, floor.lv), "battle_expired");
    call.note("tower_battle", fight.won() ? "win" : "lose");
    ++climbs.battles;
    for (const std::string& id : fight.heroes())
        result.hero_list[id] = heroResult(call, id);
    if (!fight.won())
        return;
    climbs.lost = std::max(0, climbs.lost - 1); // a new day may have begun
    call.note("tower_floor", climbs.fighting);
    result.star = floor.dc_lv;
    result.item_list = floor.reward;
    for (const auto& [id, count] : towerPrize(call.tables(), climbs.fighting))
        result.item_list[id] += count;
    call.grant(result.item_list);

    climbs.run.push_back(floor.dc_lv);
    Stars& best = climbs.towers[climbs.running].best;
    best.resize(std::max(best.size(), climbs.run.size()));
    best[climbs.run.size() - 1] = std::max(best[climbs.run.size() - 1], floor.dc_lv);
    enterClimb(call, floor, fight);
    endRunOnTop(call, climbs);
}

// Has him win all up to this floor on some earlier day, with stars that differ as a player's do.
void climbUpTo(Call& call, int tower, int floor)
{
    for (const auto& [id, row] : call.table<TowerRow>()) {
        Stars& best = climbsToday(call).towers[id].best;
        const int floors = row.name < tower ? int(row.mights.size()) : row.name == tower ? floor : 0;
        for (int number = 0; number < floors; ++number)
            best.push_back(hardestClimb - number * row.name / 32 % hardestClimb);
        if (floors > 0)
            enterStanding(call, row, floors);
    }
}

}

void addTowers(Actions& actions)
{
    addBattleKind(actions, BattleType::pveDnf,
                  {.opponent = guardsOfFloor, .settle = payFloor, .storedKey = addTowerRivals(actions)});
    addShop(actions, {towerShop});
    actions.on(action::viewTowers, viewTowers);
    actions.on(action::claimTower, getTotalReward);
    actions.on(action::leaveTower, [](Call& call) { endRun(climbsInRun(call)); });
    actions.on(action::buyRetry, buyRetry);
    actions.on(action::sweepTower, rushTower);
    // This server has neither of these rewards, and the runs that it tells of say so.
    const auto none = [](Call& call) -> TowerGift { call.refuse("claim_locked"); };
    actions.on(action::claimDailyClimb, none);
    actions.on(action::claimFloorTarget, none);

    // Has been on the twelfth floor of the eighth tower, and has one reset a day. The sixth is run for today, and the
    // chest of the seventh waits.
    actions.prepared("climber", [](Call& call) {
        call.begin("lord60");
        call.mine<ActorInfo>().user_info.vip_lv = 4;
        climbUpTo(call, 8, 12);
        for (auto& [id, tower] : call.mine<Climbs>().towers)
            tower.rewarded = lastNumberOf(id) < 7, tower.spent = id == "DG6";
    });
    // One floor below the top of the first tower.
    actions.prepared("topClimber", [](Call& call) {
        call.begin("lord60");
        climbUpTo(call, 1, 29);
    });
    // Has coins to spend.
    actions.prepared("coinCollector", [](Call& call) {
        call.begin("lord60");
        call.grant({{"DSC", 5000}});
    });
    // Two young heroes, and floors before them that they can't win.
    actions.prepared("overreacher", [](Call& call) {
        call.begin("recruit");
        setLordLevel(call, 20);
        call.grant({{"D", 100}});
    });
}

}
