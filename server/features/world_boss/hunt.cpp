#include "server/features/world_boss/hunt.h"

#include "campaign/rules/enemies.h"
#include "core/days.h"
#include "formation/rules/formation_use.h"
#include "server/features/battle/formations.h"
#include "server/features/chat/notices.h"
#include "server/features/guild/guild.h"
#include "server/features/world/lords.h"

#include <numbers>

namespace vq::server
{

namespace
{

constexpr int giantSlot = 5; // in the middle of his camp
constexpr int cellSize = 32; // of the map, in pixels
constexpr std::size_t alliesAtOnce = 30;
constexpr std::int64_t beatEvery = 3; // seconds
constexpr double might = 10;          // a usual army stands for less than a minute, or nobody would care to watch

struct Blow {
    std::string boss_id;
    static void fields(auto& f) { f("boss_id", &Blow::boss_id, needed); }
};

const BossHour& hourOf(Call& call, int number)
{
    return call.need(call.table<BossHour>().find(std::to_string(number)));
}

// ---- What an ally does when. All of it follows from his number.

std::int64_t arrivalOf(std::size_t ally)
{
    constexpr std::size_t first = 8, apart = 12; // so many wait for the giant, the others come one by one
    return ally < first ? 0 : std::int64_t((ally - first + 1) * apart);
}

std::int64_t paceOf(std::size_t ally)
{
    return 70 + 9 * std::int64_t(ally % 8);
}

bool strikesAt(std::size_t ally, std::int64_t second)
{
    constexpr std::int64_t runsUp = 12;
    const std::int64_t since = second - arrivalOf(ally) - runsUp;
    return since >= 0 && since % paceOf(ally) == std::int64_t(ally) % 5;
}

// The beasts first, each ally from another one on.
int targetOf(const Hunt& hunt, std::size_t ally)
{
    std::vector<int> places;
    for (const auto& [place, beast] : hunt.beasts)
        if (place != giantPlace)
            places.push_back(place);
    for (std::size_t step = 0; step < places.size(); ++step)
        if (const int place = places[(ally + step) % places.size()]; hunt.beasts.at(place).hp > 0)
            return place;
    return giantPlace;
}

MapPoint pointAt(const BossRules::Place& place, double across = 0, double down = 0)
{
    return {static_cast<std::uint16_t>(place.at("x") / cellSize + 1 + std::lround(across)),
            static_cast<std::uint16_t>(place.at("y") / cellSize + 1 + std::lround(down))};
}

// A place of his own in a ring around his beast; around the giant it is wider.
MapPoint standOf(Call& call, const Hunt& hunt, std::size_t ally)
{
    const int place = targetOf(hunt, ally);
    const double angle = double(ally) * std::numbers::pi * (3 - std::sqrt(5));
    const double reach = (place == giantPlace ? 6.5 : 4) + double(ally % 3) * 1.5;
    return pointAt(worldBossRules(call.tables()).pos_list.at(place), reach * std::cos(angle),
                   reach * std::sin(angle) / 2 + 1);
}

std::int32_t onWire(std::int64_t amount)
{
    return static_cast<std::int32_t>(std::clamp<std::int64_t>(amount, 0, INT32_MAX));
}

// Of a beast that has more than the message can say, the same part of the most that it can.
std::int32_t healthOnWire(const Hunt::Beast& beast)
{
    return beast.hpMax <= INT32_MAX
               ? onWire(beast.hp)
               : onWire(std::int64_t(std::ceil(double(beast.hp) * INT32_MAX / double(beast.hpMax))));
}

template <class Key>
std::vector<std::pair<Key, std::int64_t>> ranked(const std::map<Key, std::int64_t>& harm)
{
    std::vector<std::pair<Key, std::int64_t>> order(harm.begin(), harm.end());
    std::ranges::stable_sort(order, std::greater(), &std::pair<Key, std::int64_t>::second);
    return order;
}

}

bool Hunt::isShielded() const
{
    return std::ranges::any_of(beasts, [](const auto& it) { return it.first != giantPlace && it.second.hp > 0; });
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
    if (rest.visit != hunt.start)
        rest = {.visit = hunt.start};
    return rest;
}

// ---- Coming and going

std::int64_t HuntingGround::lastVisit(Call& call, int number)
{
    const std::int64_t hour = hourOf(call, number).hour * 3600;
    const std::int64_t today = dayStart(double(call.now())) + hour;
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
        return hunt.ended == 0 ? &hunt : nullptr;
    }
    return nullptr;
}

