/*
 * Stops touches from the start and, after half a second, fades in a spinner on a dark disc in the
 * middle of the given screen size.
 */
#include "ui/windows/loading.h"

#include "scene/shapes.h"
#include "scene/sprite.h"

namespace vq
{

QELoading::QELoading(Size screen)
{
    constexpr double patience = 0.5, turn = 1.2;

    anchor(0, 0).size(screen);
    stopTouches();
    performWithDelay(
        [this, screen] {
            Node& sign = add<Node>().pos(screen.width / 2, screen.height / 2).opacity(0);
            sign.add<Disc>(52, rgb(0x170804)).opacity(120);
            sign.add<Sprite>("spinner").run(forever(rotateBy(turn, 360)));
            sign.run(fadeIn(0.2));
        },
        patience);
}

}
