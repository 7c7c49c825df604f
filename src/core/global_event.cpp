/*
 * Keeps the listeners by event name and calls them during the dispatch. A sender who waits has its
 * `done` wrapped in a Hold, which listeners can copy from the TaskEvent to put off the end.
 */
#include "core/global_event.h"

#include "core/log.h"

namespace vq
{

void GlobalEvent::addTaskListener(Owner& owner, const std::string& name, Listener listener, int priority)
{
    listeners_[name].bind(owner, std::move(listener), priority);
}

// With no listeners `done` still runs, as the temporary Hold ends with this statement. If the
// sender is gone by the end, `done` is dropped.
void GlobalEvent::dispatchTaskEvent(Owner& sender, const Event& event, std::function<void()> done) const
{
    // Our own share of the hold keeps a listener that finishes at once from ending the wait before the others are
    // asked.
    dispatch(event, Hold([sender = Weak<Owner>(sender), done = std::move(done)] {
                 if (sender)
                     done();
             }));
}

void GlobalEvent::dispatch(const Event& event, const Hold& wait) const
{
    if (auto found = listeners_.find(event.name); found != listeners_.end())
        found->second.raise(TaskEvent(event, wait, found->second));
}

bool GlobalEvent::hasEvent(const std::string& name) const
{
    // A name keeps its entry after its listeners have left, so finding it isn't enough.
    auto found = listeners_.find(name);
    return found != listeners_.end() && !found->second.empty();
}

void GlobalEvent::getEventInfo() const
{
    int names = 0;
    int handles = 0;
    for (const auto& [name, listeners] : listeners_) {
        if (listeners.empty())
            continue;
        printInfo("{} have {} handle", name, listeners.size());
        ++names;
        handles += listeners.size();
    }
    printInfo("TaskListener info eventCount = {}, handleCount = {}", names, handles);
}

}
