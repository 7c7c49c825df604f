#pragma once

#include "activity/rules/steps.h"
#include "core/days.h"
#include "session/rules/ledger.h"

// What a young world offers. It has its first weeks only once, so all of this counts from the midnight before it was
// opened, and is the same for everybody.

namespace vq
{

inline constexpr std::int64_t launchLasts = 14 * secondsADay;
inline constexpr std::int64_t launchClaims = 2 * secondsADay; // what was earned can be collected for so long afterwards

// ---- What is asked for

struct LaunchTier {
    std::string condition; // a level, diamonds, a stage, a place in a ranking
    int num_limit = 0;     // so many lords can have it; 0: everybody
    int reward_value = 0;  // in diamonds
    Items reward;
    std::vector<std::string> reward_sort; // what stands first

    std::int64_t number() const;
    static void fields(auto& f)
    {
        f("condition", &LaunchTier::condition, needed);
        f("num_limit", &LaunchTier::num_limit);
        f("reward_value", &LaunchTier::reward_value);
        f("reward", &LaunchTier::reward, needed);
        f("reward_sort", &LaunchTier::reward_sort);
    }
};

// One activity. Those whose key is a number are the races: most of their rewards are only for the first few lords. The
// others are for everybody.
struct LaunchGroup {
    static constexpr auto table = "payment_server_new";

    std::string picture; // what counts: "lord_lv", "dungeon_rank"
    int type_sort = 0;   // its place among the tabs
    std::vector<LaunchTier> list;

    // A ranking is decided at the end, and each place has one prize.
    bool isRanking() const { return picture == "dungeon_rank"; }
    static void fields(auto& f)
    {
        f("picture", &LaunchGroup::picture, needed);
        f("type_sort", &LaunchGroup::type_sort, needed);
        f("list", &LaunchGroup::list, needed);
    }
};
bool isRace(std::string_view key);
// Seconds from the launch's beginning until nothing of it can be claimed any more.
std::int64_t launchClosesAfter(std::string_view key, const LaunchGroup& group);
// In the order of their tabs.
std::vector<const Table<LaunchGroup>::Entry*> racesOf(Tables& tables);

// ---- What servers say of them

struct LaunchRow {
    int fn = 0; // 0 not reached yet, 1 can be claimed, 2 was
    std::optional<std::string> condition;
    Items reward;
    std::optional<std::int64_t> num_limit; // rewards that are left
    std::int64_t get = 0;                  // of a race: rewards that are gone

    static void fields(auto& f)
    {
        f("fn", &LaunchRow::fn);
        f("condition", &LaunchRow::condition);
        f("reward", &LaunchRow::reward, within(0, mostOfAnything));
        f("num_limit", &LaunchRow::num_limit);
        f("get", &LaunchRow::get);
    }
};

struct LaunchEntry {
    int i = 0; // its place among the tabs
    std::map<int, LaunchRow> list;
    std::optional<std::int64_t> last_time, close_time; // seconds until nothing counts any more, and until all is closed
    std::optional<std::int64_t> end_time, server_time; // the close as a moment, and that of the answer
    std::optional<std::string> now;                    // how far the player has come
    std::string chapter;                               // of the campaign: "CP3"
    int fn = 0;                                        // of the top-ups: 1 when something can be claimed
    int HK_time = 0;                                   // its dates are those of Hong Kong

    static void fields(auto& f)
    {
        f("i", &LaunchEntry::i);
        f("list", &LaunchEntry::list);
        f("last_time", &LaunchEntry::last_time);
        f("close_time", &LaunchEntry::close_time);
        f("end_time", &LaunchEntry::end_time);
        f("server_time", &LaunchEntry::server_time, unread);
        f("now", &LaunchEntry::now);
        f("chapter", &LaunchEntry::chapter, unread);
        f("fn", &LaunchEntry::fn, unread);
        f("HK_time", &LaunchEntry::HK_time);
    }
};
using LaunchEntries = std::map<std::string, LaunchEntry>;
// All of a young world's activities. Some servers tell a month card among them.
struct LaunchTold {
    LaunchEntries activities;
    Value month_card;

    static void fields(auto& f)
    {
        f("month_card", &LaunchTold::month_card, unread);
        f("", &LaunchTold::activities, allElse);
    }
};

// ---- What a player sees of one

struct Launch {
    int place = 0; // among the tabs
    std::vector<ActivityStep> steps;
    std::map<int, std::string> conditions; // of the steps, as they are written
    std::string now;                       // how far he has come; empty when he hasn't begun
    bool isHongKongTime = false;           // of its dates
    std::optional<double> counts, ends;    // on the server's clock: what he does after the first doesn't count, and
                                           // after the second nothing can be claimed
    bool isClosed(double now) const { return ends && *ends <= now; }
};
// `at` is the moment of the answer.
Launch readLaunch(Tables& tables, const std::string& key, const LaunchEntry& told, double at);

}
