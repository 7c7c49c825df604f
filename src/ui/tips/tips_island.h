#pragma once

#include "ui/tips/tips.h"

namespace vq
{

// One of the player's own points on the resource island.
struct QECommonToolTips {
    std::string flag = "G"; // the letter of what it yields
    int lv = 1;
    std::string product; // how much in an hour
};
void explain(QEIconTips& tips, const QECommonToolTips& point);

// Its card stands above the finger that holds the point, until the map closes it.
QEIconTips& showResourceTips(Node& map, Vec2 finger, const QECommonToolTips& point);

}
