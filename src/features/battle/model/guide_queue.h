#pragma once

#include "battle/model/battle_run.h"
#include "core/global_event.h"

namespace vq
{

// What the guide sends around its dialogs and camera moves, with the field "pause".
inline constexpr const char* BATTLE_PAUSE_EVENT = "BATTLE_PAUSE_EVENT";

// Lets the guide have its say in a battle: what it is told waits in line, and the battle rests until it has dealt with
// all of it.
class BattleGuideQueue final : public Owner
{
public:
    // Whoever needs time keeps the hold.
    using Entry = std::function<void(Hold turn)>;

    BattleGuideQueue(GlobalEvent& events, BattleRun& run);
    ~BattleGuideQueue() { end(); }

    // Nothing is queued when nobody listens.
    void guideDispatchEvent(Event event);
    void add(Entry entry);

private:
    void runFirst();

    GlobalEvent& events_;
    BattleRun& run_;
    std::deque<Entry> entries_;
    Hold forEntries_, forEvent_;
};

// A battle on the screen, as the guide's steps know it.
class BattleTimer
{
public:
    // It rests for `step` after so many seconds of its own time, for as long as that keeps the hold.
    virtual void waitTime(double seconds, BattleGuideQueue::Entry step) = 0;

protected:
    ~BattleTimer() = default;
};

}
