#pragma once

#include "core/record.h"

// Who stands in the hub, and who strolls there. Places count from the map's left top, as on the wire.

namespace vq
{

struct NetPoint {
    float x = 0, y = 0;
    static void fields(auto& f) { f("x", &NetPoint::x, needed), f("y", &NetPoint::y, needed); }
};

// One of the town's people, under his id.
struct NpcRow {
    static constexpr auto table = "npc";
    static constexpr int hub = 1;

    int castle = 0; // the map that he stands on
    std::string model;
    int title = 0; // of the text "npc_title_"; 0 for none
    NetPoint pos;
    std::string funtion; // the feature that his dialog leads to, by its key in the unlock table

    static void fields(auto& f)
    {
        f("castle", &NpcRow::castle, needed), f("model", &NpcRow::model, needed), f("title", &NpcRow::title);
        f("pos", &NpcRow::pos, needed), f("funtion", &NpcRow::funtion);
    }
};

inline constexpr int dungeonNpc = 10012, arenaNpc = 10014;

// How a robot is dressed. A throw of 1 to 100 picks the look with rate_min < throw <= rate_max.
struct RobotLook {
    static constexpr auto table = "lord_robot_mb";

    int c = 0, m = 0, w = 0, wp = 0;
    std::string title;
    int rate_min = 0, rate_max = 0;

    static void fields(auto& f)
    {
        f("c", &RobotLook::c, needed), f("m", &RobotLook::m), f("w", &RobotLook::w), f("wp", &RobotLook::wp);
        f("title", &RobotLook::title), f("rate_min", &RobotLook::rate_min), f("rate_max", &RobotLook::rate_max);
    }
};

}
