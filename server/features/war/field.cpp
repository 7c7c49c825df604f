/*
 * Plays a guild war second by second. pass moves the clock on, and in each second the warriors
 * live, towers pay and empty spots fill again; what players do, such as walk, seize or strike,
 * happens at the clock's present second and returns 0 or the reason for a refusal. A walker's
 * place isn't stored each second but worked out from where and when he set out, so whatever
 * changes his way or pace must settle him first. Whether the war is seen decides between real
 * paths and battles and a rough reckoning. The state lives in the War record, which outlasts this
 * object.
 */
#include "server/features/war/field.h"

#include "campaign/rules/enemies.h"
#include "server/features/battle/formations.h"
#include "server/features/walking/map_room.h"
#include "server/features/world/lords.h"
#include "sim/battle.h"

namespace vq::server
{

namespace
{

// In cells. Things and lords are tapped from where the client stops for them.
constexpr int reachOfTower = 11, reachOfThing = 8, reachOfLord = 10, reachOfExit = 8;

// In seconds
constexpr std::int64_t linger = 30;         // for which a player whose line has ended still stands there
constexpr std::int64_t longestReplay = 200; // then he is taken to be back
constexpr std::int64_t safeAfterFight = 6, safeAtFirst = 8;
constexpr std::int64_t rest = 30, restAfterFight = 15; // of the fallen
constexpr std::int64_t blessingComes = 45, guardComes = 90;
constexpr std::int64_t payday = 30;

constexpr int centre = 100; // the tower that pays twice

// All begin with the same part of their health and their soldiers, so a new formation heals nobody.
void wound(BattleSide& side, double health)
{
    for (Value& team : side.teams) {
        Value& figures = team["property"];
        // Multiplies the health that is there but sets the rate outright, so a side should be
        // wounded once, when freshly set out. At 0.5, 800 health become 400 and 25 soldiers become
        // 13; rounding up keeps at least one soldier while any health is left.
        figures["hp"] = figures["hp"].get<double>() * health;
        figures["hp_rate"] = health;
        if (team.contains("soldier"))
            team["soldier"]["num"] = int(std::ceil(team["soldier"]["num"].get<int>() * health));
    }
}

double leftOf(const BattleSide& side, const sim::BattleStatistics::Camp& camp)
{
    double left = 0;
    for (const Value& team : side.teams) {
        // The battle's results are found by the team's position and not by its order in the list.
        const auto& became = camp.at(team["team_pos"].get<std::size_t>());
        // This is the health with which the team began the fight, after wound, so the result is a
        // share of that and not of full health.
        const double hp = team["property"]["hp"];
        // A hero for whom no remaining health was written counts as unhurt.
        const double hero = became.heroDead ? 0 : std::min(1.0, became.residualHp.value_or(hp) / hp);
        const int soldiers = team.contains("soldier") ? team["soldier"]["num"].get<int>() : 0;
        const double troop =
            soldiers == 0 ? hero : std::max(0.0, 1 - double(became.soldierDead.value_or(0)) / soldiers);
        left += (hero + troop) / 2;
    }
    return side.teams.empty() ? 0 : left / double(side.teams.size());
}

void strengthen(BattleSide& side, const std::map<std::string, double>& shares)
{
    // Adds to bonuses that the teams bring along, for heroes and soldiers alike, and starts from 0
    // where there is none.
    for (Value& team : side.teams)
        for (const char* group : {"buff", "soldier_buff"})
            for (const auto& [what, share] : shares)
                team[group][what] = team[group].value(what, 0.0) + share;
}

}

WarField::WarField(Call& its, War& which, WarHost& itsHost)
    : call(its), war(which), ground(itsHost.groundOf(its)), host_(itsHost), now_(which.fought)
{
    findWatchers();
}

void WarField::findWatchers()
{
    // Built anew from the warriors, so it has to be called after isHere or goneSince has changed,
    // as appear and vanish do. Invented warriors never count as watchers.
    watchers_.clear();
    for (const auto& [uid, warrior] : war.warriors)
        if (warrior.isHere && !isInvented(uid) && warrior.goneSince == 0)
            watchers_.push_back(uid);
}

void WarField::muster()
{
    // The clock goes back to the start before anybody is enlisted, since enlist reckons its times
    // from it.
    now_ = war.fought = war.start;
    war.warriors.clear();
    for (auto& [group, side] : war.sides) {
        side.score = 0;
        if (const Guild* guild = findGuild(call, side.gid))
            for (const std::string& uid : rosterOf(call, war, *guild))
                enlist(uid, group);
    }
    const WarMap& map = warMap(call.tables());
    // Group 0 means that nobody holds the tower; it pays and strengthens no one.
    for (const auto& [tower, flag] : map.flags)
        war.towers[tower] = 0;
    war.blessings.clear(), war.guards.clear();
    for (const int place : map.blessings())
        war.blessings[place] = {};
    for (const int place : map.guards())
        war.guards[place] = {};
    // Fills only places that are already entered, so it has to follow the two loops above.
    renewSpots();
}

void WarField::enlist(const std::string& uid, int group)
{
    std::map<int, std::string> places;
    for (const auto& [other, warrior] : war.warriors)
        if (warrior.group == group)
            places[warrior.place] = other;
    // Takes the lowest free place of the group: with 1, 2 and 4 taken, it is 3.
    int place = 1;
    while (places.contains(place))
        ++place;
    if (place > warriorPlaces) {
        // When the group is full, whoever holds the last place gives it up. He has to vanish
        // before he is erased, because vanish still needs his entry.
        place = warriorPlaces;
        if (const std::string& weakest = places.at(place); of(weakest).isHere)
            vanish(weakest);
        war.warriors.erase(places.at(place));
    }
    const Cell cell = ground.inCamp(group);
    // An invented warrior is on the map at once, a player only after appear. The first thoughts
    // are spread over some seconds, so that they don't all fall on the same one.
    war.warriors[uid] = {.group = group,
                         .place = place,
                         .sword = call.of<Lord>(uid).sword,
                         .isHere = isInvented(uid),
                         .x = cell.x,
                         .y = cell.y,
                         .since = now_,
                         .thinks = now_ + std::int64_t(Call::roll(20))};
}

// ---- Time

void WarField::pass(std::int64_t until)
{
    // The clock moves before the second is played: from 10 to 12 it plays 11 and 12. A moment that
    // has already been reached plays nothing.
    for (; now_ < until; second())
        ++now_;
    war.fought = now_;
}

void WarField::second()
{
    // Runs over the warriors themselves, so live may change the one at hand but must not erase
    // him. For this reason vanish only marks him as away.
    for (const auto& [uid, warrior] : war.warriors)
        live(uid);
    // Counted from the start of the war: one that began at 1000 pays at 1030, 1060 and so on, once
    // the exits are open.
    if (areExitsOpen() && (now_ - war.start) % payday == 0)
        payTowers();
    renewSpots();
}

void WarField::live(const std::string& uid)
{
    Warrior& warrior = of(uid);
    // Comes before the test for presence, so the fallen recover even while they are away. Somebody
    // still watching his fight waits until that is over.
    if (warrior.isDead() && warrior.revivesAt <= now_ && warrior.watchesUntil <= now_)
        revive(uid);
    if (!warrior.isHere)
        return;
    // A line that ended at 100 is still borne with at 130, and he goes at 131.
    if (warrior.goneSince > 0 && warrior.watchesUntil <= now_ && now_ - warrior.goneSince > linger)
        return vanish(uid);
    if (!isInvented(uid) && !belongs(uid)) {
        // Told by himself first, because vanish takes him off the watchers before it tells the
        // rest.
        tell(uid, WarStp::PUSH_LEAVE, ActorLeave{.u = uid});
        return vanish(uid);
    }
    if (std::ranges::any_of(warrior.blessings, [&](auto& it) { return it.second <= now_; })) {
        WarAttributes news;
        // The way so far was walked with the old blessings, so it has to be settled before they
        // are erased; the arrival is then reckoned at the new pace.
        settle(warrior);
        std::erase_if(warrior.blessings, [&](const auto& blessing) {
            if (blessing.second <= now_)
                news.delBuff.push_back({blessing.first});
            return blessing.second <= now_;
        });
        timeWay(warrior);
        tellState(uid, news);
    }
    const WarRules& rules = warRules(call.tables());
    if (warrior.tower > 0 &&
        now_ - warrior.seizes >= (isScoreTower(warrior.tower) ? rules.score_tower_time : rules.scout_tower_time))
        capture(uid);
    // Comes last, so that an invented warrior decides by what this second has already brought him.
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
    // If a third lasted 600 seconds, the stage would be 1 up to 599 seconds after the camp time, 2
    // from 600 and 3 from 1200. The time in camp counts as stage 1, and what lies past the end
    // stays at 3.
    return int(std::clamp<std::int64_t>((now_ - war.start - warCampTime) / third, 0, 2)) + 1;
}

void WarField::payTowers()
{
    constexpr int pay = 15;
    // An ordinary score tower brings 15 in the first stage, and the centre 2 * 15 * 3 = 90 in the
    // last.
    for (const auto& [tower, group] : war.towers)
        if (group > 0 && isScoreTower(tower))
            war.sides.at(group).score += (tower == centre ? 2 : 1) * pay * stage();
    WarScores news;
    for (const auto& [group, side] : war.sides)
        news.list.push_back({int(side.gid), int(side.score)});
    tellAll(WarStp::PUSH_SCORE, news);
}

void WarField::renewSpots()
{
    // Draws evenly among the rows that fit, so at least one must do so.
    const auto draw = [&](auto fits, const auto& table) {
        std::vector<std::string> ids;
        for (const auto& [id, row] : table)
            if (fits(row))
                ids.push_back(id);
        return ids.at(Call::roll(ids.size()));
    };
    WarBuffsLie blessings;
    // An empty id marks an empty place, and `comes` says when it may be filled again. What still
    // lies there isn't replaced.
    for (auto& [place, spot] : war.blessings)
        if (spot.id.empty() && spot.comes <= now_) {
            spot.id = draw([](const WarBuff& buff) { return !buff.isTowers(); }, call.table<WarBuff>());
            blessings.list.push_back({std::uint16_t(place), spot.id});
        }
    WarGuardsStand guards;
    for (auto& [place, spot] : war.guards)
        if (spot.id.empty() && spot.comes <= now_) {
            spot.id = draw([](const WarGuard&) { return true; }, call.table<WarGuard>());
            guards.list.push_back({std::uint16_t(place), spot.id});
        }
    if (!blessings.list.empty())
        tellAll(WarStp::PUSH_BUFF_UPDATE, blessings);
    if (!guards.list.empty())
        tellAll(WarStp::PUSH_NPC, guards);
}

// ---- Where they are

float WarField::paceOf(const Warrior& warrior) const
{
    // The shares add up and don't multiply: two blessings of 0.2 make him 1.4 times as fast. The
    // result is in cells a second, which is why it is divided by a cell's width.
    double faster = 0;
    for (const auto& [id, until] : warrior.blessings)
        if (const WarBuff& buff = call.table<WarBuff>().at(id); buff.display != WarBuff::Display::none)
            faster += buff.of("speed_lord");
    return lordPace * float(1 + faster) / float(ground.grid.info().pieceWidth);
}

// Works out where he is at a moment, and how many turns lie behind him, without changing him. At 2
// cells a second, 3 seconds make 6 cells: from (0, 0) by (4, 0) towards (4, 10) he stands at (4,
// 2) with one turn passed. After the last turn he stays there.
std::pair<Cell, std::size_t> WarField::wayOf(const Warrior& warrior, std::int64_t moment) const
{
    Cell at{warrior.x, warrior.y};
    if (warrior.path.empty())
        return {at, 0};
    std::size_t turn = 0;
    float way = paceOf(warrior) * float(std::max<std::int64_t>(0, moment - warrior.since));
    for (const auto& [x, y] : warrior.path) {
        const auto across = float(x - at.x), down = float(y - at.y), length = std::hypot(across, down);
        // Must stay a strict comparison: a leg of no length is then passed over and never divided
        // by.
        if (way < length)
            return {{at.x + int(std::lround(across * way / length)), at.y + int(std::lround(down * way / length))},
                    turn};
        way -= length;
        at = {x, y};
        ++turn;
    }
    return {at, turn};
}

bool WarField::isNear(const Warrior& warrior, Cell place, int reach) const
{
    const auto isWithin = [&](Cell at) { return std::hypot(at.x - place.x, at.y - place.y) <= float(reach); };
    // Where he will be in a second counts too, so a walker just about to come into reach isn't
    // turned away.
    return isWithin(placeAt(warrior, now_)) || isWithin(placeAt(warrior, now_ + 1));
}

bool WarField::isInCamp(const Warrior& warrior) const
{
    const WarMap::Dot& camp = *warMap(call.tables()).find(campOf(warrior.group));
    // The camp's radius is brought from the map's measure to cells, in which isNear counts.
    return isNear(warrior, ground.places.at(campOf(warrior.group)), int(camp.radius) / ground.grid.info().pieceWidth);
}

void WarField::settle(Warrior& warrior)
{
    // Makes his present cell the start of the way that is left. The place must be worked out
    // before `since` is moved on, or the way already walked would be lost.
    const auto [here, passed] = wayOf(warrior, now_);
    warrior.x = here.x, warrior.y = here.y, warrior.since = now_;
    warrior.path.erase(warrior.path.begin(), warrior.path.begin() + std::ptrdiff_t(passed));
}

// Adds up the legs from his stored cell, so he has to be settled first. 10 cells at 4 a second
// take 2.5 seconds and are rounded up to 3.
void WarField::timeWay(Warrior& warrior)
{
    float way = 0;
    for (Cell from{warrior.x, warrior.y}; const auto& [x, y] : warrior.path) {
        way += std::hypot(float(x - from.x), float(y - from.y));
        from = {x, y};
    }
    warrior.arrives = now_ + std::int64_t(std::ceil(way / paceOf(warrior)));
}

void WarField::halt(Warrior& warrior)
{
    // Has to come before the path is cleared, or he would fall back to where he set out.
    settle(warrior);
    warrior.path.clear();
    warrior.arrives = now_;
}

void WarField::stand(const std::string& uid, Cell cell)
{
    Warrior& warrior = of(uid);
    halt(warrior);
    warrior.x = cell.x, warrior.y = cell.y;
    tellAll(WarStp::PUSH_JUMP, WarJump{.pos = {std::uint16_t(cell.x), std::uint16_t(cell.y)}, .uid = uid});
}

int WarField::walk(const std::string& uid, Cell target)
{
    Warrior& warrior = of(uid);
    if (warrior.isDead())
        return hasFallen;
    // Stopped before a way is looked for, since the new one has to begin where he is now and not
    // where the last one began.
    halt(warrior);
    const Cell here{warrior.x, warrior.y};
    // While the war isn't seen, he goes straight to the target without regard to the ground;
    // appear sets this right when somebody comes.
    Path path{target};
    if (isSeen()) {
        const auto end = findWalkablePath(ground.grid, here, ground.grid.clamp(target));
        path = end ? ground.finder.findPath(here, *end) : Path();
    }
    // To be sent where he already stands is no error.
    if (path.empty())
        return here == target ? 0 : noWay;
    // Only a walk that really begins breaks off a seizure; a refused one leaves it running.
    endSeizing(uid);

    ActorMove news{.u = uid};
    for (const Cell turn : path) {
        warrior.path.push_back({turn.x, turn.y});
        news.list.push_back({std::uint16_t(turn.x), std::uint16_t(turn.y)});
    }
    timeWay(warrior);
    tellAll(WarStp::PUSH_MOVE, news, uid);
    return 0;
}

int WarField::jump(const std::string& uid)
{
    const Warrior& warrior = of(uid);
    if (warrior.isDead())
        return hasFallen;
    if (!areExitsOpen())
        return exitsClosed;
    if (!isNear(warrior, ground.places.at(campOf(warrior.group)), reachOfExit))
        return tooFar;
    const Cell landing = ground.places.at(landingOf(warrior.group));
    // Invented warriors are spread over free cells around the landing, while a player lands on the
    // spot itself.
    stand(uid, isInvented(uid) ? ground.freeNear(landing, 3) : landing);
    return 0;
}

// Brings a player onto the map, or back to it. Whether the war is seen has to be asked before he
// is marked as present and the watchers are gathered, or the first to come would find the others
// still on their straight ways.
void WarField::appear(const std::string& uid)
{
    // Until now nobody has looked where the others walk.
    if (!isSeen())
        for (auto& [other, warrior] : war.warriors)
            if (isInvented(other)) {
                // On a straight way he may be standing where nobody can, so he is stopped and
                // moved to a free cell.
                halt(warrior);
                const Cell free = ground.freeNear({warrior.x, warrior.y}, 0);
                warrior.x = free.x, warrior.y = free.y;
                warrior.thinks = now_ + std::int64_t(Call::roll(5));
            }
    Warrior& warrior = of(uid);
    // Who has watched his army fall rests from now on.
    if (warrior.isDead() && warrior.watchesUntil > 0)
        warrior.revivesAt = now_ + std::int64_t(double(restAfterFight) * restShare(warrior.group));
    // Somebody who returns before he has vanished is still on the others' maps, so they hear of
    // his state and not of a new arrival.
    const bool isNew = !std::exchange(warrior.isHere, true);
    // Both are cleared before findWatchers, which passes over anybody whose goneSince is set.
    warrior.goneSince = warrior.watchesUntil = 0;
    // A longer protection that he already has isn't cut short.
    warrior.safeUntil = std::max(warrior.safeUntil, now_ + safeAtFirst);
    findWatchers();
    if (isNew)
        tellAll(WarStp::PUSH_ENTER, WarActorEnter{.player = actorOf(uid)}, uid);
    else
        tellState(uid);
}

void WarField::vanish(const std::string& uid)
{
    Warrior& warrior = of(uid);
    halt(warrior);
    endSeizing(uid);
    // His entry stays, and with it his score and his place in the group, so he can appear again.
    warrior.isHere = false;
    findWatchers();
    tellAll(WarStp::PUSH_LEAVE, ActorLeave{.u = uid});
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
    // Empties the place and sets the time of the next blessing in one step, while keeping what lay
    // there. Whoever comes second finds it gone.
    const std::string blessing = std::exchange(spot->second, {"", now_ + blessingComes}).id;
    tellAll(WarStp::PUSH_BUFF, WarBuffTaken{.id = std::uint16_t(place)});
    bless(uid, blessing);
    return 0;
}

void WarField::bless(const std::string& uid, const std::string& id)
{
    Warrior& warrior = of(uid);
    const WarBuff& buff = call.table<WarBuff>().at(id);
    // Settled at the old pace, because the new blessing may make him faster from now on.
    settle(warrior);
    warrior.health = std::min(1.0, warrior.health + buff.of("heal"));
    // The same blessing taken again starts its time anew and doesn't add to it. One without a
    // duration still gets a second, so it is taken away by the next call of live.
    warrior.blessings[id] = now_ + std::max(1, buff.d_time);
    timeWay(warrior);
    tellState(uid, {.addBuff = {{id}}});
}

void WarField::revive(const std::string& uid)
{
    Warrior& warrior = of(uid);
    warrior.health = 1;
    warrior.revivesAt = 0;
    warrior.safeUntil = now_ + safeAtFirst;
    warrior.thinks = now_ + std::int64_t(Call::roll(6));
    // Somebody who is away recovers too, but there is nobody on the map to tell of.
    if (!warrior.isHere)
        return;
    tellAll(WarStp::PUSH_REVIVE, WarRevived{.uidList = {{uid}}});
    tellState(uid);
}

void WarField::tellState(const std::string& uid, const WarAttributes& more)
{
    const Warrior& warrior = of(uid);
    WarAttributes news = more;
    news.uid = uid;
    news.residualHP = {std::uint16_t(warrior.hp())};
    // Protection lasts until the later of two moments. At 100, with safety until 106 and a fight
    // to watch until 300, 200 seconds are told; more than 255 are told as 255.
    news.asylumTime = {std::uint16_t(
        std::clamp<std::int64_t>(std::max(warrior.safeUntil, warrior.watchesUntil) - now_, 0, UINT8_MAX))};
    tellAll(WarStp::PUSH_ATT, news);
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
    // Asking again changes nothing, so the time already spent on the tower still counts.
    if (warrior.tower == tower)
        return 0;
    halt(warrior);
    // Ends the attempt on another tower, and tells of it, before the new one is entered.
    endSeizing(uid);
    warrior.tower = tower;
    warrior.seizes = now_;
    tellTower(uid, tower, WarTowerPush::begins);
    return 0;
}

void WarField::endSeizing(const std::string& uid)
{
    // Does nothing without an attempt under way, so callers needn't ask first. The tower is
    // cleared before the news goes out.
    if (const int tower = std::exchange(of(uid).tower, 0))
        tellTower(uid, tower, WarTowerPush::ends);
}

void WarField::capture(const std::string& uid)
{
    constexpr int forScoreTower = 20, forWatchtower = 10;
    // Both are kept from before: the loop below clears his tower too, and blessings may make him
    // earn more than the plain reward, so the gain told is the difference.
    const int tower = of(uid).tower, before = of(uid).score;
    war.towers[tower] = of(uid).group;
    // Ends the attempts of everybody at this tower, friend or foe. A rival who is still near has
    // to begin again.
    for (auto& [other, warrior] : war.warriors)
        if (warrior.tower == tower)
            warrior.tower = 0;
    earn(uid, isScoreTower(tower) ? forScoreTower : forWatchtower);
    tellTower(uid, tower, WarTowerPush::captured, of(uid).score - before);
}

void WarField::tellTower(const std::string& uid, int tower, std::uint8_t type, int score)
{
    OwnWarTowerPush news;
    news.uid = uid, news.tid = std::uint16_t(tower), news.type = type, news.score = score;
    news.gid = int(war.sides.at(of(uid).group).gid);
    // Passed as the base type, so this message lacks the score, which only his own message below
    // carries.
    tellAll(WarStp::PUSH_TOWER, static_cast<const WarTowerPush&>(news), uid);
    if (std::ranges::count(watchers_, uid) > 0)
        tell(uid, WarStp::PUSH_TOWER, news);
}

void WarField::earn(const std::string& uid, int score)
{
    Warrior& warrior = of(uid);
    double more = 0;
    for (const auto& [id, until] : warrior.blessings)
        more += call.table<WarBuff>().at(id).of("score");
    // The shares add up before rounding: 15 points with a blessing of 0.5 make 22.5, which become
    // 23.
    warrior.score += int(std::lround(score * (1 + more)));
}

// ---- Fights

BattleSide WarField::armyOf(const std::string& uid)
{
    const auto setOut = [&] {
        // Set out in his name, because the formation in use is read from the records of whoever
        // the call is for.
        return call.as(uid, [](Call& his) {
            return server::armyOf(his, FormationProxyType::GUILD_WAR, formInUse(his, FormationProxyType::GUILD_WAR),
                                  SoldierRule::full);
        });
    };
    const Warrior& warrior = of(uid);
    BattleSide side;
    if (isInvented(uid)) {
        // An invented warrior's army is set out once and kept with the host; a player's is made
        // anew for each fight and so follows his changes.
        auto known = host_.armies.find(uid);
        if (known == host_.armies.end())
            known = host_.armies.emplace(uid, setOut()).first;
        // A copy, so that the bonuses of this fight don't pile up in the army that is kept.
        side = known->second;
    } else {
        side = setOut();
    }
    std::map<std::string, double> shares;
    const auto add = [&](const WarBuff& buff) {
        // Attack and defence are split into two kinds each: 0.1 on atk becomes 0.1 on atk_p and
        // 0.1 on atk_m. Other effects don't touch the army.
        for (const auto& [what, share] : buff.effect)
            if (what == "atk" || what == "def")
                for (const char* kind : {"_p", "_m"})
                    shares[what + kind] += share;
    };
    for (const auto& [id, until] : warrior.blessings)
        add(call.table<WarBuff>().at(id));
    // A held tower strengthens every army of its group, wherever the warrior stands. Towers
    // without a blessing are passed over.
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
    // Built after both sides are wounded, so the battle begins with the weakened armies. The seed
    // goes into the same data.
    Value start = startOf(BattleType::pvpGuildwar, own, others, 1 + Call::roll(seeds));
    sim::Battle battle(*host_.tables, sim::readStartData(start));
    while (!battle.state().over)
        battle.mainLoop();
    const sim::BattleStatistics& end = battle.state().statistics;
    // Added after the fight, so the start and what came of it travel together to whoever watches.
    start["replay"] = sim::writeStatistics(end)["replay"];
    // leftOf tells what remains of the health brought along, so it is multiplied by that: 0.6 left
    // of a start at 0.5 gives 0.3.
    return {end.winner == ownCamp, ownHealth * leftOf(own, end.camps[0]), othersHealth * leftOf(others, end.camps[1]),
            std::move(start)};
}

// Who is stronger wins three times out of four, and it costs him the more the less he is so.
WarField::Bout WarField::decide(double own, double others, double ownHealth, double othersHealth)
{
    // At least 1, so that two sides without any strength don't lead to a division by zero.
    const double mine = own * ownHealth, theirs = others * othersHealth, sum = std::max(1.0, mine + theirs);
    // With 240 against 160 the odds are 0.5 + 1.2 * 80 / 400 = 0.74. The bounds leave even the
    // weakest a chance of 1 in 20.
    const double odds = std::clamp(0.5 + 1.2 * (mine - theirs) / sum, 0.05, 0.95);
    const bool isWon = double(Call::roll(1000)) < odds * 1000;
    // In the same example a victory costs 160 / 400 * 1.4 = 0.56 of the health. Both sides get
    // this cost, but strike lets the loser fall anyway.
    const double cost = std::clamp((isWon ? theirs : mine) / sum * 1.4, 0.1, 0.95);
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
    // The battle is fought out only while the war is seen; otherwise the two swords and healths
    // decide.
    const Bout bout = isSeen() ? fightOut(armyOf(uid), armyOf(foe), own.health, other.health)
                               : decide(double(own.sword), double(other.sword), own.health, other.health);
    const std::string& winner = bout.isWon ? uid : foe;
    // Both outcomes are entered before anybody is told, so the messages below carry the new health
    // and the time of revival.
    fall(bout.isWon ? foe : uid);
    triumph(winner, bout.isWon ? bout.own : bout.others);
    if (std::ranges::count(watchers_, foe) > 0) {
        // `shown` holds one warrior's view at a time. It is filled for the foe and copied into his
        // message, before the last watch fills it for the striker.
        watch(foe, bout);
        tell(foe, WarStp::PUSH_ATK,
             WarAttacked{.win = shown.win,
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
    // The guard begins with full health in either case. In the rough reckoning the striker counts
    // as 1 against the guard's might.
    if (isSeen()) {
        const EnemyHost host = hostOfPower(call.tables(), guard.formation, own.sword, guard.might);
        bout = fightOut(armyOf(uid), {.teams = enemyTeams(call.tables(), host)}, own.health, 1);
    } else {
        bout = decide(1, guard.might, own.health, 1);
    }
    if (bout.isWon) {
        // After a victory the place is empty for 90 seconds. After a defeat the same guard stays
        // and meets the next striker unhurt.
        spot->second = {"", now_ + guardComes};
        tellAll(WarStp::PUSH_NPC_DEAD, WarGuardDead{.NPC_pos = std::uint16_t(place)});
        // A winner keeps at least leastHealth, however dear the victory was.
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
    // For somebody who isn't watching, `shown` keeps what it held before.
    if (std::ranges::count(watchers_, uid) == 0)
        return;
    Warrior& warrior = of(uid);
    // Holds back his revival and his removal in live, until appear clears it or the time runs out.
    warrior.watchesUntil = now_ + longestReplay;
    // Names the winning camp as the battle has it, where the striker is always ownCamp, even when
    // the result is shown to the one attacked.
    shown.win = bout.isWon ? ownCamp : enemyCamp;
    shown.residualHP = std::uint16_t(warrior.hp());
    shown.score = warrior.score;
    shown.battleData = sim::writeExact(bout.start);
    tellState(uid);
}

bool WarField::isHeard(const Warrior& warrior) const
{
    constexpr std::int64_t underWay = 3; // seconds that a frame may take
    // Taking off the longest replay gives back the moment of the fight: after a fight at 1000,
    // this is true from 1003 on.
    return warrior.watchesUntil - longestReplay + underWay <= now_;
}

void WarField::triumph(const std::string& uid, double left)
{
    constexpr int forVictory = 10, forEachBefore = 2, forGuild = 5;
    constexpr std::array streaks{3, 5, 8};
    Warrior& warrior = of(uid);
    endSeizing(uid);
    warrior.health = std::max(leastHealth, left);
    warrior.safeUntil = now_ + safeAfterFight;
    warrior.thinks = std::max(now_ + 2, warrior.arrives);
    // Reckoned before the streak grows: a fourth victory in a row finds 3 and brings 10 + 2 * 3 =
    // 16. From the sixth on it stays at 20, before blessings.
    earn(uid, forVictory + forEachBefore * std::min(warrior.streak, 5));
    war.sides.at(warrior.group).score += forGuild * stage();
    ++warrior.streak;
    tellState(uid);
    // Told only when a streak reaches exactly 3, 5 or 8, as types 1, 2 and 3. A fourth or ninth
    // victory passes without a word.
    if (const auto it = std::ranges::find(streaks, warrior.streak); it != streaks.end())
        tellAll(WarStp::PUSH_KILL_INFO, WarKill{.uid = uid, .type = std::uint8_t(it - streaks.begin() + 1)});
}

// How much of their rest the fallen of a guild need, with the towers that it holds.
double WarField::restShare(int ofGroup) const
{
    // Each blessed tower takes its share off the whole. With one of 0.25, a rest of 30 seconds
    // becomes 22.5, which the callers cut to 22.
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
    // Empties his blessings and lists them for the others in one go.
    for (const auto& [id, until] : std::exchange(warrior.blessings, {}))
        news.delBuff.push_back({id});
    warrior.health = 0;
    warrior.streak = 0;
    warrior.aim = 0, warrior.foe.clear();
    warrior.revivesAt = now_ + std::int64_t(double(rest) * restShare(warrior.group));
    // Stops him wherever he was and puts him back in his group's camp, where he will revive.
    stand(uid, ground.inCamp(warrior.group));
    // Comes last, so that the message carries the health of 0 and the new state.
    tellState(uid, news);
}

// ---- How it stands

WarActor WarField::actorOf(const std::string& uid)
{
    const Warrior& warrior = of(uid);
    const Cell at = placeOf(warrior);
    WarActor actor;
    // Built in his name, since MapRoom::actorOf describes the caller and would otherwise give
    // everybody the looks of whoever asked.
    static_cast<MapActor&>(actor) = call.as(uid, [&](Call& his) {
        makeWhole(his);
        return MapRoom::actorOf(his, {std::uint16_t(at.x), std::uint16_t(at.y)});
    });
    // Name, number and flag come from the side he fights for and replace those of the guild he is
    // in now.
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
    const auto secondsTo = [this](std::int64_t moment) {
        return std::uint8_t(std::clamp<std::int64_t>(moment - now_, 0, UINT8_MAX));
    };
    WarEntered told;
    // A tower that nobody holds is told with guild 0.
    for (const auto& [tower, group] : war.towers)
        told.towerList.push_back({std::uint16_t(tower), group > 0 ? int(war.sides.at(group).gid) : 0});
    for (const auto& [place, spot] : war.blessings)
        if (!spot.id.empty())
            told.buffList.push_back({std::uint16_t(place), spot.id});
    for (const auto& [place, spot] : war.guards)
        if (!spot.id.empty())
            told.NPCList.push_back({std::uint16_t(place), spot.id});
    for (const auto& [other, warrior] : war.warriors)
        if (warrior.isHere && other != uid)
            told.actorList.push_back(actorOf(other));
    for (const auto& [group, side] : war.sides)
        told.gidScoreList.push_back({int(side.gid), int(side.score)});
    // He sees himself as the others would, so his own fields are copied from the same description
    // and can't differ from it.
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
        // The entry has already been added, so the first guild gets rank 1.
        guild.rank = int(told.group_ranking.size());
        // Sums up everybody enlisted for the group, also those who aren't on the map.
        for (const auto& [uid, warrior] : war.warriors)
            guild.g_sword += warrior.group == group ? warrior.sword : 0;
    }
    std::vector<std::pair<int, std::string>> order;
    // With the score negated, a plain sort puts the highest first and orders equals by uid: a and
    // b with 30 come before c with 10.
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
