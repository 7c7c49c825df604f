#pragma once

#include "battle/rules/battle_order.h"
#include "lord/rules/player_picture.h"
#include "session/rules/ledger.h"

// The journal of the battles on a lord's islands.

namespace vq
{

struct SoldiersLost {
    std::string soldier_id;
    int dead = 0, hurt = 0;

    static void fields(auto& f)
    {
        f("soldier_id", &SoldiersLost::soldier_id);
        f("dead", &SoldiersLost::dead);
        f("hurt", &SoldiersLost::hurt);
    }
};
struct HeroFared {
    std::string heroid;
    int alive = 1;

    static void fields(auto& f)
    {
        f("heroid", &HeroFared::heroid);
        f("alive", &HeroFared::alive);
    }
};

struct IslandLogSide : PlayerPicture {
    static constexpr auto npc = "NPC"; // uid and name of one whom nobody plays

    std::string uid, name, group_name;
    int lv = 1;
    std::int64_t medal = 0;
    std::map<std::string, SoldiersLost> d_soldier;
    std::map<std::string, HeroFared> d_hero;

    static void fields(auto& f)
    {
        PlayerPicture::fields(f);
        f("uid", &IslandLogSide::uid);
        f("name", &IslandLogSide::name);
        f("group_name", &IslandLogSide::group_name);
        f("lv", &IslandLogSide::lv);
        f("medal", &IslandLogSide::medal);
        f("d_soldier", &IslandLogSide::d_soldier);
        f("d_hero", &IslandLogSide::d_hero);
    }
};

// What the wire calls the three lists.
enum class IslandLog { attack = 2, defence = 3, help = 4 };

// One battle, or with `refresh` a point that has just got a new holder.
struct IslandLogRecord {
    static constexpr auto medals = "medal_change";

    std::int64_t time = 0;
    std::string build_id, pk_key;
    int win = 1; // 1: the attacker has won
    int refresh = 0;
    int group_revenge = 0;
    std::string name; // the member of the guild whom it concerns
    Items res;        // what the attacker took, the medals among it
    int is_world_protect = 0, ask_help = 0, have_revenge = 0;
    IslandLogSide offensive, defensive;

    static void fields(auto& f)
    {
        using R = IslandLogRecord;
        f("time", &R::time), f("build_id", &R::build_id), f("pk_key", &R::pk_key), f("win", &R::win);
        f("refresh", &R::refresh), f("group_revenge", &R::group_revenge), f("name", &R::name), f("res", &R::res);
        f("is_world_protect", &R::is_world_protect), f("ask_help", &R::ask_help);
        f("have_revenge", &R::have_revenge);
        f("offensive", &R::offensive), f("defensive", &R::defensive);
    }
};

// A member of the guild has been robbed and asks the others to avenge him.
struct RevengeCall : PlayerPicture {
    static constexpr std::int64_t lasts = 172800;

    std::int64_t time = 0;
    std::string pk_key, name, uid_w, fname; // f: of the enemy
    std::int64_t fsword = 0;
    int win = 0; // 1: somebody has done it

    static void fields(auto& f)
    {
        using R = RevengeCall;
        PlayerPicture::fields(f);
        f("time", &R::time), f("pk_key", &R::pk_key), f("name", &R::name), f("uid_w", &R::uid_w);
        f("fname", &R::fname), f("fsword", &R::fsword), f("win", &R::win);
    }
};

// Somebody of the guild has avenged an attack on one of them.
struct RevengeTaken {
    std::string uid, name;             // who was attacked
    std::string h_uid, h_name, pk_key; // h: the helper's

    static void fields(auto& f)
    {
        f("uid", &RevengeTaken::uid);
        f("name", &RevengeTaken::name, unread);
        f("h_uid", &RevengeTaken::h_uid);
        f("h_name", &RevengeTaken::h_name);
        f("pk_key", &RevengeTaken::pk_key);
    }
};

// ---- Requests

struct AskIslandLog {
    int pageIndex = 7, page = 1;
    IslandLog type = IslandLog::defence;

    static void fields(auto& f)
    {
        f("pageIndex", &AskIslandLog::pageIndex);
        f("page", &AskIslandLog::page);
        f("type", &AskIslandLog::type);
    }
};

// The newest stand on the first page.
template <class Entry>
struct IslandLogPage {
    std::int64_t nowtime = 0;
    int page = 1, total_page = 1;
    std::map<int, Entry> island_log;
    std::optional<int> can_revenge_num; // today; only the defences tell it

    static void fields(auto& f)
    {
        f("nowtime", &IslandLogPage::nowtime);
        f("page", &IslandLogPage::page);
        f("total_page", &IslandLogPage::total_page);
        f("island_log", &IslandLogPage::island_log);
        f("can_revenge_num", &IslandLogPage::can_revenge_num);
    }
};

struct OfBattle {
    std::string pk_key;
    static void fields(auto& f) { f("pk_key", &OfBattle::pk_key, needed); }
};

// ---- Revenge

// Until when the player may avenge a raid; 0 for one that he can't.
std::int64_t revengeEnds(const IslandLogRecord& raid);
// He has asked his guild once more today.
void countRevengeCall(Ledger& me);
// What a revenge changes on his side; he has so many medals now.
void settleRevenge(Ledger& me, const BattleServerResult& result, std::int64_t medals);
// The same for one that he has taken for somebody of his guild.
void settleHelp(Ledger& me, const BattleServerResult& result);

}
