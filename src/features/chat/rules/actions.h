#pragma once

#include "chat/rules/chat.h"
#include "session/rules/agreed.h"

// What is said and asked in the chat beside its own line.

namespace vq::action
{

inline constexpr Agreed<SendContent, ChatRecord> sayInChat{"ChatAction.sendContent"};
inline constexpr Agreed<ViewContent, ChatContents> viewChat{"ChatAction.viewContent"};
inline constexpr Agreed<SendSystemMessage> raiseNotice{"ChatAction.sendSystemMessage"};

}
