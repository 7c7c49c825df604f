#pragma once

#include "core/tables.h"
#include "lord/rules/player_picture.h"
#include "shop/rules/shop.h"
#include "walking/rules/walk_grid.h"

// The guild war: up to four guilds fight for the towers of one map. What its tables say, and what is asked over HTTP;
// what its socket says stands in messages.h.

namespace vq
{

inline constexpr int warGroups = 4, warriorPlaces = 30;
inline constexpr int warMapId = 20001;
// The exits of the camps open after so many seconds of a war.
inline constexpr int warCampTime = 300;
// The blessing that diamonds buy.
inline constexpr const char* boughtBlessing = "BF_252";

// ---- Tables

struct WarRules {
    static constexpr auto table = "union_war_battlefield";

    int revive_a = 0, revive_b = 0;                 // diamonds for the first revival, and for each one more
    int speedup_a = 0, speedup_b = 0;               // the same for the bought blessing
    int score_tower_time = 0, scout_tower_time = 0; // seconds that it takes to take one

    int revivePrice(int bought) const { return revive_a + bought * revive_b; }
    int speedPrice(int bought) const { return speedup_a + bought * speedup_b; }

    static void fields(auto& f)
    {
        f("revive_a", &WarRules::revive_a, needed);
        f("revive_b", &WarRules::revive_b, needed);
        f("speedup_a", &WarRules::speedup_a, needed);
        f("speedup_b", &WarRules::speedup_b, needed);
        f("score_tower_time", &WarRules::score_tower_time, needed);
        f("scout_tower_time", &WarRules::scout_tower_time, needed);
    }
};
const WarRules& warRules(Tables& tables);

// A blessing that lies on the map, or what a tower gives to the guild that holds it.
struct WarBuff {
    static constexpr auto table = "union_war_buff";

    enum class Display { none, head, body, foot };

    std::string type;                     // "tower", or none
    std::map<std::string, double> effect; // speed_lord, atk, def, hp, heal, rest: shares
    int d_time = 0;                       // seconds
    Display display = Display::none;      // one that doesn't show has no effect on the march either

    bool isTowers() const { return type == "tower"; }
    double of(const std::string& what) const
    {
        const auto it = effect.find(what);
        return it == effect.end() ? 0 : it->second;
    }

    static void fields(auto& f)
    {
        f("type", &WarBuff::type);
        f("effect", &WarBuff::effect, needed);
        f("d_time", &WarBuff::d_time);
        f("display", &WarBuff::display);
    }
};

// A guard, by its id.
struct WarGuard {
    static constexpr auto table = "union_war_formation";

    std::string boss_id;                  // its figure
    std::map<int, std::string> formation; // its teams, keys of barrier_h by slot
    double might = 1;                     // compared with whoever attacks it

    static void fields(auto& f)
    {
        f("boss_id", &WarGuard::boss_id, needed);
        f("formation", &WarGuard::formation, needed);
        f("might", &WarGuard::might);
    }
};

// Where everything stands on the map, in net pixels.
struct WarMap {
    static constexpr auto table = "GuildWarInfo";

    struct Dot {
        float x = 0, y = 0;
        float radius = 0;

        static void fields(auto& f)
        {
            f("x", &Dot::x, needed);
            f("y", &Dot::y, needed);
            f("radius", &Dot::radius);
        }
    };
    struct Flag {
        Dot point;
        static void fields(auto& f) { f("point", &Flag::point, needed); }
    };

    std::map<std::string, Dot> dots;
    std::map<int, Flag> flags; // the towers

    // A position id's; nothing for one that the map lacks.
    const Dot* find(int id) const;
    // The position ids of one kind.
    std::vector<int> blessings() const { return within(201, 299); }
    std::vector<int> guards() const { return within(300, 399); }

    static void fields(auto& f)
    {
        f("dots", &WarMap::dots, needed);
        f("flags", &WarMap::flags, needed);
    }

private:
    std::vector<int> within(int least, int most) const;
};
const WarMap& warMap(Tables& tables);

// The position ids of a group's camp, whose exit stands in its middle, and of where that leads.
constexpr int campOf(int group)
{
    return group + 4;
}
constexpr int landingOf(int group)
{
    return group + 8;
}
// Those that bring points. The others are watchtowers, which strengthen the guild that holds them.
constexpr bool isScoreTower(int tower)
{
    return tower < 110;
}
// The one that pays twice.
inline constexpr int middleTower = 100;
// What a tower gives, if anything.
std::string towerBlessing(int tower);

// Where somebody who comes from a cell stops before a tower or a guard: on his side of it, clear of its foot.
Cell approachCell(const WalkGrid& grid, Cell from, Cell thing);

// ---- Asked over HTTP

enum class WarPhase { none, beforeVote, quiet, vote, beforeWar, war };

struct WarGuild {
    std::int64_t gid = 0;
    std::string g_name;
    std::int64_t g_sword = 0;

