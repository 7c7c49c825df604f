#pragma once

#include <cstdint>

namespace vq
{

// The types of all messages on the game's sockets. Client and server are built from this one list.
enum class SOCKET_STP : std::uint8_t {
    LOGIN = 1, // the client's first frame on the broadcast socket

    MAIL_RECV = 10,
    GUILD_ASSIST,
    GUILD_ASK_ASSIST,
    GUILD_APPROVAL,
    GUILD_KICK_OUT,
    GUILD_REV_GIFT,
    GUILD_BOSS,
    ISL_ATTACKED,
    ISL_HELP_REVENGE,
    ARENA_REFRESH,
    COM_REFRESH_INF,
    KING_BOX_STATUS,
    KING_BOXS_STATUS,
    MYSTERY_BOX_STATUS,
    TITLE_TIMELINESS,

    CHAT_LOGIN = 60,
    CHAT_MSG,
    CHAT_SYS_MSG,
    CHAT_HEART_BEAT,

    CAMELOT_ENTER = 80,
    CAMELOT_ACTOR_ENTER,
    CAMELOT_MOVE,
    CAMELOT_LEAVE,
    CAMELOT_CHANGE,
    CAMELOT_ROBOT_NUM,

    WBOSS_ENTER = 100,
    WBOSS_ACTOR_ENTER,
    WBOSS_ACTOR_MOVE,
    WBOSS_MOVE,
    WBOSS_LEAVE,
    WBOSS_ATTACK,
    WBOSS_UPD_BOSSHP,
    WBOSS_PUSH_ATT,
    WBOSS_UPD_RANK,
    WBOSS_GAME_OVER,
    WBOSS_BIGBOSS_REVIVE,

    GUILD_WAR = 120, // never sent: the war has a port and a list of its own, guild_war/rules/messages.h
};

}
