#pragma once

#include <cstdint>

namespace vq
{

// The one clock that timers, countdowns, actions and sounds follow: seconds since the epoch, with a fraction. It moves
// once a frame, so everything within a frame sees the same time. Tests move it by hand.
class Clock
{
public:
    explicit Clock(double start = 0) : now_(start) {}

    double now() const { return now_; }
    void advance(double seconds) { now_ += seconds; }
    void set(double now) { now_ = now; }

    // What the machine's own clock says.
    static double wallTime();

private:
    double now_;
};

// The server's clock: how far it is ahead of the device's, as the last reply told.
class ServerTime
{
public:
    explicit ServerTime(const Clock& clock) : clock_(clock) {}

    void reset(double serverSeconds);
    // Before the first reset this is the device's own time.
    double now() const { return clock_.now() + ahead_; }
    // How far the server's time has come since the first reset.
    double difference() const { return known_ ? now() - origin_ : 0; }
    bool known() const { return known_; }

private:
    const Clock& clock_;
    double ahead_ = 0;
    double origin_ = 0;
    bool known_ = false;
};

}
