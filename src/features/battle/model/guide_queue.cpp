/*
 * Serves the guide's entries one by one, pausing the run from the first until the line is empty; a
 * separate hold follows the guide's own pause event, so the battle can rest for either.
 */
#include "battle/model/guide_queue.h"

#include "core/errors.h"

namespace vq
{

BattleGuideQueue::BattleGuideQueue(GlobalEvent& events, BattleRun& run) : events_(events), run_(run)
{
    events.addTaskListener(*this, BATTLE_PAUSE_EVENT, [this](const TaskEvent& told) {
        forEvent_ = told.event.get<bool>("pause") ? run_.pause() : Hold();
    });
}

void BattleGuideQueue::guideDispatchEvent(Event event)
{
    if (events_.hasEvent(event.name))
        add([this, event = std::move(event)](Hold turn) {
            events_.dispatchTaskEvent(*this, event, [turn]() mutable { turn.release(); });
        });
}

void BattleGuideQueue::add(Entry entry)
{
    entries_.push_back(std::move(entry));
    // Another entry is already in front then, and the end of its turn leads on to this one through
    // runFirst().
    if (entries_.size() > 1)
        return;
    forEntries_ = run_.pause();
    runFirst();
}

void BattleGuideQueue::runFirst()
{
    const Hold turn([self = Weak<BattleGuideQueue>(this)] {
        if (!self)
            return;
        self->entries_.pop_front();
        self->entries_.empty() ? self->forEntries_.release() : self->runFirst();
    });
    guard("guide in a battle", [&] { entries_.front()(turn); });
}

}