    static void fields(auto& f)
    {
        f("gid", &WarGuild::gid);
        f("g_name", &WarGuild::g_name);
        f("g_sword", &WarGuild::g_sword);
    }
};

struct WarView {
    WarPhase time_part = WarPhase::none;
    std::int64_t timer = 0;                        // seconds until the phase ends
    int index = 0;                                 // the first war is 1
    int is_gp = 0;                                 // 1 when the player's guild takes part
    std::map<int, WarGuild> group_list, last_rank; // by group, and by place
    std::string host;
    int port = 0;
    int option = 0;                           // that the guild has voted for
    std::map<int, std::int64_t> option_timer; // seconds until each
    std::int64_t start_time = 0;

    bool isOn() const { return time_part == WarPhase::war && !group_list.empty(); }

    static void fields(auto& f)
    {
        f("time_part", &WarView::time_part);
        f("timer", &WarView::timer, vq::within(0, 366 * 86400));
        f("index", &WarView::index);
        f("is_gp", &WarView::is_gp);
        f("group_list", &WarView::group_list);
        f("last_rank", &WarView::last_rank);
        f("host", &WarView::host);
        f("port", &WarView::port);
        f("option", &WarView::option);
        f("option_timer", &WarView::option_timer);
        f("start_time", &WarView::start_time);
    }
};

struct WarVote {
    int option = 0; // 1 to 3
    static void fields(auto& f) { f("option", &WarVote::option, needed); }
};

struct WarWait {
    int last_time = 0; // seconds until he can enter
    static void fields(auto& f) { f("last_time", &WarWait::last_time); }
};

struct WarMember : PlayerPicture {
    std::string name;
    int online = 0;

    static void fields(auto& f)
    {
        PlayerPicture::fields(f);
        f("name", &WarMember::name);
        f("online", &WarMember::online);
    }
};
struct WarRoster {
    std::map<std::string, int> warrios; // places, by uid
    std::map<std::string, WarMember> member;

    static void fields(auto& f)
    {
        f("warrios", &WarRoster::warrios);
        f("member", &WarRoster::member);
    }
};

struct SetWarriors {
    std::map<std::string, int> fid_w_json;
    static void fields(auto& f) { f("fid_w_json", &SetWarriors::fid_w_json, needed); }
};
// Without a uid the player himself.
struct KickWarrior {
    std::optional<std::string> uid_w;
    static void fields(auto& f) { f("uid_w", &KickWarrior::uid_w); }
};

struct RankedGuild : WarGuild {
    int rank = 0;
    std::int64_t g_score = 0;

    static void fields(auto& f)
    {
        WarGuild::fields(f);
        f("rank", &RankedGuild::rank);
        f("g_score", &RankedGuild::g_score);
    }
};
struct RankedWarrior {
    int rank = 0;
    std::string uid_w, name, g_name;
    std::int64_t sword = 0, score = 0;

    static void fields(auto& f)
    {
        f("rank", &RankedWarrior::rank);
        f("uid_w", &RankedWarrior::uid_w);
        f("name", &RankedWarrior::name);
        f("g_name", &RankedWarrior::g_name);
        f("sword", &RankedWarrior::sword);
        f("score", &RankedWarrior::score);
    }
};
struct WarRanking {
    std::vector<RankedGuild> group_ranking;
    std::vector<RankedWarrior> ranking;

    static void fields(auto& f)
    {
        f("group_ranking", &WarRanking::group_ranking);
        f("ranking", &WarRanking::ranking);
    }
};

// The store for banner coins. A purchase names only the item, so none stands there twice.
inline constexpr ShopWire warShop{.shop = "UNIONWARSTORE",
                                  .view = "GroupResAction.viewShop",
                                  .buy = "GroupResAction.buyItem",
                                  .coins = "war_gold",
                                  .coinsLeft = "war_gold",
                                  .tellsGoods = true,
                                  .byItem = true};

// ---- Standings

// The guilds in the order in which a board shows them: the most points first, and of two with the same the one that is
// listed first.
std::vector<int> warOrder(const std::map<int, std::int64_t>& scores);

}
