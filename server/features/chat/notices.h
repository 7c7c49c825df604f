#pragma once

#include "chat/rules/actions.h"
#include "server/engine/actions.h"

// News that everybody hears, or a whole guild: it stands in the chat, and the greatest of it runs through the marquee.
// What it says and where its link leads are rows of f_system_notice; docs/chat.md tells how to add one.

namespace vq::server
{

struct Notice {
    SYSTEM_MSG_TYPE type;
    int id = 0;                     // its row, where the kind has several; 0 is the first
    Value fields = Value::object(); // what the text speaks of, such as {"hero": "H12"}
    std::int64_t gid = 0;           // only this guild hears of it
};

// The call stands for the lord of whom it tells; his name is filled in.
//
//     raiseNotice(call, {.type = SYSTEM_MSG_TYPE::GAIN_EPIC_HERO, .fields = {{"hero", id}}});
void raiseNotice(Call& call, const Notice& notice);

// The same for what grows: only when he has just come to a row's `condition`.
//
//     raiseReached(call, SYSTEM_MSG_TYPE::CITY_UP_LV, level - 1, level);
void raiseReached(Call& call, SYSTEM_MSG_TYPE type, std::int64_t before, std::int64_t now,
                  Value fields = Value::object());

// What a lord's message may call others to, beside its words: a gift to share, a box to help with. The feature that
// owns it looks what is really there and says it, or refuses:
//
//     (*actions.common<ChatCalls>())[SYSTEM_MSG_TYPE::GRAB_SHARE_GIFT] = [](Call& call, const Value& asked) { … };
using ChatCalls = std::map<SYSTEM_MSG_TYPE, std::function<Value(Call&, const Value& asked)>>;

// What begins or ends at its hour, without anybody's deed. While somebody is in the chat, each of these looks twice a
// minute whether there is such news; the call stands for one who listens.
struct ChatRounds : std::vector<Actions::Handler> {
};

}
