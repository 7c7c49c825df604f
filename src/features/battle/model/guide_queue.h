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

}
