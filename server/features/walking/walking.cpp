#include "server/features/features.h"
#include "server/features/guild/guild.h"
#include "server/features/walking/map_room.h"

#include "session/rules/session.h"

namespace vq::server
{

namespace
{

constexpr std::size_t mostPoints = 255; // that a push can count

struct Move {
    std::vector<std::array<int, 2>> pt;
    static void fields(auto& f) { f("pt", &Move::pt, needed); }
};

struct Place {
    int x = 0, y = 0;

    static void fields(auto& f)
    {
        f("x", &Place::x, needed);
        f("y", &Place::y, needed);
    }
};

struct Carries {
    int wp = 0;
    static void fields(auto& f) { f("wp", &Carries::wp); }
};

MapPoint pointOf(Call& call, int x, int y)
{
    call.require(std::in_range<std::uint16_t>(x) && std::in_range<std::uint16_t>(y));
    return {static_cast<std::uint16_t>(x), static_cast<std::uint16_t>(y)};
}

// The hub is never empty: robots make way as players come, two players for one of them.
RobotNum robotsBeside(std::size_t players)
{
    constexpr int atOnce = 12, atMost = 20;
    const auto less = [players](int robots) {
        return static_cast<std::uint16_t>(std::max(0, robots - static_cast<int>(players / 2)));
    };
    return {.robotMinNum = less(atOnce), .robotMaxNum = less(atMost)};
}

void tellRobots(Call& call, const MapRoom& hub, std::size_t playersBefore)
{
    if (const RobotNum now = robotsBeside(hub.size()); now.robotMaxNum != robotsBeside(playersBefore).robotMaxNum)
        hub.tellOthers(call, SOCKET_STP::CAMELOT_ROBOT_NUM, now);
}

void enterHub(Call& call, MapRoom& hub)
{
    const auto [x, y] = call.read<Place>();
    const std::size_t before = hub.size();
    const MapActor player = MapRoom::actorOf(call, pointOf(call, x, y));
    std::vector<MapActor> others = hub.enter(player);
    hub.tellOthers(call, SOCKET_STP::CAMELOT_ACTOR_ENTER, ActorEnter{.player = player});
    CamelotEntered reply{robotsBeside(hub.size()), std::move(others)};
    reply.stp = static_cast<std::uint8_t>(SOCKET_STP::CAMELOT_ENTER);
    call.send(call.uid(), SOCKET_STP::CAMELOT_ENTER, writeBytes(reply));
    tellRobots(call, hub, before);
}

void changeLook(Call& call, MapRoom& hub)
{
    MapActor& player = hub.present(call);
    player = MapRoom::actorOf(call, player);
    hub.tellOthers(call, SOCKET_STP::CAMELOT_CHANGE,
                   ActorChange{ActorDress(player), 0, static_cast<std::uint32_t>(player.gid), player.vip});
}

void leaveHub(Call& call, MapRoom& hub)
{
    if (hub.leave(call))
        tellRobots(call, hub, hub.size() + 1);
}

}

MapActor MapRoom::actorOf(Call& call, MapPoint place)
{
    const Lord& lord = call.mine<Lord>();
    call.require(!lord.name->empty());
    // The tutorial's plain sword is everybody's, so the client's word is taken for it.
    const AvatarLook look = avatarLookOf(lord, call.read<Carries>().wp != avatarLookOf(lord, false).wp);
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

// Who comes later finds him where the move ends.
void MapRoom::move(Call& call)
{
    MapActor& player = present(call);
    const auto points = call.read<Move>().pt;
    call.require(!points.empty());
    ActorMove push{.u = call.uid()};
    for (const auto& [x, y] : std::span(points).last(std::min(points.size(), mostPoints)))
        push.list.push_back(pointOf(call, x, y));
    static_cast<MapPoint&>(player) = push.list.back();
    tellOthers(call, types_.move, push);
}

bool MapRoom::leave(Call& call)
{
    if (players_.erase(call.uid()) == 0)
        return false;
    tellOthers(call, types_.leave, ActorLeave{.u = call.uid()});
    return true;
}

void addWalking(Actions& actions)
{
    using enum SOCKET_STP;
    const auto hub = std::make_shared<MapRoom>(MapRoom::Types{CAMELOT_ENTER, CAMELOT_MOVE, CAMELOT_LEAVE});
    actions.channel(CAMELOT_ENTER, {.frames = {{CAMELOT_ENTER, [hub](Call& call) { enterHub(call, *hub); }},
                                               {CAMELOT_MOVE, [hub](Call& call) { hub->move(call); }},
                                               {CAMELOT_CHANGE, [hub](Call& call) { changeLook(call, *hub); }}},
                                    .hangUp = [hub](Call& call) { leaveHub(call, *hub); }});
}

}
