/*
 * Fills a resource point's card at a fixed width of 230 and opens it at the finger's place moved
 * left by half that width, 115, and up by 181.
 */
#include "ui/tips/tips_island.h"

namespace vq
{

namespace
{

constexpr float width = 230;
constexpr float topAboveFinger = 181;

}

void explain(QEIconTips& tips, const QECommonToolTips& point)
{
    tips.setTipWidth(width);
    tips.title("island_IS_" + point.flag, "blue");
    tips.text(fmt::format("LV.{}", point.lv), "orange");
    tips.value("castle_yield2", fmt::format("<a img={}_28_28></a> {}", point.flag, point.product));
}

QEIconTips& showResourceTips(Node& map, Vec2 finger, const QECommonToolTips& point)
{
    return showTips(map, point, {.bolClick = true, .at = finger + Vec2{-width / 2, topAboveFinger}});
}

}
