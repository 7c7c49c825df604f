/*
 * Settles a strike on a lord or a guard and carries the outcome over to both sides. After its
 * checks a strike either simulates the battle with both armies or, when no player is on the map,
 * draws lots by strength; both ways give a Bout as the attacker sees it. The loser falls back to
 * his camp and the winner keeps what is left of his army as health, a share that his next fight
 * begins with. Only then is the fight written down for its watchers, so that they get the final
 * health and score.
 */
#include "campaign/rules/enemies.h"
#include "server/features/battle/formations.h"
#include "server/features/guild_war/field.h"
#include "server/features/invented_lords/lords.h"
#include "sim/battle.h"

// The fights of a war, and what they do to both sides.

namespace vq::server
{

namespace
{

constexpr int reachOfLord = 10;

// In seconds
constexpr std::int64_t longestReplay = 200; // then he who watches it is taken to be back
constexpr std::int64_t safeAfterFight = 6;
constexpr std::int64_t restOfFallen = 30;
constexpr std::int64_t guardComes = 90;

// All begin with the same part of their health and their soldiers, so a new formation heals nobody.
void wound(BattleSide& side, double health)
{
    for (Value& team : side.teams) {
        Value& figures = team["property"];
        figures["hp"] = figures["hp"].get<double>() * health;
        figures["hp_rate"] = health;
        // Rounding up keeps at least one soldier in a living team: 3 soldiers at health 0.1 become
        // 1, not 0.
        if (team.contains("soldier"))
            team["soldier"]["num"] = int(std::ceil(team["soldier"]["num"].get<int>() * health));
    }
}

// Compares with the figures that wound has already lowered, so the result is a share of what the
// side began this fight with, averaged over its teams. A hero with 400 of 1000 hp and 30 of 100
// soldiers dead give (0.4 + 0.7) / 2 = 0.55.
double leftOf(const BattleSide& side, const sim::BattleStatistics::Camp& camp)
{
    double left = 0;
    for (const Value& team : side.teams) {
        const auto& became = camp.at(team["team_pos"].get<std::size_t>());
        const double hp = team["property"]["hp"];
        // A living hero without a recorded remainder counts as unhurt.
        const double hero = became.heroDead ? 0 : std::min(1.0, became.residualHp.value_or(hp) / hp);
        const int soldiers = team.contains("soldier") ? team["soldier"]["num"].get<int>() : 0;
        // Without soldiers the hero counts for both halves, else such a team could never keep more
        // than half.
        const double troop =
            soldiers == 0 ? hero : std::max(0.0, 1 - double(became.soldierDead.value_or(0)) / soldiers);
        left += (hero + troop) / 2;
    }
    return side.teams.empty() ? 0 : left / double(side.teams.size());
}

}

BattleSide WarField::armyOf(const std::string& uid)
{
    const auto setOut = [&] {
        return call.as(uid, [](Call& his) {
            return server::armyOf(his, FormationProxyType::GUILD_WAR, formInUse(his, FormationProxyType::GUILD_WAR),
                                  SoldierRule::full);
        });
    };
    const Warrior& warrior = of(uid);
    BattleSide side;
    // An invented lord's army is set out once and then kept by the host, while a player's is set
    // out anew for each fight. The strengthening below works on a copy, so blessings never pile up
    // in the kept army.
    if (isInvented(uid)) {
        auto known = host_.armies.find(uid);
        if (known == host_.armies.end())
            known = host_.armies.emplace(uid, setOut()).first;
        side = known->second;
    } else {
        side = setOut();
    }
    // Shares from different sources add up before they are applied once. An "atk" of 0.1 goes to
    // both "atk_p" and "atk_m".
    std::map<std::string, double> shares;
    const auto add = [&](const WarBuff& buff) {
        for (const auto& [what, share] : buff.effect)
            if (what == "atk" || what == "def")
                for (const char* kind : {"_p", "_m"})
                    shares[what + kind] += share;
    };
    for (const auto& [id, until] : warrior.blessings)
        add(call.table<WarBuff>().at(id));
    for (const auto& [tower, group] : war.towers)
        if (const WarBuff* buff = call.table<WarBuff>().find(towerBlessing(tower)); buff && group == warrior.group)
            add(*buff);
    strengthen(side, shares);
    return side;
}

WarField::Bout WarField::fightOut(BattleSide own, BattleSide others, double ownHealth, double othersHealth)
{
    constexpr std::size_t seeds = 1'000'000;
    if (!host_.tables)
        host_.tables.emplace([this](std::string_view name) { return call.tables().rows(name); });
    wound(own, ownHealth);
    wound(others, othersHealth);
    Value start = startOf(BattleType::pvpGuildwar, own, others, 1 + Call::roll(seeds));
    sim::Battle battle(*host_.tables, sim::readStartData(start));
    while (!battle.state().over)
        battle.mainLoop();
    const sim::BattleStatistics& end = battle.state().statistics;
    start["replay"] = sim::writeStatistics(end)["replay"];
    // leftOf knows only this fight, so it is multiplied by the health from before: who came with
    // 0.5 and kept 0.6 of that has 0.3 left.
    return {end.winner == ownCamp, ownHealth * leftOf(own, end.camps[0]), othersHealth * leftOf(others, end.camps[1]),
            std::move(start)};
}

// Who is stronger wins three times out of four, and it costs him the more the less he is so.
WarField::Bout WarField::decide(double own, double others, double ownHealth, double othersHealth)
{
    // At least 1, so that two sides without strength don't divide by zero.
    const double mine = own * ownHealth, theirs = others * othersHealth, sum = std::max(1.0, mine + theirs);
    // 1000 against 500 at full health gives 0.5 + 1.2 * 500 / 1500 = 0.9. If the stronger wins, it
    // costs him 500 / 1500 * 1.4, about 0.47 of his health.
    const double odds = std::clamp(0.5 + 1.2 * (mine - theirs) / sum, 0.05, 0.95);
    const bool isWon = double(Call::roll(1000)) < odds * 1000;
    const double cost = std::clamp((isWon ? theirs : mine) / sum * 1.4, 0.1, 0.95);
    // Both lose the same share here, but the callers use only the winner's, since fall sets the
    // loser to 0.
    return {isWon, ownHealth * (1 - cost), othersHealth * (1 - cost), {}};
}

int WarField::strike(const std::string& uid, const std::string& foe)
{
    const auto found = war.warriors.find(foe);
    if (of(uid).isDead())
        return hasFallen;
    if (found == war.warriors.end() || !found->second.isHere)
        return isGone;
    Warrior &own = of(uid), &other = found->second;
    if (own.group == other.group)
        return sameGuild;
    if (other.isSafe(now_))
        return isProtected;
    if (other.isDead())
        return targetDead;
    if (!isNear(own, placeOf(other), reachOfLord))
        return tooFar;
    halt(own);
    const Bout bout = isSeen() ? fightOut(armyOf(uid), armyOf(foe), own.health, other.health)
                               : decide(double(own.sword), double(other.sword), own.health, other.health);
    const std::string& winner = bout.isWon ? uid : foe;
    fall(bout.isWon ? foe : uid);
    triumph(winner, bout.isWon ? bout.own : bout.others);
    // There is only one shown for both players. The foe's version has to be pushed before the
    // attacker's overwrites it, which then stays there for the caller.
    if (std::ranges::count(watchers_, foe) > 0) {
        watch(foe, bout);
        call.push(foe, war::attacked,
                  {.win = shown.win,
                   .residualHP = std::uint16_t(other.hp()),
                   .battleData = shown.battleData,
                   .attackUid = uid,
                   .revive_time = std::uint8_t(std::max<std::int64_t>(0, other.revivesAt - now_))});
    }
    watch(uid, bout);
    return 0;
}

int WarField::strikeGuard(const std::string& uid, int place)
{
    constexpr int reward = 15;
    Warrior& own = of(uid);
    const auto spot = war.guards.find(place);
    if (own.isDead())
        return hasFallen;
    if (spot == war.guards.end() || spot->second.id.empty())
        return isGone;
    if (!isNear(own, ground.places.at(place), reachOfTower))
        return tooFar;
    halt(own);
    endSeizing(uid);
    const WarGuard& guard = call.table<WarGuard>().at(spot->second.id);
    Bout bout;
    if (isSeen()) {
        const EnemyHost host = hostOfPower(call.tables(), guard.formation, own.sword, guard.might);
        bout = fightOut(armyOf(uid), {.teams = enemyTeams(call.tables(), host)}, own.health, 1);
    } else {
        // Here the lord's own strength is 1 and the guard's might is relative to it, so his sword
        // doesn't matter. A guard begins at full health each time, whatever earlier fights cost
        // him.
        bout = decide(1, guard.might, own.health, 1);
    }
    if (bout.isWon) {
        // The empty id marks the place as vacant, which the check above relies on; the time is
        // when the next guard is due.
        spot->second = {"", now_ + guardComes};
        tellAll(war::guardDead, std::uint16_t(place));
        own.health = std::max(leastHealth, bout.own);
        earn(uid, reward);
        tellState(uid);
    } else {
        fall(uid);
    }
    watch(uid, bout);
    return 0;
}

// Whoever watches his fight stays on the map, and nobody can attack him until he is back.
void WarField::watch(const std::string& uid, const Bout& bout)
{
    if (std::ranges::count(watchers_, uid) == 0)
        return;
    Warrior& warrior = of(uid);
    warrior.watchesUntil = now_ + longestReplay;
    // Both players get the same value, since the attacker is the own camp in the battle data even
    // for the one attacked.
    shown.win = bout.isWon ? ownCamp : enemyCamp;
    shown.residualHP = std::uint16_t(warrior.hp());
    shown.score = warrior.score;
    shown.battleData = sim::writeExact(bout.start);
    tellState(uid);
}

bool WarField::isHeard(const Warrior& warrior) const
{
    constexpr std::int64_t underWay = 3; // seconds that a frame may take
    // Taking the replay time off again gives the moment when the fight began: one begun at 1000
    // sets watchesUntil to 1200, and requests count again from 1003.
    return warrior.watchesUntil - longestReplay + underWay <= now_;
}

void WarField::triumph(const std::string& uid, double left)
{
    constexpr int forVictory = 10, forEachBefore = 2, forGuild = 5;
    constexpr std::array streaks{3, 5, 8};
    Warrior& warrior = of(uid);
    endSeizing(uid);
    // A winner can come out of the reckoning with nothing left, yet he must not count as dead.
    warrior.health = std::max(leastHealth, left);
    warrior.safeUntil = now_ + safeAfterFight;
    // A defender may still be on his way, for only the attacker was halted; then he thinks when he
    // arrives.
    warrior.thinks = std::max(now_ + 2, warrior.arrives);
    // Paid before the streak grows, so only earlier victories count: 10 for the first, 16 after
    // three, and 20 at most.
    earn(uid, forVictory + forEachBefore * std::min(warrior.streak, 5));
    war.sides.at(warrior.group).score += forGuild * stage();
    ++warrior.streak;
    tellState(uid);
    // Told only when a streak reaches exactly 3, 5 or 8, as type 1, 2 or 3.
    if (const auto it = std::ranges::find(streaks, warrior.streak); it != streaks.end())
        tellAll(war::kill, {.uid = uid, .type = std::uint8_t(it - streaks.begin() + 1)});
}

// How much of their rest the fallen of a guild need, with the towers that it holds.
double WarField::restShare(int ofGroup) const
{
    double share = 1;
    for (const auto& [tower, group] : war.towers)
        if (const WarBuff* buff = call.table<WarBuff>().find(towerBlessing(tower)); buff && group == ofGroup)
            share -= buff->of("rest");
    return share;
}

void WarField::fall(const std::string& uid)
{
    Warrior& warrior = of(uid);
    endSeizing(uid);
    WarAttributes news;
    // Empties his blessings and at the same time lists them for the message that goes out at the
    // end.
    for (const auto& [id, until] : std::exchange(warrior.blessings, {}))
        news.delBuff.push_back({id});
    warrior.health = 0;
    warrior.streak = 0;
    // Otherwise an invented lord would take up his old errand once he is alive again.
    warrior.aim = 0, warrior.foe.clear();
    // Fractions of a second are dropped: one tower with a rest of 0.25 leaves 22 of the 30
    // seconds.
    warrior.revivesAt = now_ + std::int64_t(double(restOfFallen) * restShare(warrior.group));
    stand(uid, ground.inCamp(warrior.group));
    tellState(uid, news);
}

}
