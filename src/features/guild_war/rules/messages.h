#pragma once

#include "walking/rules/messages.h"

// What is said on the war's line. It has a port of its own, so its types have nothing to do with SOCKET_STP. Positions
// are cells, health is in percent, and times are seconds.

namespace vq
{

// ---- What several of them hold

struct WarTowerEntry {
    std::uint16_t id = 0;
    std::int32_t gid = 0; // of the guild that holds it

    static void fields(auto& f)
    {
        f("id", &WarTowerEntry::id);
        f("gid", &WarTowerEntry::gid);
    }
};

struct WarBuffPoint {
    std::uint16_t id = 0;
    std::string buffId; // that lies there

    static void fields(auto& f)
    {
        f("id", &WarBuffPoint::id);
        f("buffId", &WarBuffPoint::buffId, mini);
    }
};

struct WarGuardEntry {
    std::uint16_t id = 0;
    std::string npcId;

    static void fields(auto& f)
    {
        f("id", &WarGuardEntry::id);
        f("npcId", &WarGuardEntry::npcId, mini);
    }
};

struct WarBuffStack {
    std::string buffId;
    std::uint16_t num = 1;

    static void fields(auto& f)
    {
        f("buffId", &WarBuffStack::buffId, mini);
        f("num", &WarBuffStack::num);
    }
};

struct WarGuildScore {
    std::int32_t gid = 0, score = 0;

    static void fields(auto& f)
    {
        f("gid", &WarGuildScore::gid);
        f("score", &WarGuildScore::score);
    }
};

// A lord on the field.
struct WarActor : MapActor {
    std::string gf; // his guild's flag
    std::uint16_t hp = 100;
    std::vector<WarBuffStack> buffList;
    std::uint8_t asylumTime = 0; // for which nobody can attack him

    static void fields(auto& f)
    {
        MapActor::fields(f);
        f("gf", &WarActor::gf, mini);
        f("hp", &WarActor::hp);
        f("buffList", &WarActor::buffList);
        f("asylumTime", &WarActor::asylumTime);
    }
};

// ---- Answers. After a refusal nothing but its number follows.

struct WarAnswer {
    std::uint16_t langid = 0;
    static void fields(auto& f) { f("langid", &WarAnswer::langid, lastUnless(0)); }
};

// How everything stands.
struct WarEntered : WarAnswer {
    std::vector<WarTowerEntry> towerList;
    std::vector<WarBuffPoint> buffList;
    std::vector<WarGuardEntry> NPCList;
    std::vector<WarBuffStack> myBuffList;
    std::vector<WarActor> actorList; // the others
    std::vector<WarGuildScore> gidScoreList;
    std::int32_t score = 0; // the player's own
    MapPoint pos;
    std::uint16_t hp = 100;
    std::string title;
    std::uint8_t reviveTime = 0, asylumTime = 0;
    std::uint8_t buyBuffNum = 0, buffCd = 0;
    std::uint16_t buyReviveNum = 0;

    static void fields(auto& f)
    {
        WarAnswer::fields(f);
        f("towerList", &WarEntered::towerList);
        f("buffList", &WarEntered::buffList);
        f("NPCList", &WarEntered::NPCList);
        f("myBuffList", &WarEntered::myBuffList);
        f("actorList", &WarEntered::actorList);
        f("gidScoreList", &WarEntered::gidScoreList);
        f("score", &WarEntered::score);
        f("pos", &WarEntered::pos);
        f("hp", &WarEntered::hp);
        f("title", &WarEntered::title, mini);
        f("reviveTime", &WarEntered::reviveTime);
        f("asylumTime", &WarEntered::asylumTime);
        f("buyBuffNum", &WarEntered::buyBuffNum);
        f("buffCd", &WarEntered::buffCd);
        f("buyReviveNum", &WarEntered::buyReviveNum);
    }
};

// A fight to watch. `battleData` is the start data of a replay, as text.
struct WarFight : WarAnswer {
    std::uint8_t win = 0; // the camp
    std::uint16_t residualHP = 0;
    std::int32_t score = 0;
    std::string battleData;

    static void fields(auto& f)
    {
        WarAnswer::fields(f);
        f("win", &WarFight::win);
        f("residualHP", &WarFight::residualHP);
        f("score", &WarFight::score);
        f("battleData", &WarFight::battleData);
    }
};

struct WarBuffBought : WarAnswer {
    std::optional<std::int32_t> diamond; // that are left
    std::string buff_id;
    std::uint8_t buff_cd = 0; // until the next one can be bought

    static void fields(auto& f)
    {
        WarAnswer::fields(f);
        f("diamond", &WarBuffBought::diamond);
        f("buff_id", &WarBuffBought::buff_id, mini);
        f("buff_cd", &WarBuffBought::buff_cd);
    }
};

struct WarRevivalBought : WarAnswer {
    std::optional<std::int32_t> diamond;
    std::uint16_t buyReviveNum = 0; // so far

    static void fields(auto& f)
    {
        WarAnswer::fields(f);
        f("diamond", &WarRevivalBought::diamond);
        f("buyReviveNum", &WarRevivalBought::buyReviveNum);
    }
};

// ---- Pushes

struct WarTowerPush {
    static constexpr std::uint8_t begins = 1, ends = 2, captured = 3;

