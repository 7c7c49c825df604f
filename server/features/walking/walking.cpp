/*
 * Lets players see each other walk about in the hub. addWalking makes one MapRoom, which its
 * handlers share and which lives as long as they do; entering, walking, changing looks and hanging
 * up each change the room and then tell the others. A player has to enter before he can walk or
 * change his look, since both ask for his entry. The number of robots follows from the number of
 * players, and is told again when it changes.
 */
#include "server/engine/actions.h"
#include "server/features/guild/guild.h"
#include "server/features/walking/map_room.h"

#include "session/rules/session.h"

namespace vq::server
{

namespace
{

constexpr std::size_t mostPoints = 255; // that a push can count

MapPoint pointOf(Call& call, int x, int y)
{
    // Checked before narrowing, as 70000 would otherwise turn silently into 4464.
    call.require(std::in_range<std::uint16_t>(x) && std::in_range<std::uint16_t>(y));
    return {static_cast<std::uint16_t>(x), static_cast<std::uint16_t>(y)};
}

// The hub is never empty: robots make way as players come, two players for one of them.
RobotNum robotsBeside(std::size_t players)
{
    constexpr int atOnce = 12, atMost = 20;
    const auto less = [players](int robots) {
        // Halves are dropped: 5 players leave 10 and 18 robots, and from 40 players on both
        // numbers are 0.
        return static_cast<std::uint16_t>(std::max(0, robots - static_cast<int>(players / 2)));
    };
    return {.robotMinNum = less(atOnce), .robotMaxNum = less(atMost)};
}

void tellRobots(Call& call, const MapRoom& room, std::size_t playersBefore)
{
    // Comparing the upper number is enough, since it still falls when the lower one has reached 0.
    // A third player after the second changes nothing, so nothing is sent.
    if (const RobotNum now = robotsBeside(room.size()); now.robotMaxNum != robotsBeside(playersBefore).robotMaxNum)
        room.tellOthers(call, hub::robots, now);
}

CamelotEntered enterHub(Call& call, MapRoom& room, const HubArrival& entry)
{
    // Taken before he enters. Somebody who enters twice replaces his own entry, the size stays the
    // same and no robots are told.
    const std::size_t before = room.size();
    const MapActor player = MapRoom::actorOf(call, pointOf(call, entry.x, entry.y), entry.wp);
    std::vector<MapActor> others = room.enter(player);
    room.tellOthers(call, hub::actorEnters, player);
    tellRobots(call, room, before);
    return {std::move(others), robotsBeside(room.size())};
}

void changeLook(Call& call, MapRoom& room, const HubChange& look)
{
    MapActor& player = room.present(call);
    // Only the place is taken over from the old entry; the rest is built anew from his records.
    player = MapRoom::actorOf(call, player, look.wp);
    room.tellOthers(call, hub::actorChanges, {player, static_cast<std::uint32_t>(player.gid), player.vip});
}

void leaveHub(Call& call, MapRoom& room)
{
    // A line may end before its player has entered, and then there is nobody to take leave of.
    if (!room.leave(call))
        return;
    room.tellOthers(call, hub::actorLeaves, {call.uid()});
    // He is already out of the room, so one more is the number from before.
    tellRobots(call, room, room.size() + 1);
}

}

MapActor MapRoom::actorOf(Call& call, MapPoint place, int carries)
{
    const Lord& lord = call.mine<Lord>();
    call.require(!lord.name->empty());
    // The tutorial's plain sword is everybody's, so the client's word is taken for it.
    const AvatarLook look = avatarLookOf(lord, carries != avatarLookOf(lord, false).wp);
    const auto id = [](int number) { return static_cast<std::uint16_t>(number); };
    const Guild* guild = guildOf(call, call.uid());
    return {place,
            {.u = call.uid(),
             .m = id(look.m),
             .w = id(look.w),
             .c = id(look.c),
             .wp = id(look.wp),
             .n = lord.name,
             .g = guild ? guild->name : ""},
            lord.title,
            guild ? static_cast<std::int32_t>(guild->gid) : 0,
            static_cast<std::uint8_t>(call.mine<ActorInfo>().user_info.vip_lv)};
}

std::vector<MapActor> MapRoom::enter(const MapActor& player)
{
    // Takes out an entry left from before, so that he doesn't meet himself among the others.
    players_.erase(player.u);
    std::vector<MapActor> others;
    for (const auto& [uid, other] : players_)
        others.push_back(other);
    players_[player.u] = player;
    return others;
}

MapActor& MapRoom::present(Call& call)
{
    const auto found = players_.find(call.uid());
    call.require(found != players_.end());
    return found->second;
}

ActorMove MapRoom::move(Call& call, const Steps& way)
{
    MapActor& player = present(call);
    call.require(!way.pt.empty());
    ActorMove told{.u = call.uid()};
    // Of too long a way the end is kept, so that the others still see him arrive: of 300 points
    // the first 45 are dropped.
    for (const auto& [x, y] : std::span(way.pt).last(std::min(way.pt.size(), mostPoints)))
        told.list.push_back(pointOf(call, x, y));
    // Changes his place and leaves name and look alone. It comes after the loop, so a point that
    // is refused leaves him where he was.
    static_cast<MapPoint&>(player) = told.list.back();
    return told;
}

void addWalking(Actions& actions)
{
    const auto room = std::make_shared<MapRoom>();
    actions.on(hub::enter, [room](Call& call, const HubArrival& entry) { return enterHub(call, *room, entry); });
    actions.on(hub::walk, [room](Call& call, const HubWalk& way) {
        room->tellOthers(call, hub::actorMoves, room->move(call, way));
    });
    actions.on(hub::change, [room](Call& call, const HubChange& look) { changeLook(call, *room, look); });
    actions.onHangUp(hub::line, [room](Call& call) { leaveHub(call, *room); });
}

}
