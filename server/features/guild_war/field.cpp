/*
 * Plays a guild war second by second upon its War record. muster sets up the sides, warriors,
 * towers and spots; pass then moves the clock, and each second lets every warrior live, pays the
 * towers when due and fills empty spots. Between those seconds take and seize carry out what a
 * warrior wants and answer 0 or the reason for refusal. Changes are told through tellAll as they
 * happen, while toldTo and standings describe the whole state. All moments are compared with now_,
 * which must have caught up before anything else is asked.
 */
#include "server/features/guild_war/field.h"

#include "server/features/invented_lords/lords.h"
#include "server/features/walking/map_room.h"

namespace vq::server
{

namespace
{

constexpr int reachOfThing = 8;

// In seconds
constexpr std::int64_t linger = 30; // for which a player whose line has ended still stands there
// From the taking of a blessing until its place gets another.
constexpr std::int64_t blessingComes = 45;
// Between two payments for the towers.
constexpr std::int64_t payday = 30;

}

// The clock starts at the second up to which the record has been played, so pass continues where
// the last one stopped.
WarField::WarField(Call& its, War& which, WarHost& itsHost)
    : call(its), war(which), ground(itsHost.groundOf(its)), host_(itsHost), now_(which.fought)
{
    findWatchers();
}

void WarField::findWatchers()
{
    watchers_.clear();
    // The players who stand on the field and whose line holds. A goneSince of 0 means that it has
    // not ended.
    for (const auto& [uid, warrior] : war.warriors)
        if (warrior.isHere && !isInvented(uid) && warrior.goneSince == 0)
            watchers_.push_back(uid);
}

void WarField::muster()
{
    // The clock must be set first, as enlist and renewSpots below reckon from it.
    now_ = war.fought = war.start;
    war.warriors.clear();
    for (auto& [group, side] : war.sides) {
        side.score = 0;
        // If a guild is gone, its side stays in the war without warriors.
        if (const Guild* guild = findGuild(call, side.gid))
            for (const std::string& uid : rosterOf(call, war, *guild))
                enlist(uid, group);
    }
    const WarMap& map = warMap(call.tables());
    // Group 0 stands for nobody.
    for (const auto& [tower, flag] : map.flags)
        war.towers[tower] = 0;
    war.blessings.clear(), war.guards.clear();
    for (const int place : map.blessings())
        war.blessings[place] = {};
    for (const int place : map.guards())
        war.guards[place] = {};
    renewSpots();
}

bool WarField::enlist(const std::string& uid, int group)
{
    const std::int64_t sword = call.of<Lord>(uid).sword;
    std::map<int, std::string> places;
    for (const auto& [other, warrior] : war.warriors)
        if (warrior.group == group)
            places[warrior.place] = other;
    // Takes the lowest free number of the group: with 1, 2 and 4 taken it is 3.
    int place = 1;
    while (places.contains(place))
        ++place;
    if (place > warriorPlaces) {
        // Pairs compare by their first half, so lords whom nobody plays rank below every player,
        // whatever their sword; within each kind the lesser sword is weaker.
        const auto rank = [this](const auto& it) { return std::pair(!isInvented(it.second), of(it.second).sword); };
        const auto weakest = std::ranges::min_element(places, {}, rank);
        // In a full group the newcomer must outrank the weakest; a tie doesn't suffice. A player
        // with sword 10 takes the place of an invented lord with 1000, but no invented lord takes
        // a player's.
        if (rank(*weakest) >= std::pair(!isInvented(uid), sword))
            return false;
        place = weakest->first;
        // He is dismissed while he still has an entry, and erased afterwards. The uid comes from
        // the copy in places, so it outlives the erasing.
        dismiss(weakest->second);
        war.warriors.erase(weakest->second);
    }
    const Cell cell = ground.inCamp(group);
    // Invented lords stand in the camp at once, players when they enter. The first thoughts are
    // spread over 0 to 19 seconds, so the lords don't all move in the same second.
    war.warriors[uid] = {.group = group,
                         .place = place,
                         .sword = sword,
                         .isHere = isInvented(uid),
                         .x = cell.x,
                         .y = cell.y,
                         .since = now_,
                         .thinks = now_ + std::int64_t(Call::roll(20))};
    return true;
}

// ---- Time

void WarField::pass(std::int64_t until)
{
    // The clock moves before the second is played: from 100 until 103 it plays 101, 102 and 103.
    // If until is not ahead, nothing happens.
    for (; now_ < until; second())
        ++now_;
    war.fought = now_;
}

void WarField::second()
{
    // The loop holds its place in the map, so nothing that live calls may erase a warrior's entry.
    for (const auto& [uid, warrior] : war.warriors)
        live(uid);
    // Counted from the start of the war, not from the opening of the exits.
    if (areExitsOpen() && (now_ - war.start) % payday == 0)
        payTowers();
    renewSpots();
}

void WarField::live(const std::string& uid)
{
    Warrior& warrior = of(uid);
    // Tested before isHere, so that a fallen warrior who has left the field revives too.
    if (warrior.isDead() && warrior.revivesAt <= now_ && warrior.watchesUntil <= now_)
        revive(uid);
    if (!warrior.isHere)
        return;
    // With a linger of 30 he vanishes in the 31st second after his line ended, or later if
    // watchesUntil still lies ahead.
    if (warrior.goneSince > 0 && warrior.watchesUntil <= now_ && now_ - warrior.goneSince > linger)
        return vanish(uid);
    if (!isInvented(uid) && !belongs(uid))
        return dismiss(uid);
    // Looks first, so that seconds in which no blessing ends cause no message.
    if (std::ranges::any_of(warrior.blessings, [&](auto& it) { return it.second <= now_; })) {
        WarAttributes news;
        // As in bless, settle comes before the blessings change and timeWay after it. Keep that
        // order, so that the time before the change is reckoned with the old blessings.
        settle(warrior);
        std::erase_if(warrior.blessings, [&](const auto& blessing) {
            if (blessing.second <= now_)
                news.delBuff.push_back({blessing.first});
            return blessing.second <= now_;
        });
        timeWay(warrior);
        tellState(uid, news);
    }
    // The time needed depends on the kind of tower: if it is 10 seconds, a seizure begun at 100
    // succeeds at 110.
    const WarRules& rules = warRules(call.tables());
    if (warrior.tower > 0 &&
        now_ - warrior.seizes >= (isScoreTower(warrior.tower) ? rules.score_tower_time : rules.scout_tower_time))
        capture(uid);
    if (warrior.thinks <= now_ && !warrior.isDead() && isInvented(uid))
        think(*this, uid);
}

// He may have lost his guild while he fights for it.
bool WarField::belongs(const std::string& uid)
{
    const Guild* guild = guildOf(call, uid);
    return guild && guild->gid == war.sides.at(of(uid).group).gid;
}

// The last third of the fight pays as much as the two before it together, so nothing is settled until then.
int WarField::stage() const
{
    constexpr std::int64_t third = (War::lasts - warCampTime) / 3;
    // If a third were 300 seconds, 650 seconds after the camp time give 650 / 300 = 2, and so
    // stage 3. The clamp keeps the camp time at stage 1 and anything after the end at stage 3.
    return int(std::clamp<std::int64_t>((now_ - war.start - warCampTime) / third, 0, 2)) + 1;
}

void WarField::payTowers()
{
    constexpr int pay = 15;
    // In the last stage the middle tower brings 2 * 15 * 3 = 90 points, another score tower 45.
    // Towers that nobody holds bring nothing.
    for (const auto& [tower, group] : war.towers)
        if (group > 0 && isScoreTower(tower))
            war.sides.at(group).score += (tower == middleTower ? 2 : 1) * pay * stage();
    std::vector<WarGuildScore> news;
    for (const auto& [group, side] : war.sides)
        news.push_back({int(side.gid), int(side.score)});
    tellAll(war::scores, news);
}

void WarField::renewSpots()
{
    const auto draw = [&](auto fits, const auto& table) {
        std::vector<std::string> ids;
        for (const auto& [id, row] : table)
            if (fits(row))
                ids.push_back(id);
        // At least one row of the table must fit, or there is nothing to draw from.
        return ids.at(Call::roll(ids.size()));
    };
    std::vector<WarBuffPoint> blessings;
    // An empty id marks a vacant spot, and comes is the moment from which it may be filled.
    for (auto& [place, spot] : war.blessings)
        if (spot.id.empty() && spot.comes <= now_) {
            // Blessings that belong to towers are left out; they don't lie about on the field.
            spot.id = draw([](const WarBuff& buff) { return !buff.isTowers(); }, call.table<WarBuff>());
            blessings.push_back({std::uint16_t(place), spot.id});
        }
    std::vector<WarGuardEntry> guards;
    for (auto& [place, spot] : war.guards)
        if (spot.id.empty() && spot.comes <= now_) {
            spot.id = draw([](const WarGuard&) { return true; }, call.table<WarGuard>());
            guards.push_back({std::uint16_t(place), spot.id});
        }
    // This runs every second, so it speaks up just when something new has appeared, and names the
    // new spots alone.
    if (!blessings.empty())
        tellAll(war::blessings, blessings);
    if (!guards.empty())
        tellAll(war::guards, guards);
}

// ---- Blessings, health and revival

int WarField::take(const std::string& uid, int place)
{
    const Warrior& warrior = of(uid);
    const auto spot = war.blessings.find(place);
    if (warrior.isDead())
        return hasFallen;
    if (spot == war.blessings.end() || spot->second.id.empty())
        return isGone;
    if (!isNear(warrior, ground.places.at(place), reachOfThing))
        return tooFar;
    // One step empties the spot, sets the time of the next blessing and yields the old id, so
    // nobody after him can take the same one.
    const std::string blessing = std::exchange(spot->second, {"", now_ + blessingComes}).id;
    tellAll(war::blessingTaken, std::uint16_t(place));
    bless(uid, blessing);
    return 0;
}

void WarField::bless(const std::string& uid, const std::string& id)
{
    Warrior& warrior = of(uid);
    const WarBuff& buff = call.table<WarBuff>().at(id);
    // Must come before health and blessings change; timeWay follows when they have.
    settle(warrior);
    // Health is a share of the whole: 0.7 and a healing of 0.5 make 1, not 1.2.
    warrior.health = std::min(1.0, warrior.health + buff.of("heal"));
    // None wears before the exits open. Each pair of boots adds its time, or one that he finds would shorten those that
    // he has bought. Any other blessing begins anew.
    std::int64_t& until = warrior.blessings[id];
    const std::int64_t from = std::max(now_, war.start + warCampTime);
    // If the exits open at 1000, bought boots of 20 seconds taken at 940 last until 1020, and a
    // second pair until 1040. A blessing with no duration gets one second, after which live
    // removes it.
    until = (id == boughtBlessing ? std::max(until, from) : from) + std::max(1, buff.d_time);
    timeWay(warrior);
    tellState(uid, {.addBuff = {{id}}});
}

void WarField::revive(const std::string& uid)
{
    Warrior& warrior = of(uid);
    warrior.health = 1;
    warrior.revivesAt = 0;
    warrior.safeUntil = now_ + safeAtFirst;
    // An invented lord waits 0 to 5 seconds before he acts again.
    warrior.thinks = now_ + std::int64_t(Call::roll(6));
    // His state is renewed all the same, but nobody is told of a warrior who isn't on the field.
    if (!warrior.isHere)
        return;
    tellAll(war::revived, {WarId{uid}});
    tellState(uid);
}

void WarField::tellState(const std::string& uid, const WarAttributes& more)
{
    const Warrior& warrior = of(uid);
    // The caller gives what blessings came or went; who it is, his health and his protection are
    // filled in here.
    WarAttributes news = more;
    news.uid = uid;
    news.residualHP = {std::uint16_t(warrior.hp())};
    // The later of the two moments counts: with 5 and 12 seconds left, 12 is told. Past moments
    // become 0, and more than 255 is cut to that.
    news.asylumTime = {std::uint16_t(
        std::clamp<std::int64_t>(std::max(warrior.safeUntil, warrior.watchesUntil) - now_, 0, UINT8_MAX))};
    tellAll(war::attributes, news);
}

// ---- Towers

int WarField::seize(const std::string& uid, int tower)
{
    Warrior& warrior = of(uid);
    const auto held = war.towers.find(tower);
    if (warrior.isDead())
        return hasFallen;
    if (held == war.towers.end())
        return isGone;
    if (held->second == warrior.group)
        return isOwnTower;
    if (!isNear(warrior, ground.places.at(tower), reachOfTower))
        return tooFar;
    // Asking again for the tower he is already seizing succeeds without starting his time anew.
    if (warrior.tower == tower)
        return 0;
    halt(warrior);
    // The old tower must be given up before the new one is written over it, or nobody would hear
    // that its seizure ended.
    endSeizing(uid);
    warrior.tower = tower;
    warrior.seizes = now_;
    tellTower(uid, tower, WarTowerPush::begins);
    return 0;
}

void WarField::endSeizing(const std::string& uid)
{
    // The exchange clears the tower and keeps its number for the message. If he seizes none,
    // nothing is told.
    if (const int tower = std::exchange(of(uid).tower, 0))
        tellTower(uid, tower, WarTowerPush::ends);
}

void WarField::capture(const std::string& uid)
{
    constexpr int forScoreTower = 20, forWatchtower = 10;
    // Both are kept from before: the loop below clears his tower too, and the score is needed to
    // tell what he has gained.
    const int tower = of(uid).tower, before = of(uid).score;
    war.towers[tower] = of(uid).group;
    // Whoever was seizing this tower, of whichever side, has to begin again.
    for (auto& [other, warrior] : war.warriors)
        if (warrior.tower == tower)
            warrior.tower = 0;
    earn(uid, isScoreTower(tower) ? forScoreTower : forWatchtower);
    tellTower(uid, tower, WarTowerPush::captured, of(uid).score - before);
}

void WarField::tellTower(const std::string& uid, int tower, std::uint8_t type, int score)
{
    WarTowerPush news{
        .uid = uid, .gid = int(war.sides.at(of(uid).group).gid), .tid = std::uint16_t(tower), .type = type};
    tellAll(war::tower, news, uid);
    // The score is added after the others have been told, so he alone learns what he earned,
    // provided that he is among the watchers.
    news.score = score;
    if (std::ranges::count(watchers_, uid) > 0)
        call.push(uid, war::tower, news);
}

void WarField::earn(const std::string& uid, int score)
{
    Warrior& warrior = of(uid);
    double more = 0;
    // Bonuses are added up, not multiplied: 20 points with two blessings of 0.5 each become 40.
    // This raises his own score and not his side's.
    for (const auto& [id, until] : warrior.blessings)
        more += call.table<WarBuff>().at(id).of("score");
    warrior.score += int(std::lround(score * (1 + more)));
}

// ---- How it stands

WarActor WarField::actorOf(const std::string& uid)
{
    const Warrior& warrior = of(uid);
    const Cell at = placeOf(warrior);
    WarActor actor;
    // The general part of the actor is made as that lord himself, as it draws on his own records;
    // what belongs to the war is added below.
    static_cast<MapActor&>(actor) = call.as(uid, [&](Call& his) {
        makeWhole(his);
        return MapRoom::actorOf(his, {std::uint16_t(at.x), std::uint16_t(at.y)});
    });
    const WarSide& side = war.sides.at(warrior.group);
    actor.g = side.name;
    actor.gid = int(side.gid);
    actor.gf = side.flag;
    actor.hp = std::uint16_t(warrior.hp());
    for (const auto& [id, until] : warrior.blessings)
        actor.buffList.push_back({id});
    actor.asylumTime =
        std::uint8_t(std::clamp<std::int64_t>(std::max(warrior.safeUntil, warrior.watchesUntil) - now_, 0, UINT8_MAX));
    return actor;
}

WarEntered WarField::toldTo(const std::string& uid)
{
    const Warrior& own = of(uid);
    // Moments are sent as seconds left, in one byte: 300 becomes 255, and a past moment 0.
    const auto secondsTo = [this](std::int64_t moment) {
        return std::uint8_t(std::clamp<std::int64_t>(moment - now_, 0, UINT8_MAX));
    };
    WarEntered told;
    // A tower that nobody holds is told with gid 0.
    for (const auto& [tower, group] : war.towers)
        told.towerList.push_back({std::uint16_t(tower), group > 0 ? int(war.sides.at(group).gid) : 0});
    for (const auto& [place, spot] : war.blessings)
        if (!spot.id.empty())
            told.buffList.push_back({std::uint16_t(place), spot.id});
    for (const auto& [place, spot] : war.guards)
        if (!spot.id.empty())
            told.NPCList.push_back({std::uint16_t(place), spot.id});
    // He is left out of the list, as his own state follows separately.
    for (const auto& [other, warrior] : war.warriors)
        if (warrior.isHere && other != uid)
            told.actorList.push_back(actorOf(other));
    for (const auto& [group, side] : war.sides)
        told.gidScoreList.push_back({int(side.gid), int(side.score)});
    // Taken from the same description that others get of him, so both agree.
    const WarActor self = actorOf(uid);
    told.myBuffList = self.buffList;
    told.score = own.score;
    told.pos = self;
    told.hp = self.hp;
    told.title = self.title;
    told.reviveTime = own.isDead() ? secondsTo(own.revivesAt) : 0;
    told.asylumTime = self.asylumTime;
    told.buyBuffNum = std::uint8_t(std::min(own.speeds, int(UINT8_MAX)));
    told.buffCd = secondsTo(own.speedAgain);
    told.buyReviveNum = std::uint16_t(own.revivals);
    return told;
}

WarRanking WarField::standings() const
{
    WarRanking told;
    std::map<int, std::int64_t> scores;
    for (const auto& [group, side] : war.sides)
        scores[group] = side.score;
    for (const int group : warOrder(scores)) {
        const WarSide& side = war.sides.at(group);
        RankedGuild& guild = told.group_ranking.emplace_back();
        guild.gid = side.gid, guild.g_name = side.name, guild.g_score = side.score;
        // The row has already been added, so the first guild gets rank 1.
        guild.rank = int(told.group_ranking.size());
        // Counts every warrior on the roster, whether he is on the field or not, with the sword
        // noted when he was enlisted.
        for (const auto& [uid, warrior] : war.warriors)
            guild.g_sword += warrior.group == group ? warrior.sword : 0;
    }
    std::vector<std::pair<int, std::string>> order;
    // Negated so that an ascending sort puts the highest score first: -50 comes before -30. Equal
    // scores are ordered by uid.
    for (const auto& [uid, warrior] : war.warriors)
        order.emplace_back(-warrior.score, uid);
    std::ranges::sort(order);
    for (const auto& [score, uid] : order) {
        const Warrior& warrior = war.warriors.at(uid);
        told.ranking.push_back({int(told.ranking.size()) + 1, uid, call.of<Lord>(uid).name,
                                war.sides.at(warrior.group).name, warrior.sword, warrior.score});
    }
    return told;
}

}
