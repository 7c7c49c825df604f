#pragma once

#include "walking/rules/messages.h"

// What the war's socket says. It has a port of its own, so its types have nothing to do with SOCKET_STP. Positions are
// cells, health is in percent, and times are seconds.

namespace vq
{

enum class WarStp : std::uint8_t {
    // Asked by the client, and answered under the same type.
    LOGIN = 1,
    MOVE = 2,
    BUFF = 5,
    TOWER = 7,
    ATK2 = 8,
    JUMP = 9,
    ATK_NPC = 12,
    BUY_BUFF = 13,
    REVIVE_PLAYER = 14,

    PUSH_ENTER = 51,
    PUSH_MOVE = 52,
    PUSH_LEAVE = 53,
    PUSH_BUFF = 56,
    PUSH_BUFF_UPDATE = 57,
    PUSH_TOWER = 58,
    PUSH_SCORE = 59,
    PUSH_NPC = 60,
    PUSH_REVIVE = 61,
    PUSH_ATK = 62,
    PUSH_JUMP = 63,
    PUSH_NPC_DEAD = 64,
    PUSH_ATT = 65,
    PUSH_OVER = 66,
    PUSH_KILL_INFO = 67,
};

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
    std::uint8_t stp = 0;
    std::uint16_t langid = 0;

    static void fields(auto& f)
    {
        f("stp", &WarAnswer::stp);
        f("langid", &WarAnswer::langid, lastUnless(0));
    }
};

// How everything stands, at each entry.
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
    std::int32_t diamond = 0; // that are left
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
    std::int32_t diamond = 0;
    std::uint16_t buyReviveNum = 0; // so far

    static void fields(auto& f)
    {
        WarAnswer::fields(f);
        f("diamond", &WarRevivalBought::diamond);
        f("buyReviveNum", &WarRevivalBought::buyReviveNum);
    }
};

// ---- Pushes. Those of moving and leaving are the same on all maps.

struct WarActorEnter {
    std::uint8_t stp = 0;
    WarActor player;

    static void fields(auto& f)
    {
        f("stp", &WarActorEnter::stp);
        f("player", &WarActorEnter::player);
    }
};

struct WarBuffTaken {
    std::uint8_t stp = 0;
    std::uint16_t id = 0;

    static void fields(auto& f)
    {
        f("stp", &WarBuffTaken::stp);
        f("id", &WarBuffTaken::id);
    }
};

template <class Entry>
struct WarNews {
    std::uint8_t stp = 0;
    std::vector<Entry> list;

    static void fields(auto& f)
    {
        f("stp", &WarNews::stp);
        f("list", &WarNews::list);
    }
};
using WarBuffsLie = WarNews<WarBuffPoint>;
using WarScores = WarNews<WarGuildScore>;
using WarGuardsStand = WarNews<WarGuardEntry>;

struct WarTowerPush {
    static constexpr std::uint8_t begins = 1, ends = 2, captured = 3;

    std::uint8_t stp = 0;
    std::string uid;
    std::int32_t gid = 0;
    std::uint16_t tid = 0;
    std::uint8_t type = 0; // `uid` begins to take the tower, ends that, or has taken it for `gid`

    static void fields(auto& f)
    {
        f("stp", &WarTowerPush::stp);
        f("uid", &WarTowerPush::uid, mini);
        f("gid", &WarTowerPush::gid);
        f("tid", &WarTowerPush::tid);
        f("type", &WarTowerPush::type);
    }
};
// As `uid` himself gets it.
struct OwnWarTowerPush : WarTowerPush {
    std::int32_t score = 0; // that it has brought him

    static void fields(auto& f)
    {
        WarTowerPush::fields(f);
        f("score", &OwnWarTowerPush::score);
    }
};

// An id in a list.
struct WarId {
    std::string id;
    static void fields(auto& f) { f("id", &WarId::id, mini); }
};

struct WarRevived {
    std::uint8_t stp = 0;
    std::vector<WarId> uidList;

    static void fields(auto& f)
    {
        f("stp", &WarRevived::stp);
        f("uidList", &WarRevived::uidList);
    }
};

// What has changed about a lord. Of the first two at most one entry counts, and none means that it is as before.
struct WarAttributes {
    std::uint8_t stp = 0;
    std::string uid;
    std::vector<std::uint16_t> residualHP, asylumTime;
    std::vector<WarId> delBuff;
    std::vector<WarBuffStack> addBuff;

    static void fields(auto& f)
    {
        f("stp", &WarAttributes::stp);
        f("uid", &WarAttributes::uid, mini);
        f("residualHP", &WarAttributes::residualHP);
        f("asylumTime", &WarAttributes::asylumTime);
        f("delBuff", &WarAttributes::delBuff);
        f("addBuff", &WarAttributes::addBuff);
    }
};

struct WarAttacked {
    std::uint8_t stp = 0;
    std::uint8_t win = 0;
    std::uint16_t residualHP = 0;
    std::int32_t score = 0;
    std::string battleData, attackUid;
    std::uint8_t revive_time = 0;

    static void fields(auto& f)
    {
        f("stp", &WarAttacked::stp);
        f("win", &WarAttacked::win);
        f("residualHP", &WarAttacked::residualHP);
        f("score", &WarAttacked::score);
        f("battleData", &WarAttacked::battleData);
        f("attackUid", &WarAttacked::attackUid, mini);
        f("revive_time", &WarAttacked::revive_time);
    }
};

struct WarJump {
    std::uint8_t stp = 0;
    MapPoint pos;
    std::string uid;

    static void fields(auto& f)
    {
        f("stp", &WarJump::stp);
        f("pos", &WarJump::pos);
        f("uid", &WarJump::uid, mini);
    }
};

struct WarGuardDead {
    std::uint8_t stp = 0;
    std::uint16_t NPC_pos = 0;

    static void fields(auto& f)
    {
        f("stp", &WarGuardDead::stp);
        f("NPC_pos", &WarGuardDead::NPC_pos);
    }
};

struct WarKill {
    std::uint8_t stp = 0;
    std::string uid;
    std::uint8_t type = 0; // of the words about him: "word_kill_1"

    static void fields(auto& f)
    {
        f("stp", &WarKill::stp);
        f("uid", &WarKill::uid, mini);
        f("type", &WarKill::type);
    }
};

struct WarOver {
    std::uint8_t stp = 0;
    static void fields(auto& f) { f("stp", &WarOver::stp); } // the winner follows, and nobody reads it
};

}
