#pragma once

#include "walking/rules/messages.h"

// What is said on the line of the giants' map, beside what all walking maps share. Places are cells.

namespace vq
{

// Where the giant stands; the places around him are those of his beasts.
inline constexpr int giantPlace = 3;

// Why the map says no. The player is told the text of this number.
struct BossWord {
    enum : std::uint16_t { none, nobodyIsUp = 9101, rests, shielded, hasFallen, noFormation };
};

struct BossMapActor : MapActor {
    std::string gf; // nobody reads it

    static void fields(auto& f)
    {
        MapActor::fields(f);
        f("gf", &BossMapActor::gf, mini);
    }
};

// A giant or one of his beasts.
struct BossOnMap {
    std::string BossId;
    std::uint16_t BossLv = 1;
    std::int32_t BossHp = 0, BossHpMax = 0;
    std::uint8_t BossPos = 0;

    bool isGiant() const { return BossPos == giantPlace; }

    static void fields(auto& f)
    {
        f("BossId", &BossOnMap::BossId, mini);
        f("BossLv", &BossOnMap::BossLv);
        f("BossHp", &BossOnMap::BossHp);
        f("BossHpMax", &BossOnMap::BossHpMax);
        f("BossPos", &BossOnMap::BossPos);
    }
};

struct BossMapEntered {
    std::uint16_t langid = BossWord::none;
    std::vector<BossMapActor> actorList; // the others
    std::vector<BossOnMap> bossList;
    std::uint16_t x = 0, y = 0;   // where the player stands
    std::uint16_t reviveTime = 0; // seconds until he can strike again

    static void fields(auto& f)
    {
        f("langid", &BossMapEntered::langid, lastUnless(0));
        f("actorList", &BossMapEntered::actorList);
        f("bossList", &BossMapEntered::bossList);
        f("x", &BossMapEntered::x);
        f("y", &BossMapEntered::y);
        f("reviveTime", &BossMapEntered::reviveTime);
    }
};

struct Blow {
    std::string boss_id;
    static void fields(auto& f) { f("boss_id", &Blow::boss_id, needed); }
};
// The fight, to be watched.
struct BossFight {
    std::uint16_t langid = BossWord::none;
    std::uint8_t win = 0;
    std::string attackinfo; // JSON

    static void fields(auto& f)
    {
        f("langid", &BossFight::langid, lastUnless(0));
        f("win", &BossFight::win);
        f("attackinfo", &BossFight::attackinfo);
    }
};

struct BossHealth {
    std::string BossId;
    std::optional<std::int32_t> BossHp;

    static void fields(auto& f)
    {
        f("BossId", &BossHealth::BossId, mini);
        f("BossHp", &BossHealth::BossHp);
    }
};

// Somebody has struck.
struct BossHit {
    std::string u, BossId;
    std::int32_t harm = 0;

    static void fields(auto& f)
    {
        f("u", &BossHit::u, mini);
        f("BossId", &BossHit::BossId, mini);
        f("harm", &BossHit::harm);
    }
};

// All his beasts have fallen: from now on the giant can be struck.
struct GiantStirs {
    std::string BossId;
    static void fields(auto& f) { f("BossId", &GiantStirs::BossId, mini); }
};

// Who has done the giant and his beasts the most harm; a guild's is its share in percent.
struct HarmPlace {
    std::uint16_t rank = 0;
    std::string name, harm;

    static void fields(auto& f)
    {
        f("rank", &HarmPlace::rank);
        f("name", &HarmPlace::name, mini);
        f("harm", &HarmPlace::harm, mini);
    }
};
struct HarmRanks {
    std::vector<HarmPlace> personalRank, guildRank;
    HarmPlace myRank, myGuildRank;

    static void fields(auto& f)
    {
        f("personalRank", &HarmRanks::personalRank);
        f("guildRank", &HarmRanks::guildRank);
        f("myRank", &HarmRanks::myRank);
        f("myGuildRank", &HarmRanks::myGuildRank);
    }
};

}

namespace vq::giants
{

inline constexpr auto line = SOCKET_STP::WBOSS_ENTER;

inline constexpr LineFrame<line, MapEntry, BossMapEntered> enter{SOCKET_STP::WBOSS_ENTER};
inline constexpr LineFrame<line, Steps> walk{SOCKET_STP::WBOSS_MOVE};
inline constexpr LineFrame<line, Blow, BossFight> strike{SOCKET_STP::WBOSS_ATTACK};

inline constexpr LinePush<line, BossMapActor> actorEnters{SOCKET_STP::WBOSS_ACTOR_ENTER};
inline constexpr LinePush<line, ActorMove> actorMoves{SOCKET_STP::WBOSS_ACTOR_MOVE};
inline constexpr LinePush<line, ActorLeave> actorLeaves{SOCKET_STP::WBOSS_LEAVE};
inline constexpr LinePush<line, BossHit> hit{SOCKET_STP::WBOSS_PUSH_ATT};
inline constexpr LinePush<line, BossHealth> health{SOCKET_STP::WBOSS_UPD_BOSSHP};
inline constexpr LinePush<line, GiantStirs> giantStirs{SOCKET_STP::WBOSS_BIGBOSS_REVIVE};
inline constexpr LinePush<line, HarmRanks> ranks{SOCKET_STP::WBOSS_UPD_RANK};
inline constexpr LinePush<line> over{SOCKET_STP::WBOSS_GAME_OVER};

}
