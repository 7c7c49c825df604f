#include "game/call_at.h"

#include <cmath>

namespace vq
{

void callAt(Game& game, Owner& owner, const std::string& timer, double moment, std::function<void()> step)
{
    constexpr double longest = 1e9;
    const int seconds = static_cast<int>(std::clamp(std::ceil(moment - game.serverTime.now()), 0.0, longest));
    game.timers.start(owner, timer, seconds, 1, [step = std::move(step)](const TimerEvent& tick) {
        if (tick.counts <= 0)
            step();
    });
}

}
