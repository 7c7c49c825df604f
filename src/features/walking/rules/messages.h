#pragma once

#include "core/byte_record.h"
#include "lord/rules/lord.h"

// What the socket of a walking map tells about the players on it. Positions are net pixels in the hub, and cells on the
// other maps.

namespace vq
{

// How an avatar is dressed; 0 is none.
struct AvatarLook {
    int c = 1001; // clothes
    int m = 0;    // mount
    int w = 0;    // wings
    int wp = 0;   // weapon
    friend bool operator==(const AvatarLook&, const AvatarLook&) = default;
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

struct ActorEnter {
    std::uint8_t stp = 0;
    MapActor player;

    static void fields(auto& f)
    {
        f("stp", &ActorEnter::stp);
        f("player", &ActorEnter::player);
    }
};

struct ActorMove {
    std::uint8_t stp = 0;
    std::string u;
    std::vector<MapPoint> list;

    static void fields(auto& f)
    {
        f("stp", &ActorMove::stp);
        f("u", &ActorMove::u, mini);
        f("list", &ActorMove::list, mini);
    }
};

struct ActorLeave {
    std::uint8_t stp = 0;
    std::string u;

    static void fields(auto& f)
    {
        f("stp", &ActorLeave::stp);
        f("u", &ActorLeave::u, mini);
    }
};

struct ActorChange : ActorDress {
    std::uint8_t stp = 0;
    std::uint32_t gid = 0;
    std::uint8_t vip = 0;

    static void fields(auto& f)
    {
        f("stp", &ActorChange::stp);
        ActorDress::fields(f);
        f("gid", &ActorChange::gid);
        f("vip", &ActorChange::vip);
    }
};

// ---- The hub's own

// How many robots stroll there: so many at once, and no more than so many in time.
struct RobotNum {
    std::uint8_t stp = 0;
    std::uint16_t robotMinNum = 0, robotMaxNum = 0;

    static void fields(auto& f)
    {
        f("stp", &RobotNum::stp);
        f("robotMinNum", &RobotNum::robotMinNum);
        f("robotMaxNum", &RobotNum::robotMaxNum);
    }
};

// The answer to an entry.
struct CamelotEntered : RobotNum {
    std::vector<MapActor> list; // who is there already

    static void fields(auto& f)
    {
        f("stp", &CamelotEntered::stp);
        f("list", &CamelotEntered::list);
        f("robotMinNum", &CamelotEntered::robotMinNum);
        f("robotMaxNum", &CamelotEntered::robotMaxNum);
    }
};

}
