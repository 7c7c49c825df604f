#pragma once

#include <array>
#include <cstddef>

// Words that many features share. The numbers and texts are also those of the server, the tables and the layouts.

namespace vq
{

// How a reply says that its request went through; any other text is the key of a refusal.
inline constexpr auto M_SUCCESS = "success";

// The four frames that dialogs stand in.
enum class FrameStyle { eMin, eMid, eMidEx1, eBig };
constexpr auto wordsOf(FrameStyle)
{
    return std::array{"MIN", "MID", "MIDEX1", "BIG"};
}

struct FrameSize {
    int width;
    int height;
};
constexpr FrameSize frameSize(FrameStyle style)
{
    return std::array<FrameSize, 4>{{{560, 329}, {760, 475}, {466, 600}, {930, 600}}}[static_cast<std::size_t>(style)];
}

// Whether a frame has its own ground behind the content.
enum class FrameContBgStyle { eNon, eNor };
constexpr auto wordsOf(FrameContBgStyle)
{
    return std::array{"non", "nor"};
}

// What an icon shows. A bare one is an item without its slot.
enum class IconType { ITEM, ITEM_NO_FRAME, SKILL, HERO, SPRITE, FASHION };
constexpr auto wordsOf(IconType)
{
    return std::array{"item", "bare", "skill", "hero", "fairy", "fashion"};
}

enum class BattleCamp { WE = 1, ENEMY };
enum class BattleReplayType { INSTANT = 1, HISTORY };

// Whose formation the formation screen edits.
enum class FormationProxyType { PRESET, ARENA, DEFENCE, GUILD_WAR, EXPEDITION, ANCIENT_EP };

// Notices that the phone shows by itself when something in the game is ready.
enum class PnId {
    POWER_FEAST = 1,
    BUILD_FREE,
    GUILD_WAR_S,
    SOLDIER_RECRUIT,
    RES_PRODUCE_F,
    W_BOSS_S,
    G_BOSS_S,
    D_FACTORY_F,
    SUMMON_FREE,
};

// Kinds of items, as the item table and the server count them.
enum class ItemType {
    HS = 2, // soul stone of a hero
    MR = 3, // rank item of a hero
    MRIT = 4,
    EQ = 5,  // equipment of the lord
    TAP = 6, // speeds up healing
    RESP = 7,
    RESG_G = 8, // 8 to 12 and 18: buffs of the castle
    RESG_W = 9,
    RESG_S = 10,
    RESG_I = 11,
    RESG_R = 12,
    SPDS = 13, // speeds up training
    SPDR = 14, // speeds up research
    SPDB = 15, // speeds up building
    SPD = 16,  // speeds up anything
    SG = 17,
    ISD = 18,
    MT1 = 19,
    EXPL = 20, // experience of the lord
    EXPH = 21, // experience of a hero
    P_G = 22,  // 22 to 26: packs of a resource
    P_W = 23,
    P_S = 24,
    P_I = 25,
    P_R = 26,
    G = 27, // 27 to 32: currencies
    D = 28,
    W = 30,
    I = 31,
    R = 32,
    MT2 = 33,
    PW = 34, // stamina
    SR = 35,
    EQG = 36,
    EQIT = 37,
    LEQSM = 38,
    BS = 39,
    VIPA = 40,
    VIPC = 41,
    FSM = 42,
    MT4 = 43,
    MT3 = 44,
    CNC = 45, // renames the lord
    UPSC = 47,
    UPHN = 48,
    UUSC = 49,
    EXP_H = 50,
    EXP_L = 51,
    MTIT2 = 52,
    MRB = 53,
    UB = 54,
    HB = 55,
    EPG = 56,
    UK = 57,
    RB = 58,
    GIFT = 59,
    MRRB = 60,
    PRES = 61,
    FAIRY = 62,
    MC = 63,
    ESCARD = 64,
    GP = 65,
    FS3 = 66,
    DVIPC = 67,
    DVIPA = 68,
    BOX = 69,
    DSC = 70,
    DBOX = 71,
    FG = 72,
    ISC = 73,
    FCARD = 74,
    FS4 = 77,
    GEM = 78,
    GEM_BOX = 83,
};

// Places that a red dot can mark, each with the name that the tables use.
enum class RedDot {
    ARENA_ADMIRED,
    CHAT_MSG,
    CROSS_ARENA_ADMIRED,
    EQUIP_CAN_FORGE,
    EQUIP_CAN_INSERT_GEM,
    EXPEDITION_DOT,
    FORMAT_SOLDIER,
    GEM_CAN_COMPOSE,
    GUILD_TIP,
    HERO_ATV_TSKL,
    HERO_CALL,
    HERO_RANK,
    HERO_UP_ASCEND,
    HERO_UP_SKILL,
    HERO_UP_STAR,
    LORD_EQUIP_WEAR,
    LORD_EQ_STR,
    LORD_EQ_UP_ASCEND,
    LORD_FASHION,
    LORD_MOUNT,
    LORD_SKL_ATV,
    LORD_SKL_UP,
    LORD_SPECIAL_MOUNT,
    LORD_SUIT,
    MAIL,
    NOOB_LOGIN_GIFT,
    NPC_DIALOG_ENTRY,
    OTHER,
    REWARD_ACTIVITIES,
    REWARD_COM,
    REWARD_DUNGEON,
    REWARD_DUNGEON_BOSS,
    REWARD_DUNGEON_DNF,
    REWARD_NEWSERVER,
    REWARD_RES,
    REWARD_TASK,
    SEVEN_DAY_TASK,
    SEVEN_DAY_TASK_2,
    SOLDIER,
    TASK,
    TASK_GROWTH,
    THEME_ACTIVITY,
    WORLDBOSS_DOT,
};
constexpr auto wordsOf(RedDot)
{
    return std::array{
        "rd_arena_admired",
        "rd_chat_msg",
        "rd_cross_arena_admired",
        "rd_equip_can_forge",
        "rd_equip_can_insert_gem",
        "rd_expedition",
        "rd_format_soldier",
        "rd_gem_can_compose",
        "rd_guild_tip",
        "rd_hero_atv_team_sk",
        "rd_hero_call",
        "rd_hero_rank",
        "rd_hero_up_ascend",
        "rd_hero_up_skill",
        "rd_hero_up_star",
        "rd_lord_equip_wear",
        "rd_lord_eq_str",
        "rd_lord_eq_up_ascend",
        "rd_lord_fashion",
        "rd_lord_mount",
        "rd_lord_skl_atv",
        "rd_lord_skl_up",
        "rd_lord_special_mount",
        "rd_lord_suit",
        "rd_mail",
        "rd_noob_login_gift",
        "rd_npc_dialog_entry",
        "rd_other",
        "rd_reward_activities",
        "rd_reward_com",
        "rd_reward_dungeon",
        "rd_reward_dungeon_boss",
        "rd_reward_dungeon_dnf",
        "rd_new_server",
        "rd_reward_res",
        "rd_reward_task",
        "rd_seven_day_task",
        "rd_seven_day_task_2",
        "rd_soldier",
        "rd_task",
        "rd_task_growth",
        "rd_theme_activity",
        "rd_world_boss",
    };
}
static_assert(wordsOf(RedDot()).size() == static_cast<std::size_t>(RedDot::WORLDBOSS_DOT) + 1);

}
