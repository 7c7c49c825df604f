/*
 * Runs the visits of the giants: who comes, how much health there is, who did what harm, and when
 * it is over. Nothing ticks by itself. visitOf begins a visit that is due, and goOn plays all
 * seconds since `reached`, so the Hunt catches up whenever somebody asks for it. Allies' blows go
 * through hurt, which books the harm and, when the giant falls, calls finish to pay the hunters.
 * begin must set level and giant before it measures a usual army's blow, from which all health is
 * worked out.
 */
#include "server/features/world_boss/hunt.h"

#include "campaign/rules/enemies.h"
#include "core/days.h"
#include "formation/rules/formation_use.h"
#include "server/features/battle/formations.h"
#include "server/features/chat/notices.h"
#include "server/features/guild/guild.h"
#include "server/features/invented_lords/lords.h"

namespace vq::server
{

namespace
{

constexpr int giantSlot = 5; // in the middle of his camp
constexpr std::size_t alliesAtOnce = 30;
constexpr double might = 10; // a usual army stands for less than a minute, or nobody would care to watch

const BossHour& hourOf(Call& call, int number)
{
    return call.need(call.table<BossHour>().find(std::to_string(number)));
}

// ---- What an ally does when. All of it follows from his number.

std::int64_t paceOf(std::size_t ally)
{
    // From 70 to 133 seconds between two blows.
    return 70 + 9 * std::int64_t(ally % 8);
}

bool strikesAt(std::size_t ally, std::int64_t second)
{
    constexpr std::int64_t runsUp = 12;
    const std::int64_t since = second - Hunt::arrivalOf(ally) - runsUp;
    // Ally 3 is there from the start and has a pace of 97, so he strikes at second 15, then at
    // 112. Without the test for 0, an ally whose remainder is 0 could strike before he has
    // arrived.
    return since >= 0 && since % paceOf(ally) == std::int64_t(ally) % 5;
}

template <class Key>
std::vector<std::pair<Key, std::int64_t>> ranked(const std::map<Key, std::int64_t>& harm)
{
    std::vector<std::pair<Key, std::int64_t>> order(harm.begin(), harm.end());
    // Stable, so equal harm stays in the order of the keys and the ranking doesn't change from one
    // call to the next.
    std::ranges::stable_sort(order, std::greater(), &std::pair<Key, std::int64_t>::second);
    return order;
}

}

bool Hunt::isShielded() const
{
    return std::ranges::any_of(beasts, [](const auto& it) { return it.first != giantPlace && it.second.hp > 0; });
}

std::int64_t Hunt::arrivalOf(std::size_t ally)
{
    constexpr std::size_t first = 8, apart = 12; // so many wait for the giant, the others come one by one
    // Allies 0 to 7 are there at second 0, ally 8 comes at 12, ally 9 at 24. The small numbers are
    // split off first, as the unsigned subtraction would wrap around for them.
    return ally < first ? 0 : std::int64_t((ally - first + 1) * apart);
}

// The beasts first, each ally from another one on.
int Hunt::targetOf(std::size_t ally) const
{
    std::vector<int> places;
    for (const auto& [place, beast] : beasts)
        if (place != giantPlace)
            places.push_back(place);
    // With three beasts, ally 4 looks at the second first, then the third, then the first. Without
    // beasts the loop doesn't run, so nothing is divided by 0.
    for (std::size_t step = 0; step < places.size(); ++step)
        if (const int place = places[(ally + step) % places.size()]; beasts.at(place).hp > 0)
            return place;
    return giantPlace;
}

std::vector<std::pair<std::string, std::int64_t>> lordsByHarm(const Hunt& hunt)
{
    std::map<std::string, std::int64_t> harm;
    for (const auto& [uid, hunter] : hunt.hunters)
        harm[uid] = hunter.harm;
    return ranked(harm);
}

std::vector<std::pair<std::int64_t, std::int64_t>> guildsByHarm(const Hunt& hunt)
{
    std::map<std::int64_t, std::int64_t> harm;
    for (const auto& [uid, hunter] : hunt.hunters)
        if (hunter.gid != 0)
            harm[hunter.gid] += hunter.harm;
    return ranked(harm);
}

HuntersRest& restOf(Call& call, const Hunt& hunt)
{
    HuntersRest& rest = call.mine<HuntersRest>();
    // A new visit is known by its start; whatever is left from an earlier one is dropped at the
    // first look.
    if (rest.visit != hunt.start)
        rest = {.visit = hunt.start};
    return rest;
}

// ---- Coming and going

std::int64_t HuntingGround::lastVisit(Call& call, int number)
{
    const std::int64_t hour = hourOf(call, number).hour * 3600;
    const std::int64_t today = dayStart(double(call.now())) + hour;
    // Before today's hour the last visit was yesterday's. One second before midnight lies in
    // yesterday, whatever the length of that day: for hour 20, at 10:00 this gives 20:00 of the
    // day before.
    return today <= call.now() ? today : dayStart(double(today - hour - 1)) + hour;
}

std::int64_t HuntingGround::nextVisit(Call& call, int number)
{
    const std::int64_t hour = hourOf(call, number).hour * 3600;
    const std::int64_t today = dayStart(double(call.now())) + hour;
    return today > call.now() ? today : nextDayStart(double(call.now())) + hour;
}

Hunt& HuntingGround::visitOf(Call& call, int number)
{
    Hunt& hunt = call.of<Hunt>(fmt::format("world boss {}", number));
    // The old visit is played to its end before it is overwritten, or its hunters would never be
    // paid. A start of 0 means that there was none.
    if (const std::int64_t latest = lastVisit(call, number); hunt.start != latest) {
        if (hunt.start != 0)
            goOn(call, hunt);
        begin(call, hunt, number, latest);
    }
    goOn(call, hunt);
    return hunt;
}

Hunt* HuntingGround::running(Call& call)
{
    for (const auto& [id, row] : call.table<BossHour>()) {
        const int number = std::stoi(id);
        if (call.now() - lastVisit(call, number) >= worldBossRules(call.tables()).stays)
            continue;
        Hunt& hunt = visitOf(call, number);
        // A giant who has already fallen leaves nothing running, even though his time isn't up.
        return hunt.ended == 0 ? &hunt : nullptr;
    }
    return nullptr;
}

// The realm's stronger lords come, and he is their match: health and level follow from what they can do.
void HuntingGround::begin(Call& call, Hunt& hunt, int number, std::int64_t start)
{
    const BossHour& row = hourOf(call, number);
    hunt = {.number = number, .start = start, .reached = start};

    // Seeded by the visit, so the same visit draws the same allies from the same list.
    Dice dice(std::uint64_t(start + number));
    std::vector<std::string> lords = inventedLords();
    lords.erase(lords.begin(), lords.begin() + std::ptrdiff_t(lords.size() / 3));
    std::ranges::shuffle(lords, dice);
    lords.resize(std::min(lords.size(), alliesAtOnce));
    const auto powerOf = [&](const std::string& uid) {
        return double(std::max<std::int64_t>(1, call.of<Lord>(uid).sword));
    };
    // Sorted in a copy: the shuffled order in `lords` decides each ally's number, and with it his
    // arrival and pace.
    std::vector<std::string> byPower = lords;
    std::ranges::sort(byPower, {}, powerOf);
    const std::string& usual = byPower.at(byPower.size() / 2);
    hunt.foeLevel = call.of<Lord>(usual).lv;
    hunt.beasts[giantPlace] = {.kind = row.giant};
    // Needs foeLevel and the giant's kind from the lines above, as the camp for the trial fight is
    // built from them.
    const double blow = double(usualBlow(call, hunt, usual)), usualPower = powerOf(usual);

    double aSecond = 0;
    for (const std::string& uid : lords) {
        // One trial fight serves for all: the others are scaled from the usual lord. Four times
        // his power would give 8 and is held at 6; a quarter gives 0.125.
        const double strength = std::clamp(std::pow(powerOf(uid) / usualPower, 1.5), 0.1, 6.0);
        // The size of the list before the push is the number that this ally is about to get.
        aSecond += blow * strength / double(paceOf(hunt.allies.size()));
        hunt.allies.push_back({uid, std::max<std::int64_t>(1, std::llround(blow * strength))});
    }
    // Half of what the allies would do in the whole stay. At 1000 a second and a stay of 1800 that
    // is 900000; with two beasts, each gets about 81000 and the giant about 738000.
    const double all = aSecond * worldBossRules(call.tables()).stays / 2;
    constexpr double beastsShare = 0.09;
    int place = 0;
    for (const std::string& kind : row.beasts) {
        // The giant's place is stepped over, or a beast would replace him in the map.
        if (++place == giantPlace)
            ++place;
        hunt.beasts[place] = {.kind = kind, .hpMax = std::int64_t(all * beastsShare) + 1};
    }
    hunt.giant().hpMax = std::int64_t(all * (1 - beastsShare * double(row.beasts.size()))) + 1;
    for (auto& [at, beast] : hunt.beasts)
        beast.hp = beast.hpMax;
}

std::int64_t HuntingGround::usualBlow(Call& call, const Hunt& hunt, const std::string& lord)
{
    Hunt trial = hunt;
    // His health isn't worked out yet at this point. The largest number keeps campOf from cutting
    // the army down, so the fight measures a full blow.
    trial.giant().hp = std::numeric_limits<std::int64_t>::max();
    const BattleSide enemy = campOf(call, trial, giantPlace);
    return call.as(lord, [&](Call& his) {
        const BattleSide own = armyOf(his, FormationProxyType::PRESET);
        return std::max<std::int64_t>(1, harmIn(fight_(his, startOf(BattleType::pvpWorldBoss, own, enemy, 1))));
    });
}

// ---- Fighting

// One fight sees only a part of a giant's health, or skills that take a share of it would take millions.
BattleSide HuntingGround::campOf(Call& call, const Hunt& hunt, int place)
{
    const Hunt::Beast& beast = hunt.beasts.at(place);
    BattleSide side{
        .teams = enemyTeams(call.tables(), {.formation = {{giantSlot, call.table<BossKind>().at(beast.kind).team}},
                                            .lv = hunt.foeLevel,
                                            .might = might})};
    Value& property = side.teams.at(0)["property"];
    property["hp_max"] = property["hp"];
    // With 50000 in the army's property and 12000 left to the beast, it fights with 12000 of
    // 50000. With millions left it fights with the full 50000.
    property["hp"] = std::min(property["hp"].get<double>(), double(beast.hp));
    return side;
}

std::int64_t HuntingGround::harmIn(const Fight& fight)
{
    const double before = fight.start["campList"]["2"][0]["property"]["hp"];
    const auto& team = fight.statistics.camps[1][giantSlot];
    // Rounded up, so the harm isn't overstated: from 500 with 120.3 left it is 379. A dead hero
    // counts as nothing left, and a missing rest as no harm.
    return std::int64_t(std::max(0.0, before - (team.heroDead ? 0 : std::ceil(team.residualHp.value_or(before)))));
}

// Counted second by second, so that a visit goes the same way whether somebody watches or not.
void HuntingGround::goOn(Call& call, Hunt& hunt)
{
    const std::int64_t end = hunt.start + worldBossRules(call.tables()).stays;
    // Never plays past the end of the visit, however late somebody looks. Both loops stop as soon
    // as a blow has ended it.
    for (const std::int64_t now = std::min(call.now(), end); hunt.reached < now && hunt.ended == 0; ++hunt.reached)
        for (std::size_t ally = 0; ally < hunt.allies.size() && hunt.ended == 0; ++ally) {
            const std::int64_t second = hunt.reached - hunt.start;
            if (second > 0 && second == Hunt::arrivalOf(ally) && isSeen(hunt))
                comeOnMap(call, hunt, ally);
            if (!strikesAt(ally, second))
                continue;
            // The seed names the second and the ally. 64 is more than the allies at once, so no
            // two blows share a seed.
            Dice dice(std::uint64_t(hunt.reached) * 64 + ally);
            const auto harm = std::int64_t(double(hunt.allies[ally].blow) * (0.75 + dice.share() / 2));
            // The blow is dealt in the ally's name and at its own second, so a fall is dated when
            // it happened and not when somebody looked.
            call.as(hunt.allies[ally].uid, hunt.reached,
                    [&](Call& his) { hurt(his, hunt, hunt.targetOf(ally), harm); });
        }
    // Time is up and the giant still stands. The visit is closed as of its end, and lastBlow stays
    // empty, which spreadNews reads as his going away.
    if (hunt.ended == 0 && call.now() >= end)
        call.as(call.uid(), end, [&](Call& then) { finish(then, hunt); });
}

void HuntingGround::hurt(Call& call, Hunt& hunt, int place, std::int64_t harm)
{
    Hunt::Beast& beast = hunt.beasts.at(place);
    // Held to the health that is left, so the hunters' harm can't add up to more than the beasts
    // had.
    harm = std::clamp<std::int64_t>(harm, 0, beast.hp);
    const auto [hunter, isNew] = hunt.hunters.try_emplace(call.uid());
    // The guild is noted at the first blow only; who changes it during the visit goes on counting
    // for the old one.
    if (const Guild* guild = isNew ? guildOf(call, call.uid()) : nullptr)
        hunter->second.gid = guild->gid;
    hunter->second.harm += harm;
    beast.hp -= harm;
    tellBlow(call, hunt, beast, harm);
    if (beast.hp > 0)
        return;
    if (place == giantPlace) {
        hunt.lastBlow = call.uid();
        return finish(call, hunt);
    }
    // With a beast gone, targetOf sends the allies who were at it elsewhere.
    moveAllies(call, hunt);
}

void HuntingGround::finish(Call& call, Hunt& hunt)
{
    // Set first, as goOn goes by it to stop.
    hunt.ended = call.now();
    tellAll(call, hunt, giants::over);
    payHunters(call, hunt);
}

// What happened while nobody was in the chat is no news any more.
void HuntingGround::spreadNews(Call& call)
{
    enum { comes = 29, staggers, falls = 32, goes };
    constexpr std::int64_t isNews = 180;
    for (const auto& [id, row] : call.table<BossHour>()) {
        Hunt& hunt = visitOf(call, std::stoi(id));
        const bool isWeak = hunt.giant().hp < hunt.giant().hpMax / 2;
        const int now = hunt.ended == 0 ? (isWeak ? staggers : comes) : hunt.lastBlow.empty() ? goes : falls;
        // A weak giant counts as news of this moment, since the second at which he weakened isn't
        // kept. The other news is as old as the start or the end.
        const std::int64_t since = hunt.ended != 0 ? hunt.ended : isWeak ? call.now() : hunt.start;
        // The exchange comes first, so stale news is marked as told as well. A visit begun at 1000
        // and first looked at at 1200 is 200 seconds old: nothing is raised, now or at the next
        // look.
        if (std::exchange(hunt.announced, now) != now && call.now() - since < isNews)
            raiseNotice(call, {.type = SYSTEM_MSG_TYPE::WORLD_BOSS_ACTIVITY, .id = now});
    }
}

}
