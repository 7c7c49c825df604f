#include "core/clock.h"

#include <chrono>

namespace vq
{

double Clock::wallTime()
{
    return std::chrono::duration<double>(std::chrono::system_clock::now().time_since_epoch()).count();
}

void ServerTime::reset(double serverSeconds)
{
    ahead_ = serverSeconds - clock_.now();
    if (!known_)
        origin_ = serverSeconds;
    known_ = true;
}

}
