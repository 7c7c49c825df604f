#pragma once

#include "session/rules/agreed.h"

// What is said on a line of a feature's own: a socket that a player opens with a frame of a type that belongs to it. He
// speaks in JSON, and is answered in bytes (core/byte_record.h), but in the chat, which is JSON both ways. Each message
// stands once, in its feature's rules:
//
//     namespace vq::hub
//     {
//     inline constexpr auto line = SOCKET_STP::CAMELOT_ENTER;
//     inline constexpr LineFrame<line, HubArrival, CamelotEntered> enter{SOCKET_STP::CAMELOT_ENTER};
//     inline constexpr LinePush<line, ActorMove> actorMoves{SOCKET_STP::CAMELOT_MOVE};
//     }
//
//     session.say(hub::enter, {...});     // a manager: walking/model/map_session.h
//     session.on(*this, hub::actorMoves, [this](const ActorMove& move) { … });
//     actions.on(hub::enter, step);       // the server: CamelotEntered step(Call& call, const HubArrival& who)
//     call.push(uid, hub::actorMoves, {uid, points});

namespace vq
{

// What the server tells.
template <SOCKET_STP line, class What = NoAnswer>
struct LinePush {
    using Told = What;

    template <class Type>
    constexpr LinePush(Type its) : type(static_cast<std::uint8_t>(its))
    {
    }

    std::uint8_t type;
};

// What a player says, and what answers him under the same type.
template <SOCKET_STP line, class What = NoParams, class Answer = NoAnswer>
struct LineFrame : LinePush<line, Answer> {
    using Said = What;
    using LinePush<line, Answer>::LinePush;
};

// A message of JSON, whose fields stand beside its type.
template <class What>
Value frameOf(std::uint8_t type, const What& what)
{
    Value frame = writeRecord(what);
    frame["stp"] = type;
    return frame;
}

}
