#pragma once

#include "core/clock.h"
#include "core/signal.h"

#include <limits>
#include <map>
#include <memory>
#include <string>
#include <vector>

namespace vq
{

// What a timer tells: after every interval, once more when it has run out, and once for a whole absence of the player.
struct TimerEvent {
    const std::string& name;
    int counts;     // intervals left; Timers::forever for a timer that never runs out
    double total;   // counts times interval at the start, or what setTotalCount said
    double elapsed; // 1 for a tick, the seconds away for a catch-up, 0 for the first and the last event
};

struct CountDown {
    int counts = 0;
    double untilTick = 0;
};

// All countdowns and periodic steps of the game, by name. Several holders may start and watch one timer; it ends when
// it has run out, when it is stopped, or with its last holder. Ticks and counts follow one clock.
class Timers
{
public:
    using Listener = std::function<void(const TimerEvent&)>;

    static constexpr int forever = std::numeric_limits<int>::max();
    // A player who was away this long finds the game started anew.
    static constexpr double restartTime = 600;

    struct How {
        bool fireNow = false;   // one event at once, before any time has passed
        bool keepAtEnd = false; // stays at a count of 0 and tells so every interval, until it is started again
    };

    explicit Timers(const Clock& clock);
    ~Timers();

    // Starts the timer, or starts it again with new counts; without any it ends with the next update. The listener
    // replaces the one of the start before.
    void start(Owner& holder, const std::string& name, int counts, double interval, Listener listener, How how);
    void start(Owner& holder, const std::string& name, int counts, double interval, Listener listener = {})
    {
        start(holder, name, counts, interval, std::move(listener), How());
    }
    // A further listener for a name, whether or not the timer runs.
    void listen(Owner& owner, const std::string& name, Listener listener);

    void stop(const std::string& name);
    // Takes one holder's part in a timer back; the last one ends it.
    void stop(const std::string& name, const Owner& holder);

    // New counts from now on. Counts of 0 or less tell the listeners at once and end the timer.
    void setCountDown(const std::string& name, int counts);
    void setCountDown(const std::string& name, int counts, double untilTick);
    CountDown getCountDown(const std::string& name) const;
    void setTotalCount(const std::string& name, double total);
    double getTotalCount(const std::string& name) const;

    // Calls once, after a delay.
    void performWithDelay(Owner& owner, std::function<void()> step, double seconds);

    void update();

    void enterBackground();
    // False when the player was away so long that the game has to start anew.
    [[nodiscard]] bool enterForeground();
    // For a payment that leads out of the game: the next return never starts it anew.
    void ignoreForeground() { ignoreForeground_ = true; }
    bool isPaused() const { return paused_; }

private:
    struct Timer;
    struct Holder;
    struct Delayed;

    void tell(const std::string& name, const Timer* timer, int counts, double elapsed);
    void run(Timer& timer);
    void reset(const std::string& name, int counts, const double* untilTick);
    void remove(Timer& timer);
    std::shared_ptr<Timer> find(const std::string& name) const;

    const Clock& clock_;
    std::map<std::string, std::shared_ptr<Timer>> timers_;
    std::map<std::string, Signal<const TimerEvent&>> listeners_;
    std::vector<std::unique_ptr<Delayed>> delayed_;
    double nextDue_ = 0; // nothing happens before this
    double leftAt_ = 0;
    bool paused_ = false;
    bool ignoreForeground_ = false;
};

}
