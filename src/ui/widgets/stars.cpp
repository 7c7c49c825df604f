/*
 * Replaces the children of a group with a centred row or column of at most five stars.
 */
#include "ui/widgets/stars.h"

#include "scene/sprite.h"

namespace vq
{

void showStars(Node& group, int lit, int places)
{
    constexpr int most = 5;
    // Seven lit become 7 - 5 = 2 blue ones and three that are off.
    const bool again = lit > most;
    places = again ? most : std::clamp(std::max(lit, places), 0, most);
    lit -= again ? most : 0;
    group.removeAllChildren();
    const auto [width, height] = group.size();
    // A step is a fifth of the length however few there are; three stand at -1, 0 and 1 steps from
    // the middle.
    const Vec2 step = height > width ? Vec2{0, -height / most} : Vec2{width / most, 0};
    const float side = std::min(width, height);
    for (int i = 0; i < places; ++i)
        group.add<Sprite>(i >= lit ? "star_off"
                          : again  ? "star_blue"
                                   : "star")
            .size(side, side)
            .pos(Vec2{width / 2, height / 2} + step * (float(i) - float(places - 1) / 2));
}

}