    std::string uid;
    std::int32_t gid = 0;
    std::uint16_t tid = 0;
    std::uint8_t type = 0;             // `uid` begins to take the tower, ends that, or has taken it for `gid`
    std::optional<std::int32_t> score; // that it has brought him; only he hears of it

    static void fields(auto& f)
    {
        f("uid", &WarTowerPush::uid, mini);
        f("gid", &WarTowerPush::gid);
        f("tid", &WarTowerPush::tid);
        f("type", &WarTowerPush::type);
        f("score", &WarTowerPush::score);
    }
};

// An id in a list.
struct WarId {
    std::string id;
    static void fields(auto& f) { f("id", &WarId::id, mini); }
};

// What has changed about a lord. The first two lists hold one value, or none when it hasn't changed.
struct WarAttributes {
    std::string uid;
    std::vector<std::uint16_t> residualHP, asylumTime;
    std::vector<WarId> delBuff;
    std::vector<WarBuffStack> addBuff;

    static void fields(auto& f)
    {
        f("uid", &WarAttributes::uid, mini);
        f("residualHP", &WarAttributes::residualHP);
        f("asylumTime", &WarAttributes::asylumTime);
        f("delBuff", &WarAttributes::delBuff);
        f("addBuff", &WarAttributes::addBuff);
    }
};

struct WarAttacked {
    std::uint8_t win = 0;
    std::uint16_t residualHP = 0;
    std::int32_t score = 0;
    std::string battleData, attackUid;
    std::uint8_t revive_time = 0;

    static void fields(auto& f)
    {
        f("win", &WarAttacked::win);
        f("residualHP", &WarAttacked::residualHP);
        f("score", &WarAttacked::score);
        f("battleData", &WarAttacked::battleData);
        f("attackUid", &WarAttacked::attackUid, mini);
        f("revive_time", &WarAttacked::revive_time);
    }
};

struct WarJump {
    MapPoint pos;
    std::string uid;

    static void fields(auto& f)
    {
        f("pos", &WarJump::pos);
        f("uid", &WarJump::uid, mini);
    }
};

struct WarKill {
    std::string uid;
    std::uint8_t type = 0; // of the words about him: "word_kill_1"

    static void fields(auto& f)
    {
        f("uid", &WarKill::uid, mini);
        f("type", &WarKill::type);
    }
};

struct WarOver {
    std::optional<std::int32_t> gid; // of the winner; nobody reads it
    static void fields(auto& f) { f("gid", &WarOver::gid); }
};

// ---- What a lord asks for on the map, by the place of the thing there

struct AtPlace {
    int id = 0;
    static void fields(auto& f) { f("id", &AtPlace::id, needed); }
};
struct AtGuard {
    int npc_pos = 0;
    static void fields(auto& f) { f("npc_pos", &AtGuard::npc_pos, needed); }
};
struct AtLord {
    std::string fid_w;
    static void fields(auto& f) { f("fid_w", &AtLord::fid_w, needed); }
};
struct OfBlessing {
    std::string buff_id;
    static void fields(auto& f) { f("buff_id", &OfBlessing::buff_id, needed); }
};
// Where the exit of his camp leads.
struct Landing {
    int x = 0, y = 0;

    static void fields(auto& f)
    {
        f("x", &Landing::x);
        f("y", &Landing::y);
    }
};

}

namespace vq::war
{

inline constexpr auto line = SOCKET_STP::GUILD_WAR;

inline constexpr LineFrame<line, MapEntry, WarEntered> enter{1};
inline constexpr LineFrame<line, Steps, WarAnswer> walk{2};
inline constexpr LineFrame<line, AtPlace, WarAnswer> takeBlessing{5};
inline constexpr LineFrame<line, AtPlace, WarAnswer> seizeTower{7};
inline constexpr LineFrame<line, AtLord, WarFight> strike{8};
inline constexpr LineFrame<line, Landing, WarAnswer> jump{9};
inline constexpr LineFrame<line, AtGuard, WarFight> strikeGuard{12};
inline constexpr LineFrame<line, OfBlessing, WarBuffBought> buyBlessing{13};
inline constexpr LineFrame<line, NoParams, WarRevivalBought> buyRevival{14};

inline constexpr LinePush<line, WarActor> actorEnters{51};
inline constexpr LinePush<line, ActorMove> actorMoves{52};
inline constexpr LinePush<line, ActorLeave> actorLeaves{53};
inline constexpr LinePush<line, std::uint16_t> blessingTaken{56};         // its place
inline constexpr LinePush<line, std::vector<WarBuffPoint>> blessings{57}; // that lie there from now on
inline constexpr LinePush<line, WarTowerPush> tower{58};
inline constexpr LinePush<line, std::vector<WarGuildScore>> scores{59};
inline constexpr LinePush<line, std::vector<WarGuardEntry>> guards{60}; // that stand there from now on
inline constexpr LinePush<line, std::vector<WarId>> revived{61};
inline constexpr LinePush<line, WarAttacked> attacked{62};
inline constexpr LinePush<line, WarJump> jumped{63};
inline constexpr LinePush<line, std::uint16_t> guardDead{64}; // his place
inline constexpr LinePush<line, WarAttributes> attributes{65};
inline constexpr LinePush<line, WarOver> over{66};
inline constexpr LinePush<line, WarKill> kill{67};

}
