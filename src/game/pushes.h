#pragma once

#include "game/game.h"
#include "session/rules/agreed.h"

namespace vq
{

// Hears what the server says by itself. The step gets what a message tells, as a record.
template <class Told>
void onPush(ModuleBase& mgr, const AgreedPush<Told>& push,
            std::type_identity_t<std::function<void(const Told& told)>> step)
{
    mgr.game.broadcast.onData(mgr, int(push.type), [&mgr, place = push.place, step](const Value& message) {
        const Value told = place == inInfo ? message.value("info", Value::object()) : message;
        Told read{};
        if constexpr (!std::same_as<Told, NoAnswer>)
            read = readWire<Told>(told, "push");
        mgr.game.network.hear(mgr, readField(message, "time", 0.0), [step, read] { step(read); });
    });
}

}
