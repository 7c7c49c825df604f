#pragma once

#include "core/byte_record.h"
#include "lord/rules/lord.h"
#include "session/rules/line.h"
#include "walking/rules/walk_grid.h"

// What is said on the line of a walking map: first what all maps share, then the hub's own. Positions are net pixels in
// the hub, and cells on the other maps.

namespace vq
{

// How an avatar is dressed; 0 is none.
struct AvatarLook {
    int c = 1001; // clothes
    int m = 0;    // mount
    int w = 0;    // wings
    int wp = 0;   // weapon
    friend bool operator==(const AvatarLook&, const AvatarLook&) = default;

    static void fields(auto& f)
    {
        f("c", &AvatarLook::c);
        f("m", &AvatarLook::m);
        f("w", &AvatarLook::w);
        f("wp", &AvatarLook::wp);
    }
};

// Until the tutorial is over a lord carries the plain sword that his figure begins with.
inline AvatarLook avatarLookOf(const Lord& lord, bool guideOver)
{
    const LordLook worn = lookOf(lord);
    const std::string& mount = lord.mount; // "MT1_3" is number 3
    const std::size_t cut = mount.find('_');
    return {.c = worn.clothes,
            .m = cut == std::string::npos ? 0 : std::atoi(mount.c_str() + cut + 1),
            .w = worn.wing,
            .wp = guideOver ? worn.sword : worn.figure() * 1000 + 100};
}

struct MapPoint {
    std::uint16_t x = 0, y = 0;

    static void fields(auto& f)
    {
        f("x", &MapPoint::x);
        f("y", &MapPoint::y);
    }
};

// Who somebody is and what he wears.
struct ActorDress {
    std::string u;
    std::uint16_t m = 0, p = 0, w = 0, c = 0, wp = 0; // nobody reads `p`
    std::string n, g;                                 // his name and his guild's

    AvatarLook look() const { return {.c = c, .m = m, .w = w, .wp = wp}; }

    static void fields(auto& f)
    {
        f("u", &ActorDress::u, mini);
        f("m", &ActorDress::m);
        f("p", &ActorDress::p);
        f("w", &ActorDress::w);
        f("c", &ActorDress::c);
        f("wp", &ActorDress::wp);
        f("n", &ActorDress::n, mini);
        f("g", &ActorDress::g, mini);
    }
};

// A player on a map.
struct MapActor : MapPoint, ActorDress {
    std::string title;
    std::int32_t gid = 0;
    std::uint8_t vip = 0;

    static void fields(auto& f)
    {
        MapPoint::fields(f);
        ActorDress::fields(f);
        f("title", &MapActor::title, mini);
        f("gid", &MapActor::gid);
        f("vip", &MapActor::vip);
    }
};

struct ActorMove {
    std::string u;
    std::vector<MapPoint> list;

    static void fields(auto& f)
    {
        f("u", &ActorMove::u, mini);
        f("list", &ActorMove::list, mini);
    }
};

struct ActorLeave {
    std::string u;
    static void fields(auto& f) { f("u", &ActorLeave::u, mini); }
};

// ---- What a player says

// Who enters a map: the program that he plays with, and his uid. Servers that know his token need neither.
struct MapEntry {
    Value a;
    std::string u;

    static void fields(auto& f)
    {
        f("a", &MapEntry::a);
        f("u", &MapEntry::u);
    }
};

// Where he goes, turn by turn.
struct Steps {
    std::vector<std::array<int, 2>> pt;

    Steps() = default;
    explicit Steps(const std::vector<Pixel>& points)
    {
        for (const Pixel point : points)
            pt.push_back({int(point.x), int(point.y)});
    }
    static void fields(auto& f) { f("pt", &Steps::pt, needed); }
};

// ---- The hub

// Every frame tells the hub's own number, the program and its zone.
struct HubFrame {
    int ct = 101;
    Value a, z;

    static void fields(auto& f)
    {
        f("ct", &HubFrame::ct);
        f("a", &HubFrame::a);
        f("z", &HubFrame::z);
    }
};

struct HubWalk : HubFrame, Steps {
    static void fields(auto& f)
    {
        HubFrame::fields(f);
        Steps::fields(f);
    }
};

// How he looks, and what stands above his head.
struct HubDress : HubFrame, AvatarLook {
    std::string n, g; // his name and his guild's
    int vip = 0;

    static void fields(auto& f)
    {
        HubFrame::fields(f);
        AvatarLook::fields(f);
        f("n", &HubDress::n);
        f("g", &HubDress::g);
        f("vip", &HubDress::vip);
    }
};

struct HubArrival : HubDress {
    int ver = 1;
    std::string u, title;
    int x = 0, y = 0, lv = 0;
    std::int64_t gid = 0;

    static void fields(auto& f)
    {
        HubDress::fields(f);
        f("ver", &HubArrival::ver);
        f("u", &HubArrival::u);
        f("title", &HubArrival::title);
        f("x", &HubArrival::x, needed);
        f("y", &HubArrival::y, needed);
        f("lv", &HubArrival::lv);
        f("gid", &HubArrival::gid);
    }
};

struct HubChange : HubDress {
    int p = 0; // nobody reads it

    static void fields(auto& f)
    {
        HubDress::fields(f);
        f("p", &HubChange::p);
    }
};

struct ActorChange : ActorDress {
    std::uint32_t gid = 0;
    std::uint8_t vip = 0;

    static void fields(auto& f)
    {
        ActorDress::fields(f);
        f("gid", &ActorChange::gid);
        f("vip", &ActorChange::vip);
    }
};

// How many robots stroll in the hub: `robotMinNum` at once, then more of them little by little up to `robotMaxNum`.
struct RobotNum {
    std::uint16_t robotMinNum = 0, robotMaxNum = 0;

    static void fields(auto& f)
    {
        f("robotMinNum", &RobotNum::robotMinNum);
        f("robotMaxNum", &RobotNum::robotMaxNum);
    }
};

struct CamelotEntered {
    std::vector<MapActor> list; // who is there already
    RobotNum robots;

    static void fields(auto& f)
    {
        f("list", &CamelotEntered::list);
        f("robots", &CamelotEntered::robots);
    }
};

}

namespace vq::hub
{

inline constexpr auto line = SOCKET_STP::CAMELOT_ENTER;

inline constexpr LineFrame<line, HubArrival, CamelotEntered> enter{SOCKET_STP::CAMELOT_ENTER};
inline constexpr LineFrame<line, HubWalk> walk{SOCKET_STP::CAMELOT_MOVE};
inline constexpr LineFrame<line, HubChange> change{SOCKET_STP::CAMELOT_CHANGE};

inline constexpr LinePush<line, MapActor> actorEnters{SOCKET_STP::CAMELOT_ACTOR_ENTER};
inline constexpr LinePush<line, ActorMove> actorMoves{SOCKET_STP::CAMELOT_MOVE};
inline constexpr LinePush<line, ActorLeave> actorLeaves{SOCKET_STP::CAMELOT_LEAVE};
inline constexpr LinePush<line, ActorChange> actorChanges{SOCKET_STP::CAMELOT_CHANGE};
inline constexpr LinePush<line, RobotNum> robots{SOCKET_STP::CAMELOT_ROBOT_NUM};

}
