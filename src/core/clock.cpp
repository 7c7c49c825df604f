#include "core/clock.h"

#include <chrono>
#include <cmath>

namespace vq
{

double Clock::wallTime()
{
    return std::chrono::duration<double>(std::chrono::system_clock::now().time_since_epoch()).count();
}

void ServerTime::reset(double serverSeconds)
{
    // Replies tell whole seconds. A clock that shows the same one goes on, or countdowns would stumble at each reply.
    if (known_ && std::floor(now()) == serverSeconds)
        return;
    ahead_ = serverSeconds - clock_.now();
    if (!known_)
        origin_ = serverSeconds;
    known_ = true;
}

}
