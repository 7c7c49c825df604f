/*
 * Turns a moment of the server's clock into a timer's delay: 100 at time 97 waits 3 seconds, 90
 * waits 0.
 */
#include "game/call_at.h"

namespace vq
{

void callAt(Game& game, Owner& waiting, double moment, std::function<void()> step)
{
    waiting.endTies();
    if (moment > 0)
        game.timers.performWithDelay(waiting, std::move(step), std::max(0.0, moment - game.serverTime.now()));
}

}
