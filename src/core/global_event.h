#pragma once

#include "core/holds.h"
#include "core/signal.h"
#include "core/value.h"

#include <map>
#include <string>

namespace vq
{

// Something that happened and that other features may care about: a building finished, a view opened.
struct Event {
    std::string name;
    Value fields = Value::object();

    // What the sender wrote under a name, or the fallback when it is absent or of another kind.
    template <class T>
    T get(std::string_view field, T fallback = {}) const
    {
        auto found = fields.find(field);
        try {
            return found == fields.end() ? fallback : found->template get<T>();
        } catch (const Value::exception&) {
            return fallback;
        }
    }
};

// An event on its way to one listener, who may make the sender wait or ask to hear no more of this name.
class TaskEvent
{
public:
    const Event& event;

    // The sender goes on once the last hold taken of this event has ended.
    [[nodiscard]] Hold wait() const { return wait_; }
    void removeMe() const { listeners_.dropCaller(); }

private:
    friend class GlobalEvent;
    using Listeners = Signal<const TaskEvent&>;
    TaskEvent(const Event& what, const Hold& hold, const Listeners& all) : event(what), wait_(hold), listeners_(all) {}

    const Hold& wait_;
    const Listeners& listeners_;
};

// The game's event bus. Features tell what happened; the guide, the red dots, the tasks and the overlay listen.
class GlobalEvent
{
public:
    using Listener = std::function<void(const TaskEvent&)>;

    void addTaskListener(Owner& owner, const std::string& name, Listener listener, int priority = 1);

    // Calls the listeners now.
    void dispatchEvent(const Event& event) const { dispatch(event, {}); }
    // The same for a sender who waits: `done` follows at once, or when the last listener that asked for time has
    // finished or gone.
    void dispatchTaskEvent(Owner& sender, const Event& event, std::function<void()> done) const;

    // Whether anybody listens: if not, a sender needn't work out the fields.
    bool hasEvent(const std::string& name) const;

    // One log line a name and one for the whole, for the developer console.
    void getEventInfo() const;

private:
    void dispatch(const Event& event, const Hold& wait) const;

    std::map<std::string, TaskEvent::Listeners> listeners_;
};

}
