/*
 * Runs the room in which players see and fight one visit of a giant. enter chooses the visit, ties
 * the room to it through onMap_ and sends the newcomer the full picture; after that the other
 * methods send changes. A blow goes through strike: checks first, then a simulated battle, the
 * result to the striker, and at last hurt with the harm. What is told through tellAll is dropped
 * when it belongs to another visit than the room's. While somebody is in the room, beats follow
 * one another and send the rankings when the harm has changed.
 */
#include "formation/rules/formation_use.h"
#include "server/engine/day.h"
#include "server/features/battle/formations.h"
#include "server/features/guild/guild.h"
#include "server/features/world_boss/hunt.h"
#include "task/rules/measures.h"

#include <numbers>

// The map on which the giants are fought: who is there, what he sees, and what his blows do.

namespace vq::server
{

namespace
{

constexpr int cellSize = 32;          // of the map, in pixels
constexpr std::int64_t beatEvery = 3; // seconds

// Turns a place in pixels into a map cell, counted from 1; across and down are in cells and are
// rounded. With x = 70 and across = -1.6 it gives 2 + 1 - 2 = 1. The sum must not fall below 0,
// since the point is unsigned.
MapPoint pointAt(const BossRules::Place& place, double across = 0, double down = 0)
{
    return {static_cast<std::uint16_t>(place.at("x") / cellSize + 1 + std::lround(across)),
            static_cast<std::uint16_t>(place.at("y") / cellSize + 1 + std::lround(down))};
}

// A place of his own in a ring around his beast; around the giant it is wider.
MapPoint standOf(Call& call, const Hunt& hunt, std::size_t ally)
{
    const int place = hunt.targetOf(ally);
    // The golden angle, about 137.5 degrees: each further ally turns by it, so that they spread
    // evenly around the beast however many have come.
    const double angle = double(ally) * std::numbers::pi * (3 - std::sqrt(5));
    // Three rings by the ally's number: 4, 5.5 and 7 cells around a beast, 6.5, 8 and 9.5 around
    // the giant. The height is halved below, which makes the ring an ellipse, and its middle lies
    // one cell lower.
    const double reach = (place == giantPlace ? 6.5 : 4) + double(ally % 3) * 1.5;
    return pointAt(worldBossRules(call.tables()).pos_list.at(place), reach * std::cos(angle),
                   reach * std::sin(angle) / 2 + 1);
}

std::int32_t onWire(std::int64_t amount)
{
    // A greater amount is shown as the most that fits, instead of wrapping round to a negative
    // one.
    return static_cast<std::int32_t>(std::clamp<std::int64_t>(amount, 0, INT32_MAX));
}

// Of a beast that has more than the message can say, the same part of the most that it can.
std::int32_t healthOnWire(const Hunt::Beast& beast)
{
    // Rounded up, so that a beast with 1 of 4,000,000,000,000 left is told as 1 and not as fallen.
    // The maximum is sent as INT32_MAX then, and onWire catches a full beast that rounding would
    // lift above it.
    return beast.hpMax <= INT32_MAX
               ? onWire(beast.hp)
               : onWire(std::int64_t(std::ceil(double(beast.hp) * INT32_MAX / double(beast.hpMax))));
}

}

// The blow is told as that of call.uid(), so an ally's blow needs a call in his name. The health
// goes out as it stands in beast; the harm has to be taken off before.
void HuntingGround::tellBlow(Call& call, const Hunt& hunt, const Hunt::Beast& beast, std::int64_t harm)
{
    tellAll(call, hunt, giants::hit, {.u = call.uid(), .BossId = beast.kind, .harm = onWire(harm)});
    tellAll(call, hunt, giants::health, {.BossId = beast.kind, .BossHp = healthOnWire(beast)});
}

void HuntingGround::enter(Call& call)
{
    constexpr std::int64_t lingers = 600; // who was fighting when it ended still comes back to see it
    call.require(isFeatureOpen(call, "WORLDBOSS"));
    Hunt* hunt = running(call);
    // A running visit comes first. Otherwise the first one that ended less than 600 seconds ago is
    // taken: after 599 he still gets in, after 600 he doesn't. A visit with ended = 0 never passes
    // for a recent one, as now - 0 is far too large.
    for (const auto& [id, row] : call.table<BossHour>())
        if (Hunt& last = visitOf(call, std::stoi(id)); !hunt && call.now() - last.ended < lingers)
            hunt = &last;
    if (!hunt)
        return call.push(call.uid(), giants::enter, {.langid = BossWord::nobodyIsUp});

    // The first to enter a new visit empties the room and the remembered places, so nobody is put
    // where he stood at another giant.
    if (std::exchange(onMap_, hunt->start) != hunt->start)
        room_ = {}, stood_.clear();
    const auto stood = stood_.find(call.uid());
    const MapPoint place = stood == stood_.end() ? pointAt(worldBossRules(call.tables()).gate) : stood->second;
    const MapActor player = MapRoom::actorOf(call, place);
    const auto rest = secondsTo(call, restOf(call, *hunt).until);
    BossMapEntered reply{.x = place.x, .y = place.y, .reviveTime = static_cast<std::uint16_t>(rest)};
    for (const MapActor& other : room_.enter(player))
        reply.actorList.push_back({other, ""});
    // Allies aren't in room_ and have to be added here. One who arrives at second 40 is left out
    // at second 39.
    for (std::size_t ally = 0; ally < hunt->allies.size(); ++ally)
        if (Hunt::arrivalOf(ally) <= call.now() - hunt->start)
            reply.actorList.push_back(allyOnMap(call, *hunt, ally));
    for (const auto& [at, beast] : hunt->beasts)
        reply.bossList.push_back({.BossId = beast.kind,
                                  .BossLv = static_cast<std::uint16_t>(hunt->level()),
                                  .BossHp = healthOnWire(beast),
                                  .BossHpMax = onWire(beast.hpMax),
                                  .BossPos = static_cast<std::uint8_t>(at)});
    call.push(call.uid(), giants::enter, reply);
    room_.tellOthers(call, giants::actorEnters, {player, ""});
    // No sum of harm equals -1, so tellRanks can't skip the newcomer, even if nobody has struck
    // since the last telling.
    toldHarm_ = -1;
    tellRanks(call, *hunt);
    // The chain of beats has stopped if the awaited one lies in the past. One that is due this
    // very second still comes, and a second chain isn't started.
    if (nextBeat_ < call.now())
        nextBeat(call);
}

// Whoever comes back, from a fight or after a lost connection, stands where he was.
void HuntingGround::leave(Call& call)
{
    // His place has to be read before room_.leave takes him out of the room.
    if (const auto lord = room_.players().find(call.uid()); lord != room_.players().end())
        stood_[call.uid()] = lord->second;
    if (room_.leave(call))
        room_.tellOthers(call, giants::actorLeaves, {call.uid()});
}

void HuntingGround::walk(Call& call, const Steps& way)
{
    room_.tellOthers(call, giants::actorMoves, room_.move(call, way));
}

// Of a refused blow the client shows only the text.
void HuntingGround::strike(Call& call, const Blow& blow)
{
    const auto answer = [&](const BossFight& fight) { call.push(call.uid(), giants::strike, fight); };
    room_.present(call);
    Hunt* hunt = running(call);
    if (!hunt)
        return answer({.langid = BossWord::nobodyIsUp});
    // The client names a beast by its kind, not its place. An unknown kind is refused outright,
    // without a text.
    const auto found = std::ranges::find(hunt->beasts, blow.boss_id, [](const auto& it) { return it.second.kind; });
    call.require(found != hunt->beasts.end());
    const auto& [place, beast] = *found;
    HuntersRest& rest = restOf(call, *hunt);
    // With until = 1000 he is refused at 999 and may strike at 1000.
    if (rest.until > call.now())
        return answer({.langid = BossWord::rests});
    if (beast.hp == 0)
        return answer({.langid = BossWord::hasFallen});
    if (place == giantPlace && hunt->isShielded())
        return answer({.langid = BossWord::shielded});

    BattleSide own;
    // Whatever the reason for which armyOf refuses, the player gets the text about his formation.
    try {
        own = armyOf(call, FormationProxyType::PRESET, giantsFormation);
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
    // The striker has his replay before hurt changes anything in the visit.
    answer({.win = fight.won(), .attackinfo = sim::writeExact(seen)});

    const std::int64_t harm = harmIn(fight);
    // Whoever fells the beast needn't rest: of 500 left, a blow of 499 costs him the wait and one
    // of 500 doesn't. This compares with the health before the blow, so it has to stand ahead of
    // hurt.
    if (harm < beast.hp)
        rest.until = call.now() + rules.revives;
    // Only a hunter's first blow plans this, for the moment when the giant's time is up: with
    // start 1000, a stay of 1800 and now 1300, in 1500 seconds.
    if (!hunt->hunters.contains(call.uid())) // so that somebody brings the visit to its end, even if nobody looks then
        call.later(hunt->start + rules.stays - call.now(), "world_boss.over", {{"game_num", hunt->number}});
    hurt(call, *hunt, place, harm);
}

void HuntingGround::comeOnMap(Call& call, const Hunt& hunt, std::size_t ally)
{
    BossMapActor lord = allyOnMap(call, hunt, ally);
    const MapPoint stand = lord;
    // Only the coordinates are replaced; the rest of the actor stays. He appears at the gate and
    // then walks to his stand, which had to be saved first.
    static_cast<MapPoint&>(lord) = pointAt(worldBossRules(call.tables()).gate);
    tellAll(call, hunt, giants::actorEnters, lord);
    tellAll(call, hunt, giants::actorMoves, {.u = lord.u, .list = {stand}});
}

BossMapActor HuntingGround::allyOnMap(Call& call, const Hunt& hunt, std::size_t ally)
{
    const MapPoint stand = standOf(call, hunt, ally);
    // Run in the ally's name, so that actorOf describes him and not the player whose call this is.
    return {call.as(hunt.allies[ally].uid, [&](Call& his) { return MapRoom::actorOf(his, stand); }), ""};
}

// A beast has fallen, and its foes go on to the next.
void HuntingGround::moveAllies(Call& call, const Hunt& hunt)
{
    if (!hunt.isShielded())
        tellAll(call, hunt, giants::giantStirs, {.BossId = hunt.giant().kind});
    // Where an ally stands follows from his target now, so the fall must already be in the hunt.
    // Arrival is measured by reached and not by the clock, because a visit may be worked out long
    // afterwards. Without onlookers the loop ends at once.
    for (std::size_t ally = 0; isSeen(hunt) && ally < hunt.allies.size(); ++ally)
        if (Hunt::arrivalOf(ally) <= hunt.reached - hunt.start)
            tellAll(call, hunt, giants::actorMoves, {.u = hunt.allies[ally].uid, .list = {standOf(call, hunt, ally)}});
}

void HuntingGround::nextBeat(Call& call)
{
    // beat knows the awaited job by this time, so it must match the delay given to call.later.
    nextBeat_ = call.now() + beatEvery;
    call.later(beatEvery, "world_boss.beat");
}

// A beat that isn't the awaited one is left from before a restart.
void HuntingGround::beat(Call& call)
{
    // With an empty room no further beat is planned, and the chain ends until enter starts it
    // again.
    if (call.now() != nextBeat_ || room_.size() == 0)
        return;
    if (const Hunt* hunt = running(call))
        tellRanks(call, *hunt);
    nextBeat(call);
}

void HuntingGround::tellRanks(Call& call, const Hunt& hunt)
{
    constexpr std::size_t listed = 10;
    const auto lords = lordsByHarm(hunt);
    const auto guilds = guildsByHarm(hunt);
    std::int64_t all = 0;
    for (const auto& [uid, harm] : lords)
        all += harm;
    // The new sum is stored in any case. If it equals the old one, the rankings count as unchanged
    // and nothing is sent.
    if (std::exchange(toldHarm_, all) == all)
        return;
    const auto lordAt = [&](std::size_t at) {
        return HarmPlace{static_cast<std::uint16_t>(at + 1), call.of<Lord>(lords[at].first).name,
                         std::to_string(lords[at].second)};
    };
    const auto guildAt = [&](std::size_t at) {
        const Guild* guild = findGuild(call, guilds[at].first);
        // A guild's part of all harm in percent: 250 of 1000 gives "25.0". The 1 keeps the
        // division from zero before the first harm, and a guild that is gone has an empty name.
        return HarmPlace{
            static_cast<std::uint16_t>(at + 1), guild ? guild->name : "",
            fmt::format("{:.1f}", 100 * double(guilds[at].second) / double(std::max<std::int64_t>(1, all)))};
    };
    HarmRanks ranks;
    for (std::size_t at = 0; at < std::min(listed, lords.size()); ++at)
        ranks.personalRank.push_back(lordAt(at));
    for (std::size_t at = 0; at < std::min(listed, guilds.size()); ++at)
        ranks.guildRank.push_back(guildAt(at));

    // The two lists are the same for everybody and are built once; only the player's own rows
    // change from push to push. Who isn't in a ranking gets place 0. His guild is the one he has
    // now, though harm counts for the guild of his first blow.
    for (const auto& [uid, player] : room_.players()) {
        const Guild* guild = guildOf(call, uid);
        const auto own = std::ranges::find(lords, uid, &std::pair<std::string, std::int64_t>::first);
        const auto ownGuild =
            std::ranges::find(guilds, guild ? guild->gid : 0, &std::pair<std::int64_t, std::int64_t>::first);
        ranks.myRank = own == lords.end() ? HarmPlace{0, player.n, "0"} : lordAt(std::size_t(own - lords.begin()));
        ranks.myGuildRank = ownGuild == guilds.end() ? HarmPlace{0, guild ? guild->name : "", "0"}
                                                     : guildAt(std::size_t(ownGuild - guilds.begin()));
        call.push(uid, giants::ranks, ranks);
    }
}

}
