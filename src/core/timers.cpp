/*
 * Keeps named timers and delayed calls against one clock and raises their events to the listeners
 * of each name. update() runs the timers that are due, then the delayed calls, and works out
 * nextDue_ again, before which it returns at once. A listener may stop, restart or free timers
 * while it is being told, so callers hold a timer by shared_ptr and look at `removed` and `starts`
 * afterwards. enterBackground() halts update() until enterForeground() has settled the absence.
 */
#include "core/timers.h"

#include "core/log.h"

#include <algorithm>
#include <cmath>

namespace vq
{

// One holder's part in a timer, with the listener that its start brought.
struct Timers::Holder final : Tie {
    Holder(Owner& holder, Timer& what) : Tie(holder), owner(&holder), timer(what) {}
    void ownerEnded() override;

    // Only compared by address, to find a holder's entry again.
    const Owner* owner;
    Timer& timer;
    // The listener is bound to this and not to the holder, so that it can be replaced while the
    // holder lives on.
    std::unique_ptr<Owner> listening = std::make_unique<Owner>();
};

struct Timers::Timer {
    Timer(Timers& all, std::string called) : home(all), name(std::move(called)) {}

    Timers& home;
    std::string name;
    int counts = 0;
    double interval = 1;
    double next = 0;
    double total = 0;
    int starts = 0; // tells a listener's restart from a timer that ran on
    bool keepAtEnd = false;
    // Set once and never taken back: a later start under the same name makes a new Timer.
    bool removed = false;
    std::vector<std::unique_ptr<Holder>> holders;

    void release(const Owner* holder)
    {
        auto found = std::find_if(holders.begin(), holders.end(), [&](const auto& h) { return h->owner == holder; });
        if (found == holders.end())
            return;
        // Leaves the list first and is destroyed last, since freeing its listener may end other
        // owners, which come back into this method.
        const std::unique_ptr<Holder> gone = std::move(*found);
        holders.erase(found);
        if (holders.empty())
            home.remove(*this);
    }
};

void Timers::Holder::ownerEnded()
{
    // This destroys the Holder itself when it is still listed, so nothing of it may be used
    // afterwards.
    timer.release(owner);
}

struct Timers::Delayed final : Tie {
    Delayed(Owner& owner, double when, std::function<void()> what) : Tie(owner), due(when), step(std::move(what)) {}
    ~Delayed() override { untie(); } // its owner may end with what the step holds
    // The entry stays in the queue until it is due, and update() then passes over its empty step.
    void ownerEnded() override { step = nullptr; }

