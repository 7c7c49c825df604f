/*
 * Keeps a player's island map on the server: who holds each point in sight, what his own points
 * yield, and how both change with time. The state is kept twice under the same point ids:
 * IslandKeep holds what the player doesn't see, IslandView what he is shown. The requests go
 * through islandsOf, which fills an empty map and brings it up to now, so holders may change
 * before the request itself is looked at. New holders are drawn by findRival and written to both
 * halves by settleIn. Yield has to be gathered into `waiting` before a point of his changes hands.
 */
#include "server/features/island/islands.h"

#include "city/rules/town.h"
#include "core/days.h"
#include "hero/rules/growth.h"
#include "hero/rules/team.h"
#include "server/engine/actions.h"
#include "server/engine/day.h"
#include "server/features/battle/formations.h"
#include "server/features/guild/guild.h"
#include "server/features/invented_lords/lords.h"
#include "server/features/invented_lords/nature.h"
#include "server/features/island/journal.h"
#include "session/rules/session.h"

namespace vq::server
{

namespace
{

constexpr std::int64_t roundLasts = 4 * hour; // of the gold points' holders
// In seconds. A point that was spied on keeps its holder for the first; the second is the wait
// between two changes of a rival.
constexpr std::int64_t reportLasts = 600, restOfRivals = 300;
constexpr std::int64_t storesFill = 24 * hour; // then a point yields no more until somebody comes
// Upper end of the search in postGuards. guardCount looks its level up with at(), so IslandGuard
// needs a row for the levels from 1 to this.
constexpr int topGuardLevel = 80;

const IslandProduce& rowOf(Call& call, const std::string& id)
{
    return call.need(call.table<IslandProduce>().find(id));
}

PointKeeper& keeperOf(Call& call, const std::string& id)
{
    // need takes a pointer, so the end of the map becomes null here. The reference it gives stays
    // bound to the map's entry: after findRival it shows the new keeper, not the old one.
    const auto keeper = call.mine<IslandKeep>().keepers.find(id);
    return call.need(keeper == call.mine<IslandKeep>().keepers.end() ? nullptr : &keeper->second);
}

std::int64_t roundOf(Call& call)
{
    // The zone is added so that rounds change at round hours of the server's clock. With a zone of
    // 7200 and now at 10000, this is 17200 / 14400, round 1.
    return (call.now() + serverZone()) / roundLasts;
}

std::int64_t untilNextRound(Call& call)
{
    // Turns the start of the next round back into the server's time: in the example of roundOf, 2
    // * 14400 - 7200 - 10000 = 11600 seconds. Exactly at a change it gives a whole round, not 0.
    return (roundOf(call) + 1) * roundLasts - serverZone() - call.now();
}

// ---- Guards

int guardCount(Call& call, int level)
{
    return call.table<IslandGuard>().at(std::to_string(level)).hero_num;
}

// Those of a point are always the same, so that a player gets to know them.
std::vector<std::string> guardKinds(Call& call, const std::string& id, int count)
{
    std::vector<std::string> kinds, chosen;
    for (const auto& [hero, kind] : call.table<HeroKind>())
        if (kind.sort == 1)
            kinds.push_back(hero);
    // The dice are seeded with the point's id, and a kind that is drawn leaves the list, so nobody
    // stands there twice. A smaller count gives the beginning of the same row of heroes, which
    // lets setGuard and spy name the same guards again. If there are too few kinds, the result is
    // shorter than count.
    for (Dice dice = diceOf(id, "guards"); std::ssize(chosen) < count && !kinds.empty();) {
        const auto next = kinds.begin() + std::ptrdiff_t(dice.roll(kinds.size()));
        chosen.push_back(*next);
        kinds.erase(next);
    }
    return chosen;
}

// Those who like to fight hand to hand stand in front.
Placement inOrder(Call& call, std::vector<std::string> heroes)
{
    // Stable, so that heroes of the same position keep the order in which they were drawn, and the
    // same guards get the same places.
    std::ranges::stable_sort(heroes, {},
                             [&](const std::string& id) { return call.table<HeroKind>().at(id).heroPos(); });
    // Slots in the order in which they are filled: three heroes take 2, 1 and 3, a fourth takes 5.
    // Heroes beyond the last slot are left out.
    constexpr std::array<int, formationSlots> order{2, 1, 3, 5, 4, 6, 8, 7, 9};
    Placement placed;
    for (std::size_t i = 0; i < std::min(heroes.size(), order.size()); ++i)
        placed[order[i]] = heroes[i];
    return placed;
}

std::int64_t guardPower(Call& call, const std::string& id, int level, int most)
{
    std::int64_t power = 0;
    for (const std::string& hero : guardKinds(call, id, std::min(most, guardCount(call, level))))
        power += guardHero(call.tables(), hero, level).sword;
    return power;
}

// The strongest guards who have no more power than this, and are no more than so many.
void postGuards(Call& call, const std::string& id, PointKeeper& keeper, std::int64_t power, int most = formationSlots)
{
    // Halves the range of levels, which relies on guards of a higher level not being weaker
    // together. Level 1 is the fallback and isn't tested: if even its guards exceed the power,
    // they are posted all the same.
    int least = 1, highest = topGuardLevel;
    while (least < highest) {
        // Rounded up, or the loop would not end: with 4 and 5 left, rounding down would try 4, and
        // on success set least to 4 again.
        const int middle = (least + highest + 1) / 2;
        guardPower(call, id, middle, most) <= power ? least = middle : highest = middle - 1;
    }
    keeper.level = least;
    keeper.guards = inOrder(call, guardKinds(call, id, std::min(most, guardCount(call, least))));
}

// ---- Lords as rivals

IslandHolder holderOf(Call& call, const std::string& uid)
{
    const Lord& lord = call.of<Lord>(uid);
    return {{.img = lord.img, .head = lord.head}, lord.name, lord.lv, call.of<IslandView>(uid).end_safe_time};
}

// Those who play are met only as they could meet the player, too: they have attacked others, nothing protects them now,
// and a mine is theirs on their own map.
bool canBeMet(Call& call, const std::string& uid, const std::string& id)
{
    if (isInvented(uid))
        return true;
    const auto& builds = call.of<IslandView>(uid).builds;
    // Ids come from the table that all maps share, so the same id is the same point on the other
    // lord's map.
    const IslandPoint* point = builds.find(id);
    return call.of<IslandKeep>(uid).feuds && call.of<IslandView>(uid).end_safe_time <= call.now() &&
           (rowOf(call, id).is_type == IslandType::eGold || (point && point->isMine()));
}

// A lord whom the player can beat: one who plays, if any suits, or else the one whose heroes are about so strong. Empty
// when all of them hold points here already.
std::string rivalLord(Call& call, const std::string& id, std::int64_t power)
{
    // As good as no limit: many of the lords may be passed over below, and a short list could run
    // out before one suits.
    constexpr std::size_t everybody = 10'000;
    const std::int64_t own = heroesStrength(call);
    // Lords at points of the same func_type, this point included. Its present holder is still
    // entered here, so a change brings somebody else.
    std::set<std::string> met;
    for (const auto& [other, keeper] : call.mine<IslandKeep>().keepers)
        if (rowOf(call, other).func_type() == rowOf(call, id).func_type())
            met.insert(keeper.uid);
    std::string invented;
    for (const Match& match : enemiesAbout(call, power, everybody, Among::everybody)) {
        // For a player whose heroes have 1000, a lord who plays must have between 400 and 1200.
        const bool suits = match.heroes >= own * 2 / 5 && match.heroes <= own * 6 / 5;
        // Of the invented lords the first that can be taken is remembered and the others are
        // skipped, while the search goes on for one who plays. The range matters only for those
        // who play.
        if (isInvented(match.uid) ? !invented.empty() : !suits)
            continue;
        if (met.contains(match.uid) || !canBeMet(call, match.uid, id))
            continue;
        if (!isInvented(match.uid))
            return match.uid;
        invented = match.uid;
    }
    return invented;
}

// Of five gold points two are castles of other lords; a mine is as often theirs.
bool isForLord(Call& call, const std::string& id)
{
    if (rowOf(call, id).is_type != IslandType::eGold)
        return Call::roll(5) < 2;
    // The point's place among the gold points in sight, by id. It doesn't need an entry of its own
    // yet, so this works for a point that is just being found.
    int place = 0;
    for (const auto& [other, keeper] : call.mine<IslandKeep>().keepers)
        place += other < id && rowOf(call, other).is_type == IslandType::eGold;
    // The pattern moves on by one place with each round: in round 7 the places 0 to 4 give 2, 3,
    // 4, 0 and 1, so lords hold places 0 and 3. Within a round, the same place gives the same
    // answer.
    return std::set{0, 2}.contains(int((place + roundOf(call)) % 5));
}

// Writes the keeper and the visible point together. islandsOf looks up a point for every keeper
// without a check, so an entry in only one of the two maps would break it. The point is made anew:
// its level goes back to initial_lv, and without a uid it shows no holder.
void settleIn(Call& call, const std::string& id, PointKeeper keeper)
{
    IslandPoint point{.lv = rowOf(call, id).initial_lv};
    if (!keeper.uid.empty())
        point.occupied_by = OCCUPIED_BY::eOther, point.occupy = holderOf(call, keeper.uid);
    // Marks the point as settled for this round, so that turnRound passes it by until the next.
    keeper.round = roundOf(call);
    call.mine<IslandKeep>().keepers[id] = std::move(keeper);
    call.mine<IslandView>().builds.set(id, std::move(point));
}

// Who has joined the player's guild leaves the points that he held against him.
void partFromMates(Call& call)
{
    const Guild* guild = guildOf(call, call.uid());
    // findRival replaces the entry while the loop runs over the map. That works because the key
    // exists already and nothing is inserted or erased. The new holder can't be a mate, since
    // enemiesAbout leaves those out.
    for (const auto& [id, keeper] : call.mine<IslandKeep>().keepers)
        if (guild && guild->members.contains(keeper.uid) && keeper.stays <= call.now())
            findRival(call, id);
}

// ---- What points yield

double yieldRate(Call& call, const IslandProduce& row)
{
    static const std::map<IslandType, TechType> research{{IslandType::eGold, TechType::islandGold},
                                                         {IslandType::eWood, TechType::islandWood},
                                                         {IslandType::eStone, TechType::islandStone},
                                                         {IslandType::eIconMine, TechType::islandIron}};
    // Per second. A produce of 0.5 with research of 0.2 gives 0.6, or 2160 an hour. Only the four
    // types in the map above can be asked for.
    return row.produce.at(std::string(letterOf(row.is_type))) * (1 + townOf(call).rate(research.at(row.is_type)));
}

// Puts aside what a point of the player's has yielded by now.
void gather(Call& call, const std::string& id)
{
    IslandKeep& keep = call.mine<IslandKeep>();
    PointKeeper& keeper = keep.keepers.at(id);
    const IslandProduce& row = rowOf(call, id);
    // Takes the old time and sets the new one in one step, so that gathering twice in a row counts
    // nothing twice. Use it only for points of the player's: a keeper from findRival has 0 here,
    // which would bring a full day's yield.
    const std::int64_t since = std::exchange(keeper.since, call.now());
    // After 30 hours 24 are credited. The whole time counts at the rate of now, research that was
    // finished in between included.
    keep.waiting[std::string(letterOf(row.is_type))] +=
        yieldRate(call, row) * double(std::clamp<std::int64_t>(call.now() - since, 0, storesFill));
}

void gatherAll(Call& call)
{
    for (const auto& [id, point] : call.mine<IslandView>().builds)
        if (point.isMine())
            gather(call, id);
}

// ---- Time

// An item of the bag keeps everybody away for as long as it lasts, on top of what protects him already.
void takeWatches(Call& call)
{
    const Town town = townOf(call);
    for (const auto& [item, gain] : town.buffs.gain_list)
        if (const ItemBuff* buff = town.tables.buffOf(item); buff && buff->type == "ISD") {
            auto& watched = call.mine<IslandKeep>().watched;
            // `watched` is the latest end that has been counted. It is raised here and compared
            // with its former value, so an item is credited once although this runs with every
            // request.
            if (gain.end_time <= std::exchange(watched, std::max(watched, gain.end_time)))
                continue;
            auto& until = call.mine<IslandView>().end_safe_time;
            // What is left of the item is added to the protection. With now at 1000, protection
            // until 1500 and an item from 900 to 1900, the new end is 1500 + 1900 - 1000 = 2400.
            until = std::max<std::int64_t>(until, call.now()) + gain.end_time - std::max(gain.start_time, call.now());
        }
}

// All gold points get new holders, the player's own too. One at which he has just looked is left for later.
void turnRound(Call& call)
{
    for (const auto& [id, row] : call.table<IslandProduce>()) {
        const auto keeper = call.mine<IslandKeep>().keepers.find(id);
        // Rounds that were missed aren't made up for: one new holder comes, however many have
        // passed. A point left out because of `stays` keeps its old round, so it turns at the
        // first request after that time.
        if (row.is_type != IslandType::eGold || keeper == call.mine<IslandKeep>().keepers.end() ||
            keeper->second.round == roundOf(call) || keeper->second.stays > call.now())
            continue;
        // Asked before findRival, which overwrites the point. The yield must be gathered before it
        // too, for the new keeper no longer knows since when the point was the player's.
        const bool own = call.mine<IslandView>().builds.find(id)->isMine();
        if (own)
            gather(call, id);
        findRival(call, id);
        if (own)
            enterRefresh(call, id);
    }
}

IslandDay& today(Call& call)
{
    IslandDay& day = call.mine<IslandDay>();
    // Runs once at the first request of a new day, and just once after several days away, since
    // day.day takes the present number at once.
    if (const std::int64_t now = dayOf(call); day.day != now) {
        std::map<int, int> boxes;
        // The boxes are those of the band that his medals put him in before settleMedals is
        // called.
        for (const auto& [victories, reward] : bandOf(call.tables(), call.mine<IslandView>().medal).challenge_reward)
            boxes[victories] = IslandDay::ahead;
        day.day = now, day.win_times = 0, day.task_state = std::move(boxes);
        day.task_info = day.task_get_info = std::map<std::string, int>();
        call.mine<IslandView>().safe_time_buy_num = 0;
        call.mine<ActorInfo>().island_group_help = call.mine<ActorInfo>().island_group_revenge = 0;
        settleMedals(call);
    }
    return day;
}

// ---- Requests

// All points of the kind: whatever he has asked for since the last time may have changed some already.
IslandNews refreshIsland(Call& call, const RefreshIsland& asked)
{
    const bool gold = asked.type == RefreshIsland::gold;
    IslandNews news;
    for (const auto& [id, point] : islandsOf(call).builds)
        if ((rowOf(call, id).is_type == IslandType::eGold) == gold)
            news.builds[id] = point;
    // Only gold points change by rounds, so mines come without a time.
    if (gold)
        news.retain_time = untilNextRound(call);
    return news;
}

IslandNews unlockCloud(Call& call, const UnlockCloud& asked)
{
    const IslandFog& row = call.need(call.table<IslandFog>().find(asked.cloud_id));
    const std::string id = getIdByFogId(call.tables(), asked.cloud_id);
    // Refuses a cloud with no point behind it, and a point that is in sight already, which would
    // otherwise get a new holder, even if it were the player's own.
    call.require(!id.empty() && !islandsOf(call).builds.contains(id));
    call.require(isLevelReach(call, row), "island_tips1");
    // Enters the point in the view, so the news can be read from there only afterwards.
    findRival(call, id);
    const IslandNews news{.builds = {{id, call.mine<IslandView>().builds.get(id)}}};
    liftFog(call, asked, news);
    return news;
}

IslandNews changeRival(Call& call, const OfPoint& asked)
{
    const std::string& id = asked.b_id;
    const IslandPoint& point = call.need(islandsOf(call).builds.find(id));
    call.require(!point.isMine());
    call.require(keeperOf(call, id).next_rival <= call.now(), "island_rivals_rest");
    findRival(call, id);
    // Must follow findRival, which puts a fresh keeper in place and would wipe the time out. After
    // a change at 1000 the next is open from 1300 on.
    keeperOf(call, id).next_rival = call.now() + restOfRivals;
    // A copy, for the answer only. The stored point gets its change_time from islandsOf with the
    // next request.
    IslandPoint now = call.mine<IslandView>().builds.get(id);
    now.change_time = restOfRivals;
    return {.builds = {{id, now}}};
}

SpyReport spy(Call& call, const SpyOn& asked)
{
    if (asked.type == SpyOn::revenge)
        return spyOnRaider(call, asked.fid_w.value_or(""));
    const std::string id = call.need(asked.b_id ? &*asked.b_id : nullptr);
    const IslandPoint& point = call.need(islandsOf(call).builds.find(id));
    PointKeeper& keeper = keeperOf(call, id);
    // Keeps turnRound and partFromMates from replacing the holder while the player acts on the
    // report. The larger value wins, so a time already granted isn't cut short.
    keeper.stays = std::max(keeper.stays, call.now() + reportLasts);
    const std::int64_t power = powerAt(call, id);
    SpyReport report{.sword = power,
                     .hformation = scoutReport(defenceOf(call, id), power)["hformation"],
                     .change_time = secondsTo(call, keeper.next_rival)};
    if (point.isMine())
        report.hero_list = guardKinds(call, id, guardCount(call, keeper.level));
    else
        report.reward = lootOf(call, id);
    if (!keeper.uid.empty())
        report.medal = medalsOf(call, keeper.uid), report.gname = guildNameOf(call, keeper.uid);
    return report;
}

GuardSet setGuard(Call& call, const SetGuard& asked)
{
    call.require(call.need(islandsOf(call).builds.find(asked.b_id)).isMine());
    PointKeeper& keeper = keeperOf(call, asked.b_id);
    const std::vector<std::string> known = guardKinds(call, asked.b_id, guardCount(call, keeper.level));
    const Placement placed = placementOf(asked.form_json);
    std::set<std::string> heroes;
    // A slot must lie in the formation, a hero must be one of the point's guards, and the failed
    // insert catches a hero who is placed twice. Nothing is stored until the whole formation has
    // passed.
    for (const auto& [slot, hero] : placed)
        call.require(slot >= 1 && slot <= formationSlots && std::ranges::count(known, hero) > 0 &&
                     heroes.insert(hero).second);
    requireRoom(call, placed.size());
    keeper.guards = placed;
    return {entryOf(placed).order};
}

YieldFetched getReward(Call& call)
{
    const Items reward = yieldOf(call);
    // Takes away only the whole units that are granted. Of 12.7 waiting, 12 are paid and 0.7 stays
    // for the next time.
    for (const auto& [letter, amount] : reward)
        call.mine<IslandKeep>().waiting[letter] -= double(amount);
    call.grant(reward);
    return {reward};
}

}

IslandView& islandsOf(Call& call)
{
    IslandView& view = call.mine<IslandView>();
    // An empty view means that the player has no map yet: the points marked as found get their
    // first holders.
    if (view.builds.empty()) {
        for (const auto& [id, row] : call.table<IslandProduce>())
            if (row.found)
                findRival(call, id);
    }
    turnRound(call);
    takeWatches(call);
    today(call);
    view.coffer_refresh_time = untilNextRound(call);
    for (const auto& [id, keeper] : call.mine<IslandKeep>().keepers) {
        IslandPoint* point = view.builds.find(id);
        point->change_time = secondsTo(call, keeper.next_rival);
        // The view holds a copy of the lord's name, level and protection, so it is renewed each
        // time in case they have changed.
        if (!keeper.uid.empty())
            point->occupy = holderOf(call, keeper.uid);
    }
    return view;
}

Items yieldOf(Call& call)
{
    // Comes first because gold points whose round is over are gathered and given away in it;
    // gatherAll then adds the points he still holds. Nothing is taken out of `waiting` here, so
    // asking is free of cost.
    islandsOf(call);
    gatherAll(call);
    Items whole;
    for (const auto& [letter, amount] : call.mine<IslandKeep>().waiting)
        if (amount >= 1)
            whole[letter] = std::int64_t(amount);
    return whole;
}

std::int64_t medalsOf(Call& call, const std::string& uid)
{
    if (!isInvented(uid))
        return call.of<IslandView>(uid).medal;
    // The uid seeds the share, so the number changes only with the level. At level 40 with a share
    // of 0.2 it is 1600 / 8 * 0.7 = 140.
    const double level = call.of<Lord>(uid).lv;
    return std::llround(level * level / 8 * (0.5 + diceOf(uid, "medals").share()));
}

std::string guildNameOf(Call& call, const std::string& uid)
{
    const Guild* guild = guildOf(call, uid);
    return guild ? guild->name : "";
}

std::map<std::string, Figures, std::less<>> islandFigures(Call& call)
{
    std::map<std::string, Figures, std::less<>> figures;
    for (const auto& [id, point] : islandsOf(call).builds)
        if (point.isMine()) {
            Figures& it = figures[std::string(letterOf(rowOf(call, id).is_type))];
            ++it["num"];
            // Rounded for each point before adding: two points with 10.4 an hour make 20, not 21.
            it["produce"] += std::round(3600 * yieldRate(call, rowOf(call, id)));
        }
    return figures;
}

std::vector<Match> enemiesAbout(Call& call, std::int64_t heroes, std::size_t count, Among among)
{
    const Guild* guild = guildOf(call, call.uid());
    // Asks for as many more as the guild has members, since those may drop out below. For 10 lords
    // and a guild of 30 it asks for 40, so that 10 remain even if all 30 were among them.
    std::vector<Match> lords = lordsAbout(call, heroes, count + (guild ? guild->members.size() : 0), among);
    if (guild)
        std::erase_if(lords, [&](const Match& lord) { return guild->members.contains(lord.uid); });
    // Only ever shortens the list; there may be fewer than count.
    lords.resize(std::min(lords.size(), count));
    return lords;
}

void findRival(Call& call, const std::string& id)
{
    const auto power = double(heroesStrength(call));
    PointKeeper keeper;
    // The rival's strength is 45 to 69 percent of the player's in half of the cases, and 45 to 119
    // percent in the other half. If rivalLord finds nobody, the uid stays empty and the guards
    // hold the point alone.
    if (isForLord(call, id))
        keeper.uid =
            rivalLord(call, id, std::int64_t(power * (0.45 + 0.01 * double(Call::roll(Call::roll(2) == 0 ? 25 : 75)))));
    // Guards get 45 to 85 percent of his strength. They are posted even where a lord holds the
    // point.
    postGuards(call, id, keeper, std::int64_t(power * (0.45 + 0.01 * double(Call::roll(41)))));
    settleIn(call, id, std::move(keeper));
}

// Changes the keeper only. The caller marks the point as eMine in the view, without which
// gatherAll would pass over its yield.
void takeHold(Call& call, const std::string& id)
{
    PointKeeper keeper{.since = call.now(), .round = roundOf(call)};
    postGuards(call, id, keeper, heroesStrength(call) * 6 / 10, heroLimit(call)); // as many as he could post himself
    call.mine<IslandKeep>().keepers[id] = std::move(keeper);
}

void loseHold(Call& call, const std::string& id, const std::string& to)
{
    // Bringing the map up to now may already have given a gold point away; then there is nothing
    // left to lose.
    const IslandPoint* point = islandsOf(call).builds.find(id);
    if (!point || !point->isMine())
        return;
    // Once the point is no longer his, gatherAll skips it, so this is the last chance to credit
    // its yield.
    gather(call, id);
    // A copy, so that the guards and the times in it carry over to the new holder. With an empty
    // `to` only the guards remain.
    PointKeeper keeper = keeperOf(call, id);
    keeper.uid = to;
    settleIn(call, id, std::move(keeper));
}

void addIslands(Actions& actions)
{
    actions.keep<IslandView>();
    actions.keep<IslandDay>();
    actions.on(action::viewIslands, [](Call& call) {
        islandsOf(call);
        // Mates are sent away only when he opens the islands, not with every request, and before
        // lookAtIslands runs.
        partFromMates(call);
        lookAtIslands(call);
    });
    actions.on(action::refreshIslands, refreshIsland);
    actions.on(action::liftFog, unlockCloud);
    actions.on(action::changeRival, changeRival);
    actions.on(action::spyOnIsland, spy);
    actions.on(action::setIslandGuard, setGuard);
    actions.on(action::fetchYield, getReward);
    addIslandBattles(actions);
    addIslandRaids(actions);
    addIslandPrizes(actions);
    addIslandRevenge(actions);
    addIslandContest(actions);
    addAutoRaids(actions);
    addGuildRevenge(actions);

    // Sees a good part of his land and holds some of it.
    actions.prepared("islander", [](Call& call) {
        call.begin("lord60");
        islandsOf(call).medal = 140;
        call.mine<IslandKeep>().feuds = true;
        int mines = 0;
        for (const auto& [id, row] : call.table<IslandProduce>()) {
            if (call.table<IslandFog>().at(row.f_id).watchtower_lv > 12)
                continue;
            findRival(call, id);
            // Differs from the present round, so gold points get new holders at the first request.
            call.mine<IslandKeep>().keepers.at(id).round = 0; // the world is older by the time that he comes
            // Every second mine becomes his. Gold points end the condition early and aren't
            // counted.
            if (row.is_type != IslandType::eGold && ++mines % 2 == 0) {
                // Set here because takeHold leaves the view alone.
                call.mine<IslandView>().builds.set(id, {.occupied_by = OCCUPIED_BY::eMine, .lv = row.initial_lv});
                takeHold(call, id);
                // Must follow takeHold, which sets the time to now. Six hours of yield are waiting
                // at once.
                call.mine<IslandKeep>().keepers.at(id).since -= 6 * hour;
            }
        }
    });
}

}
