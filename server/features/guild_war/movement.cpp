/*
 * Works out where warriors are from the cell they set out from, the second they did so and the
 * turns still ahead, so nothing has to be written while they walk. Whatever changes a way first
 * settles it, which turns the computed place into the stored one. Walking then lays a new path and
 * its time of arrival, while jumping, entering and leaving halt the warrior. Those who watch are
 * told of each change after it is made.
 */
#include "server/features/guild_war/field.h"

#include "server/features/invented_lords/lords.h"

// Where lords walk on the field of a war, and how they come onto it and leave it.

namespace vq::server
{

namespace
{

// In cells, measured from the camp of his own group.
constexpr int reachOfExit = 8;
constexpr std::int64_t restAfterFight = 15; // of the fallen who have watched their fall, in seconds

}

float WarField::paceOf(const Warrior& warrior) const
{
    // Bonuses are added up, not multiplied: 0.2 and 0.1 make him 1.3 times as fast. Dividing by
    // the width of a piece gives cells per second. The result holds for the whole stretch since
    // the way was last settled, so settle before changing blessings.
    double faster = 0;
    for (const auto& [id, until] : warrior.blessings)
        if (const WarBuff& buff = call.table<WarBuff>().at(id); buff.display != WarBuff::Display::none)
            faster += buff.of("speed_lord");
    return lordPace * float(1 + faster) / float(ground.grid.info().pieceWidth);
}

std::pair<Cell, std::size_t> WarField::wayOf(const Warrior& warrior, std::int64_t moment) const
{
    Cell at{warrior.x, warrior.y};
    if (warrior.path.empty())
        return {at, 0};
    // Spends the distance covered leg by leg and counts the turns passed. With 6 cells covered
    // from (0,0) by way of (4,0) to (4,10), the first leg takes 4 and the other 2 lead to (4,2),
    // with one turn passed. Past the last turn he stands on it.
    std::size_t turn = 0;
    float way = paceOf(warrior) * float(std::max<std::int64_t>(0, moment - warrior.since));
    for (const auto& [x, y] : warrior.path) {
        const auto across = float(x - at.x), down = float(y - at.y), length = std::hypot(across, down);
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
    // The place a second ahead counts too, so somebody just arriving is already near.
    return isWithin(placeAt(warrior, now_)) || isWithin(placeAt(warrior, now_ + 1));
}

bool WarField::isInCamp(const Warrior& warrior) const
{
    const WarMap::Dot& camp = *warMap(call.tables()).find(campOf(warrior.group));
    return isNear(warrior, ground.places.at(campOf(warrior.group)), int(camp.radius) / ground.grid.info().pieceWidth);
}

void WarField::settle(Warrior& warrior)
{
    const auto [here, passed] = wayOf(warrior, now_);
    warrior.x = here.x, warrior.y = here.y, warrior.since = now_;
    // Only passed turns go; the one he is heading for stays first, and the way continues from the
    // new cell.
    warrior.path.erase(warrior.path.begin(), warrior.path.begin() + std::ptrdiff_t(passed));
}

void WarField::timeWay(Warrior& warrior)
{
    float way = 0;
    for (Cell from{warrior.x, warrior.y}; const auto& [x, y] : warrior.path) {
        way += std::hypot(float(x - from.x), float(y - from.y));
        from = {x, y};
    }
    // Rounded up to whole seconds: 10 cells at 4 a second take 3. It counts from now, so x and y
    // must be settled before.
    warrior.arrives = now_ + std::int64_t(std::ceil(way / paceOf(warrior)));
}

void WarField::halt(Warrior& warrior)
{
    settle(warrior);
    warrior.path.clear();
    warrior.arrives = now_;
}

void WarField::stand(const std::string& uid, Cell cell)
{
    Warrior& warrior = of(uid);
    // Halting comes first because it writes the computed place into x and y, which the new cell
    // then replaces.
    halt(warrior);
    warrior.x = cell.x, warrior.y = cell.y;
    tellAll(war::jumped, {.pos = {std::uint16_t(cell.x), std::uint16_t(cell.y)}, .uid = uid});
}

int WarField::walk(const std::string& uid, Cell target)
{
    Warrior& warrior = of(uid);
    if (warrior.isDead())
        return hasFallen;
    halt(warrior);
    const Cell here{warrior.x, warrior.y};
    // While nobody looks, a straight line to the target will do and no path is searched. Once
    // somebody does, the target is moved to a walkable end first.
    Path path{target};
    if (isSeen()) {
        const auto end = findWalkablePath(ground.grid, here, ground.grid.clamp(target));
        path = end ? ground.finder.findPath(here, *end) : Path();
    }
    if (path.empty())
        return here == target ? 0 : noWay;
    // Only a way that was found ends the seizing of a tower; a refused walk leaves it going.
    endSeizing(uid);

    ActorMove news{.u = uid};
    for (const Cell turn : path) {
        warrior.path.push_back({turn.x, turn.y});
        news.list.push_back({std::uint16_t(turn.x), std::uint16_t(turn.y)});
    }
    timeWay(warrior);
    tellAll(war::actorMoves, news, uid);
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
    // Invented lords are spread over free cells around the landing, while a player lands exactly
    // on it.
    stand(uid, isInvented(uid) ? ground.freeNear(landing, 3) : landing);
    return 0;
}

void WarField::appear(const std::string& uid)
{
    // Until now nobody has looked where the others walk.
    if (!isSeen())
        for (auto& [other, warrior] : war.warriors)
            if (isInvented(other)) {
                // Straight ways may have led onto blocked cells, so each invented lord is stopped
                // where he is by now and put on a free cell. Rolling 0 to 4 seconds keeps them
                // from all thinking at once.
                halt(warrior);
                const Cell free = ground.freeNear({warrior.x, warrior.y}, 0);
                warrior.x = free.x, warrior.y = free.y;
                warrior.thinks = now_ + std::int64_t(Call::roll(5));
            }
    Warrior& warrior = of(uid);
    // Who has watched his army fall rests from now on.
    if (warrior.isDead() && warrior.watchesUntil > 0)
        warrior.revivesAt = now_ + std::int64_t(double(restAfterFight) * restShare(warrior.group));
    // Whoever only lost his connection was still here, so the others get his state instead of
    // another entrance.
    const bool isNew = !std::exchange(warrior.isHere, true);
    warrior.goneSince = warrior.watchesUntil = 0;
    // Entering again never shortens a protection that lasts longer.
    warrior.safeUntil = std::max(warrior.safeUntil, now_ + safeAtFirst);
    findWatchers();
    if (isNew)
        tellAll(war::actorEnters, actorOf(uid), uid);
    else
        tellState(uid);
}

void WarField::vanish(const std::string& uid)
{
    Warrior& warrior = of(uid);
    halt(warrior);
    endSeizing(uid);
    // He leaves the field but stays among the war's warriors, so his record outlives his absence.
    warrior.isHere = false;
    findWatchers();
    tellAll(war::actorLeaves, {uid});
}

void WarField::dismiss(const std::string& uid)
{
    if (!of(uid).isHere)
        return;
    // He is told before he vanishes, while he still counts as present.
    call.push(uid, war::actorLeaves, {uid});
    vanish(uid);
}

}
