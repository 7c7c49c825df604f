#pragma once

#include "game/game.h"
#include "session/rules/agreed.h"

namespace vq
{

// Hears what the server says by itself. The step gets what a message tells in its "info", as a record.
template <class Told>
void onPush(ModuleBase& mgr, SOCKET_STP type, std::function<void(const Told& told)> step)
{
    mgr.game.broadcast.onData(mgr, int(type), [step = std::move(step)](const Value& message) {
        step(readWire<Told>(message.value("info", Value::object()), "info"));
    });
}

// The same for a message that stands in its feature's list.
template <class Told>
void onPush(ModuleBase& mgr, const AgreedPush<Told>& push,
            std::type_identity_t<std::function<void(const Told& told)>> step)
{
    mgr.game.broadcast.onData(mgr, int(push.type), [place = push.place, step = std::move(step)](const Value& message) {
        const Value told = place == inInfo ? message.value("info", Value::object()) : message;
        if constexpr (std::same_as<Told, NoAnswer>)
            step({});
        else
            step(readWire<Told>(told, "push"));
    });
}

}