// The realm's stronger lords come, and he is their match: health and level follow from what they can do.
void HuntingGround::begin(Call& call, Hunt& hunt, int number, std::int64_t start)
{
    const BossHour& row = hourOf(call, number);
    hunt = {.number = number, .start = start, .reached = start};

    Dice dice(std::uint64_t(start + number));
    std::vector<std::string> lords = inventedLords();
    lords.erase(lords.begin(), lords.begin() + std::ptrdiff_t(lords.size() / 3));
    std::ranges::shuffle(lords, dice);
    lords.resize(std::min(lords.size(), alliesAtOnce));
    const auto powerOf = [&](const std::string& uid) {
        return double(std::max<std::int64_t>(1, call.of<Lord>(uid).sword));
    };
    std::vector<std::string> byPower = lords;
    std::ranges::sort(byPower, {}, powerOf);
    const std::string& usual = byPower.at(byPower.size() / 2);
    hunt.foeLevel = call.of<Lord>(usual).lv;
    hunt.beasts[giantPlace] = {.kind = row.giant};
    const double blow = double(usualBlow(call, hunt, usual)), usualPower = powerOf(usual);

    double aSecond = 0;
    for (const std::string& uid : lords) {
        const double strength = std::clamp(std::pow(powerOf(uid) / usualPower, 1.5), 0.1, 6.0);
        aSecond += blow * strength / double(paceOf(hunt.allies.size()));
        hunt.allies.push_back({uid, std::max<std::int64_t>(1, std::llround(blow * strength))});
    }
    const double all = aSecond * worldBossRules(call.tables()).stays / 2;
    constexpr double beastsShare = 0.09;
    int place = 0;
    for (const std::string& kind : row.beasts) {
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
    trial.giant().hp = std::numeric_limits<std::int64_t>::max();
    const BattleSide enemy = campOf(call, trial, giantPlace);
    return call.as(lord, [&](Call& his) {
        const BattleSide own = armyOf(his, FormationProxyType::PRESET, 1, SoldierRule::full);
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
    property["hp"] = std::min(property["hp"].get<double>(), double(beast.hp));
    return side;
}

std::int64_t HuntingGround::harmIn(const Fight& fight)
{
    const double before = fight.start["campList"]["2"][0]["property"]["hp"];
    const auto& team = fight.statistics.camps[1][giantSlot];
    return std::int64_t(std::max(0.0, before - (team.heroDead ? 0 : std::ceil(team.residualHp.value_or(before)))));
}

// Second by second, so that what was seen and what wasn't come to the same.
void HuntingGround::goOn(Call& call, Hunt& hunt)
{
    const std::int64_t end = hunt.start + worldBossRules(call.tables()).stays;
    for (const std::int64_t now = std::min(call.now(), end); hunt.reached < now && hunt.ended == 0; ++hunt.reached)
        for (std::size_t ally = 0; ally < hunt.allies.size() && hunt.ended == 0; ++ally) {
            const std::int64_t second = hunt.reached - hunt.start;
            if (second > 0 && second == arrivalOf(ally) && isSeen(hunt))
                comeOnMap(call, hunt, ally);
            if (!strikesAt(ally, second))
                continue;
            Dice dice(std::uint64_t(hunt.reached) * 64 + ally);
            const auto harm = std::int64_t(double(hunt.allies[ally].blow) * (0.75 + dice.share() / 2));
            call.as(hunt.allies[ally].uid, hunt.reached,
                    [&](Call& his) { hurt(his, hunt, targetOf(hunt, ally), harm); });
        }
    if (hunt.ended == 0 && call.now() >= end)
        call.as(call.uid(), end, [&](Call& then) { finish(then, hunt); });
}

void HuntingGround::hurt(Call& call, Hunt& hunt, int place, std::int64_t harm)
{
    Hunt::Beast& beast = hunt.beasts.at(place);
    harm = std::clamp<std::int64_t>(harm, 0, beast.hp);
    const auto [hunter, isNew] = hunt.hunters.try_emplace(call.uid());
    if (const Guild* guild = isNew ? guildOf(call, call.uid()) : nullptr)
        hunter->second.gid = guild->gid;
    hunter->second.harm += harm;
    beast.hp -= harm;
    tellAll(call, hunt, SOCKET_STP::WBOSS_PUSH_ATT,
            BossHit{.u = call.uid(), .BossId = beast.kind, .harm = onWire(harm)});
    tellAll(call, hunt, SOCKET_STP::WBOSS_UPD_BOSSHP, BossHealth{.BossId = beast.kind, .BossHp = healthOnWire(beast)});
    if (beast.hp > 0)
        return;
    if (place == giantPlace) {
        hunt.lastBlow = call.uid();
        return finish(call, hunt);
    }
    if (!hunt.isShielded())
        tellAll(call, hunt, SOCKET_STP::WBOSS_BIGBOSS_REVIVE, GiantStirs{.BossId = hunt.giant().kind});
    moveAllies(call, hunt);
}

void HuntingGround::finish(Call& call, Hunt& hunt)
{
    hunt.ended = call.now();
    tellAll(call, hunt, SOCKET_STP::WBOSS_GAME_OVER, BossGameOver());
    payHunters(call, hunt);
}

// ---- On the map

void HuntingGround::enter(Call& call)
{
    constexpr std::int64_t lingers = 600; // who was fighting when it ended still comes back to see it
    const auto answer = [&](BossMapEntered reply) {
        reply.stp = static_cast<std::uint8_t>(SOCKET_STP::WBOSS_ENTER);
        call.send(call.uid(), SOCKET_STP::WBOSS_ENTER, writeBytes(reply));
    };
    Hunt* hunt = running(call);
    for (const auto& [id, row] : call.table<BossHour>())
        if (Hunt& last = visitOf(call, std::stoi(id)); !hunt && call.now() - last.ended < lingers)
            hunt = &last;
    if (!hunt)
        return answer({.langid = BossWord::nobodyIsUp});

    if (std::exchange(onMap_, hunt->start) != hunt->start)
        room_ = MapRoom(types), stood_.clear();
    const auto stood = stood_.find(call.uid());
    const MapPoint place = stood == stood_.end() ? pointAt(worldBossRules(call.tables()).gate) : stood->second;
    const MapActor player = MapRoom::actorOf(call, place);
    const auto rest = std::max<std::int64_t>(0, restOf(call, *hunt).until - call.now());
    BossMapEntered reply{.x = place.x, .y = place.y, .reviveTime = static_cast<std::uint16_t>(rest)};
    for (const MapActor& other : room_.enter(player))
        reply.actorList.push_back({other, ""});
    for (std::size_t ally = 0; ally < hunt->allies.size(); ++ally)
        if (arrivalOf(ally) <= call.now() - hunt->start)
            reply.actorList.push_back(allyOnMap(call, *hunt, ally));
    for (const auto& [at, beast] : hunt->beasts)
        reply.bossList.push_back({.BossId = beast.kind,
                                  .BossLv = static_cast<std::uint16_t>(hunt->level()),
                                  .BossHp = healthOnWire(beast),
                                  .BossHpMax = onWire(beast.hpMax),
                                  .BossPos = static_cast<std::uint8_t>(at)});
    answer(std::move(reply));
    room_.tellOthers(call, SOCKET_STP::WBOSS_ACTOR_ENTER, BossActorEnter{.player = {player, ""}});
    toldHarm_ = -1;
    tellRanks(call, *hunt);
    if (nextBeat_ < call.now())
        nextBeat(call);
}

void HuntingGround::leave(Call& call)
{
    room_.leave(call);
}

// Nothing of a refusal is seen but its text.
void HuntingGround::strike(Call& call)
{
    const auto answer = [&](BossFight reply) {
        reply.stp = static_cast<std::uint8_t>(SOCKET_STP::WBOSS_ATTACK);
        call.send(call.uid(), SOCKET_STP::WBOSS_ENTER, writeBytes(reply));
    };
    const std::string kind = call.read<Blow>().boss_id;
    const MapPoint here = room_.present(call);
    Hunt* hunt = running(call);
    if (!hunt)
        return answer({.langid = BossWord::nobodyIsUp});
    const auto found = std::ranges::find(hunt->beasts, kind, [](const auto& it) { return it.second.kind; });
    call.require(found != hunt->beasts.end());
    const auto& [place, beast] = *found;
    HuntersRest& rest = restOf(call, *hunt);
    if (rest.until > call.now())
        return answer({.langid = BossWord::rests});
    if (beast.hp == 0)
        return answer({.langid = BossWord::hasFallen});
    if (place == giantPlace && hunt->isShielded())
        return answer({.langid = BossWord::shielded});

    BattleSide own;
    try {
        own = armyOf(call, FormationProxyType::PRESET, giantsFormation, SoldierRule::full);
    } catch (const Refusal&) {
        return answer({.langid = BossWord::noFormation});
    }
    const BossRules& rules = worldBossRules(call.tables());
    strengthen(own, rules.bonus(rest.inspired));
    const Fight fight =
        fight_(call, startOf(BattleType::pvpWorldBoss, own, campOf(call, *hunt, place), 1 + Call::roll(1'000'000)));
    Value seen = Value::object();
    for (const char* part : {"replay", "campList", "seed", "lord"})
        seen[part] = fight.start[part];
    answer({.win = fight.won(), .attackinfo = sim::writeExact(seen)});

    stood_[call.uid()] = here;
    const std::int64_t harm = harmIn(fight);
    if (harm < beast.hp)
        rest.until = call.now() + rules.revives;
    if (!hunt->hunters.contains(call.uid())) // or nobody might look when it is over
        call.later(hunt->start + rules.stays - call.now(), "world_boss.over", {{"game_num", hunt->number}});
    call.note("world_boss", fight.won() ? "win" : "lose");
    hurt(call, *hunt, place, harm);
}

void HuntingGround::comeOnMap(Call& call, const Hunt& hunt, std::size_t ally)
{
    BossMapActor lord = allyOnMap(call, hunt, ally);
    const MapPoint stand = lord;
    static_cast<MapPoint&>(lord) = pointAt(worldBossRules(call.tables()).gate);
    tellAll(call, hunt, SOCKET_STP::WBOSS_ACTOR_ENTER, BossActorEnter{.player = lord});
    tellAll(call, hunt, SOCKET_STP::WBOSS_ACTOR_MOVE, ActorMove{.u = lord.u, .list = {stand}});
}

BossMapActor HuntingGround::allyOnMap(Call& call, const Hunt& hunt, std::size_t ally)
{
    const MapPoint stand = standOf(call, hunt, ally);
    return {call.as(hunt.allies[ally].uid, [&](Call& his) { return MapRoom::actorOf(his, stand); }), ""};
}

void HuntingGround::moveAllies(Call& call, const Hunt& hunt)
{
    for (std::size_t ally = 0; isSeen(hunt) && ally < hunt.allies.size(); ++ally)
        if (arrivalOf(ally) <= hunt.reached - hunt.start)
            tellAll(call, hunt, SOCKET_STP::WBOSS_ACTOR_MOVE,
                    ActorMove{.u = hunt.allies[ally].uid, .list = {standOf(call, hunt, ally)}});
}

void HuntingGround::nextBeat(Call& call)
{
    nextBeat_ = call.now() + beatEvery;
    call.later(beatEvery, "world_boss.beat");
}

// A beat that isn't the awaited one is left from before a restart.
void HuntingGround::beat(Call& call)
{
    if (call.now() != nextBeat_ || room_.size() == 0)
        return;
    if (const Hunt* hunt = running(call))
        tellRanks(call, *hunt);
    nextBeat(call);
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
        const std::int64_t since = hunt.ended != 0 ? hunt.ended : isWeak ? call.now() : hunt.start;
        if (std::exchange(hunt.announced, now) != now && call.now() - since < isNews)
            raiseNotice(call, {.type = SYSTEM_MSG_TYPE::WORLD_BOSS_ACTIVITY, .id = now});
    }
}

void HuntingGround::tellRanks(Call& call, const Hunt& hunt)
{
    constexpr std::size_t listed = 10;
    const auto lords = lordsByHarm(hunt);
    const auto guilds = guildsByHarm(hunt);
    std::int64_t all = 0;
    for (const auto& [uid, harm] : lords)
        all += harm;
    if (std::exchange(toldHarm_, all) == all)
        return;
    const auto lordAt = [&](std::size_t at) {
        return HarmPlace{static_cast<std::uint16_t>(at + 1), call.of<Lord>(lords[at].first).name,
                         std::to_string(lords[at].second)};
    };
    const auto guildAt = [&](std::size_t at) {
        const Guild* guild = findGuild(call, guilds[at].first);
        return HarmPlace{
            static_cast<std::uint16_t>(at + 1), guild ? guild->name : "",
            fmt::format("{:.1f}", 100 * double(guilds[at].second) / double(std::max<std::int64_t>(1, all)))};
    };
    HarmRanks ranks;
    ranks.stp = static_cast<std::uint8_t>(SOCKET_STP::WBOSS_UPD_RANK);
    for (std::size_t at = 0; at < std::min(listed, lords.size()); ++at)
        ranks.personalRank.push_back(lordAt(at));
    for (std::size_t at = 0; at < std::min(listed, guilds.size()); ++at)
        ranks.guildRank.push_back(guildAt(at));

    for (const auto& [uid, player] : room_.players()) {
        const Guild* guild = guildOf(call, uid);
        const auto own = std::ranges::find(lords, uid, &std::pair<std::string, std::int64_t>::first);
        const auto ownGuild =
            std::ranges::find(guilds, guild ? guild->gid : 0, &std::pair<std::int64_t, std::int64_t>::first);
        ranks.myRank = own == lords.end() ? HarmPlace{0, player.n, "0"} : lordAt(std::size_t(own - lords.begin()));
        ranks.myGuildRank = ownGuild == guilds.end() ? HarmPlace{0, guild ? guild->name : "", "0"}
                                                     : guildAt(std::size_t(ownGuild - guilds.begin()));
        call.send(uid, SOCKET_STP::WBOSS_ENTER, writeBytes(ranks));
    }
}

}
