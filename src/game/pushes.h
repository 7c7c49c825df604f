#pragma once

#include "game/game.h"
#include "session/rules/agreed.h"

namespace vq
{

// Hears what the server says by itself. The step gets what a message tells, as a record, and the moment of which it
// tells, on the server's clock.
template <class Told>
void onDatedPush(ModuleBase& mgr, const AgreedPush<Told>& push,
                 std::type_identity_t<std::function<void(const Told& told, double time)>> step)
{
    mgr.game.broadcast.onData(mgr, int(push.type), [&mgr, place = push.place, step](const Value& message) {
        const Value told = place == inInfo ? message.value("info", Value::object()) : message;
        Told read{};
        if constexpr (!std::same_as<Told, NoAnswer>)
            read = readWire<Told>(told, "push");
        const auto time = readField(message, "time", 0.0);
        mgr.game.network.hear(mgr, time, [step, read, time] { step(read, time); });
    });
}

template <class Told>
void onPush(ModuleBase& mgr, const AgreedPush<Told>& push,
            std::type_identity_t<std::function<void(const Told& told)>> step)
{
    onDatedPush(mgr, push, [step = std::move(step)](const Told& told, double) { step(told); });
}

}