    double due;
    std::function<void()> step;
};

Timers::Timers(const Clock& clock) : clock_(clock) {}
Timers::~Timers() = default;

std::shared_ptr<Timers::Timer> Timers::find(const std::string& name) const
{
    auto found = timers_.find(name);
    return found == timers_.end() ? nullptr : found->second;
}

void Timers::start(Owner& holder, const std::string& name, int counts, double interval, Listener listener, How how)
{
    // run() moves `next` on by the interval until it is past the clock, which would never end with
    // 0, and enterForeground() divides by it.
    require(interval > 0, "a timer needs an interval above 0");
    auto& place = timers_[name];
    if (!place)
        place = std::make_shared<Timer>(*this, name);
    const std::shared_ptr<Timer> timer = place;
    timer->counts = std::max(0, counts);
    timer->interval = interval;
    // Without counts the timer is due at once; otherwise the first tick comes a whole interval
    // from now.
    timer->next = clock_.now() + (counts > 0 ? interval : 0);
    timer->total = counts == forever ? 0 : timer->counts * interval;
    timer->keepAtEnd = how.keepAtEnd;
    ++timer->starts;
    nextDue_ = std::min(nextDue_, timer->next);

    auto held =
        std::find_if(timer->holders.begin(), timer->holders.end(), [&](const auto& h) { return h->owner == &holder; });
    if (held == timer->holders.end())
        held = timer->holders.insert(held, std::make_unique<Holder>(holder, *timer));
    if (listener) {
        // The listeners of before go last: with what they hold, other holders may go.
        std::vector<std::unique_ptr<Owner>> before;
        // All holders give up their listeners, not just this one, so a timer has at most one that
        // came with a start.
        for (const auto& each : timer->holders)
            before.push_back(std::exchange(each->listening, std::make_unique<Owner>()));
        listeners_[name].bind(*(*held)->listening, std::move(listener));
    }
    if (how.fireNow)
        tell(name, timer.get(), timer->counts, 0);
}

void Timers::listen(Owner& owner, const std::string& name, Listener listener)
{
    listeners_[name].bind(owner, std::move(listener));
}

void Timers::stop(const std::string& name)
{
    if (auto timer = find(name))
        remove(*timer);
}

void Timers::stop(const std::string& name, const Owner& holder)
{
    if (auto timer = find(name))
        timer->release(&holder);
}

void Timers::remove(Timer& timer)
{
    timer.removed = true;
    auto found = timers_.find(timer.name);
    // The name may belong to a newer timer by now, which must stay.
    if (found == timers_.end() || found->second.get() != &timer)
        return;
    // Map and list are emptied before the holders are destroyed: owners that end with them then
    // find nothing to release, and `gone` keeps the Timer alive meanwhile.
    const std::shared_ptr<Timer> gone = std::move(found->second);
    timers_.erase(found);
    std::exchange(gone->holders, {});
}

void Timers::setCountDown(const std::string& name, int counts)
{
    reset(name, counts, nullptr);
}
void Timers::setCountDown(const std::string& name, int counts, double untilTick)
{
    reset(name, counts, &untilTick);
}

void Timers::reset(const std::string& name, int counts, const double* untilTick)
{
    counts = std::max(0, counts);
    auto timer = find(name);
    if (timer) {
        timer->counts = counts;
        ++timer->starts;
        // Without a new moment the interval under way runs on, and only the counts change.
        if (untilTick)
            timer->next = clock_.now() + *untilTick;
        nextDue_ = std::min(nextDue_, timer->next);
    }
    if (counts > 0)
        return;
    const int starts = timer ? timer->starts : 0;
    // Listeners hear of the end even when no timer has this name.
    tell(name, timer.get(), counts, 0);
    // A listener that started the timer again has raised `starts`, and its new run must not be
    // removed.
    if (timer && timer->starts == starts)
        remove(*timer);
}

CountDown Timers::getCountDown(const std::string& name) const
{
    auto timer = find(name);
    return timer ? CountDown{timer->counts, timer->next - clock_.now()} : CountDown{};
}

void Timers::setTotalCount(const std::string& name, double total)
{
    if (auto timer = find(name))
        timer->total = total;
}

double Timers::getTotalCount(const std::string& name) const
{
    auto timer = find(name);
    return timer ? timer->total : 0;
}

void Timers::performWithDelay(Owner& owner, std::function<void()> step, double seconds)
{
    delayed_.push_back(std::make_unique<Delayed>(owner, clock_.now() + seconds, std::move(step)));
    nextDue_ = std::min(nextDue_, delayed_.back()->due);
}

void Timers::tell(const std::string& name, const Timer* timer, int counts, double elapsed)
{
    if (auto found = listeners_.find(name); found != listeners_.end())
        found->second.raise(TimerEvent{name, counts, timer ? timer->total : 0, elapsed});
}

// Tells every interval that has passed, and the end. A listener may stop the timer or start it again at any point.
void Timers::run(Timer& timer)
{
    while (!timer.removed && timer.next <= clock_.now()) {
        // Moved on before anyone is told, so that a listener's new moment isn't overwritten. It
        // counts from the planned moment, not from now: a late update doesn't shift the rhythm,
        // and 3.5 s after the start a timer of 1 s has told three ticks.
        timer.next += timer.interval;
        const int starts = timer.starts;
        if (timer.counts > 0) {
            // Takes off 1, or 0 for a timer that runs forever.
            timer.counts -= timer.counts != forever;
            tell(timer.name, &timer, timer.counts, 1);
        }
        if (timer.removed || timer.starts != starts || timer.counts > 0)
            continue;
        // The last tick has already told a count of 0 with 1 elapsed; this second event, with 0
        // elapsed, marks the end.
        tell(timer.name, &timer, 0, 0);
        if (!timer.keepAtEnd && timer.starts == starts)
            remove(timer);
    }
}

void Timers::update()
{
    const double now = clock_.now();
    if (now < nextDue_ || paused_)
        return;

    // A copy, as listeners may change the map; what they start waits for a later update.
    std::vector<std::shared_ptr<Timer>> due;
    for (const auto& [name, timer] : timers_)
        if (timer->next <= now)
            due.push_back(timer);
    for (const auto& timer : due)
        run(*timer);

    // Taken out of the queue before any runs, because a step may add further calls. Both the
    // partition and the sort are stable, so calls due at the same moment run in the order they
    // were added.
    std::vector<std::unique_ptr<Delayed>> calls;
    auto later = std::stable_partition(delayed_.begin(), delayed_.end(), [&](const auto& d) { return d->due > now; });
    calls.assign(std::make_move_iterator(later), std::make_move_iterator(delayed_.end()));
    delayed_.erase(later, delayed_.end());
    std::stable_sort(calls.begin(), calls.end(), [](const auto& a, const auto& b) { return a->due < b->due; });
    for (const auto& call : calls)
        if (const auto step = std::move(call->step))
            guard("delayed call", step);

    // Worked out afresh at the end, when listeners and steps have made their changes.
    nextDue_ = std::numeric_limits<double>::max();
    for (const auto& [name, timer] : timers_)
        nextDue_ = std::min(nextDue_, timer->next);
    for (const auto& call : delayed_)
        nextDue_ = std::min(nextDue_, call->due);
}

void Timers::enterBackground()
{
    // A second call keeps the first moment of leaving.
    if (!std::exchange(paused_, true))
        leftAt_ = clock_.now();
}

bool Timers::enterForeground()
{
    if (!std::exchange(paused_, false))
        return true;
    const double away = clock_.now() - leftAt_;
    if (away >= restartTime && !ignoreForeground_) {
        printInfo("away for {:.0f} s: the game starts anew", away);
        return false;
    }
    // Any return that goes on uses the exemption up, even a short one.
    ignoreForeground_ = false;

    // Each timer drops the counts that the absence covered, a part of an interval counting as a whole one, and tells of
    // the absence once instead of tick by tick. One that was started meanwhile has missed only what came after.
    // Less than an interval is left to the next update, and no timer ends before its time.
    const auto timers = timers_;
    for (const auto& [name, timer] : timers) {
        const double missed = clock_.now() - std::max(leftAt_, timer->next - timer->interval);
        if (timer->removed || missed < timer->interval)
            continue;
        // With an interval of 10, 5 counts and the next tick at 104, a player away from 100 to 125
        // missed 25 s. That covers 3 counts, so 2 are left and the next tick is due in 9 s, at
        // 134.
        const int covered = static_cast<int>(std::ceil(missed / timer->interval));
        const auto untilTick = [&](int dropped) { return timer->next + dropped * timer->interval - clock_.now(); };
        // Asks whether the last tick still lies ahead. If so, at least one count stays, although
        // rounding up may have covered them all; if not, all are dropped and setCountDown() ends
        // the timer.
        const bool runsOn = untilTick(timer->counts - 1) > 0;
        const int dropped = runsOn ? std::min(covered, timer->counts - 1) : timer->counts;
        const int left = timer->counts == forever ? forever : timer->counts - dropped;
        setCountDown(name, left, untilTick(dropped));
        // A timer that ended has told its listeners so already, and gets no event for the absence.
        if (!timer->removed)
            tell(name, timer.get(), left, missed);
    }
    return true;
}

}
