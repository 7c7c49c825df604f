/*
 * Ties each chat request and push to the types it carries: talking, reading and raising notices
 * are named actions, while login, beats and pushed messages go by codes over the chat's line.
 */
#pragma once

#include "chat/rules/chat.h"
#include "session/rules/line.h"

// What is said and asked in the chat, and over its own line.

namespace vq::action
{

inline constexpr Agreed<SendContent, ChatRecord> sayInChat{"ChatAction.sendContent"};
inline constexpr AgreedView<ViewContent, ChatContents> viewChat{"ChatAction.viewContent"};
inline constexpr Agreed<SendSystemMessage> raiseNotice{"ChatAction.sendSystemMessage"};

}

namespace vq::chat
{

// The frames and pushes below all take it, which keeps them on one line.
inline constexpr auto line = SOCKET_STP::CHAT_LOGIN;

inline constexpr LineFrame<line, ChatLogin, ChatWelcome> login{SOCKET_STP::CHAT_LOGIN};
inline constexpr LineFrame<line, ChatBeat, ChatEcho> beat{SOCKET_STP::CHAT_HEART_BEAT};

inline constexpr LinePush<line, ChatRecord> message{SOCKET_STP::CHAT_MSG};
inline constexpr LinePush<line, ChatNews> notices{SOCKET_STP::CHAT_SYS_MSG};

}
