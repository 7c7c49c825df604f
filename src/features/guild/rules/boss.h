#pragma once

#include "guild/rules/tables.h"

// A monster that an officer summons for guild points. All members wear it down together, before it goes its way.

namespace vq
{

constexpr int bossSlot = 5; // in the middle of its camp

struct GuildBoss {
    struct Summons {
        int summon = 0, purchase = 0; // used today, and bought beyond the free ones

        static void fields(auto& f)
        {
            f("summon", &Summons::summon);
            f("purchase", &Summons::purchase);
        }
    };

    std::string boss_id; // a creature; empty when there never was one
    std::int64_t boss_hp = 0, boss_hp_max = 0;
    int now_level = 1, max_level = 1; // the highest that can be summoned
    std::int64_t boss_time = 0;       // seconds that it stays, as they were when that was told
    std::int64_t revive_time = 0;     // seconds until the player can fight again
    int inspire_num = 0;
    Summons summon_time;
    std::map<int, std::string> boss_form; // the creature on each slot of its camp

    static void fields(auto& f)
    {
        f("boss_id", &GuildBoss::boss_id, orZero);
        f("boss_hp", &GuildBoss::boss_hp, within(0, mostOfAnything));
        f("boss_hp_max", &GuildBoss::boss_hp_max, within(0, mostOfAnything));
        f("now_level", &GuildBoss::now_level, within(1, 10'000));
        f("max_level", &GuildBoss::max_level, within(0, 10'000));
        f("boss_time", &GuildBoss::boss_time);
        f("revive_time", &GuildBoss::revive_time);
        f("inspire_num", &GuildBoss::inspire_num);
        f("summon_time", &GuildBoss::summon_time);
        f("boss_form", &GuildBoss::boss_form, orZero);
    }
};
// What has changed of it, and nothing else.
struct GuildBossNews {
    std::optional<std::string> boss_id;
    std::optional<std::int64_t> boss_hp, boss_hp_max;
    std::optional<int> now_level, max_level;
    std::optional<std::int64_t> boss_time, revive_time;
    std::optional<int> inspire_num;
    std::optional<GuildBoss::Summons> summon_time;

    static void fields(auto& f)
    {
        using N = GuildBossNews;
        f("boss_id", &N::boss_id), f("boss_hp", &N::boss_hp), f("boss_hp_max", &N::boss_hp_max);
        f("now_level", &N::now_level), f("max_level", &N::max_level), f("boss_time", &N::boss_time);
        f("revive_time", &N::revive_time), f("inspire_num", &N::inspire_num), f("summon_time", &N::summon_time);
    }
};
struct GuildBossView {
    std::int64_t group_score = 0;
    GuildBoss group_boss;

    static void fields(auto& f)
    {
        f("group_score", &GuildBossView::group_score);
        f("group_boss", &GuildBossView::group_boss);
    }
};

struct SummonBoss {
    int level = 1;
    static void fields(auto& f) { f("level", &SummonBoss::level, needed); }
};
struct Inspired {
    std::optional<int> inspire_num;
    static void fields(auto& f) { f("inspire_num", &Inspired::inspire_num); }
};
struct SummonsBought {
    std::optional<GuildBoss::Summons> summon_time;
    static void fields(auto& f) { f("summon_time", &SummonsBought::summon_time); }
};

// Who has hurt it most, by his place from 0.
struct HarmRank {
    struct Row {
        std::string name;
        std::int64_t output_num = 0;

        static void fields(auto& f)
        {
            f("name", &Row::name);
            f("output_num", &Row::output_num);
        }
    };
    std::map<int, Row> rows;
    std::optional<int> my_rank; // from 1

    static void fields(auto& f)
    {
        f("my_rank", &HarmRank::my_rank);
        f("", &HarmRank::rows, allElse);
    }
};

// What a fight pays at once: so much of an item for each tenth of the boss's health.
struct BossDamageReward {
    static constexpr auto table = "union_barrier_damage_reward";

    std::string item;
    double num = 0;

    static void fields(auto& f)
    {
        f("item", &BossDamageReward::item, needed);
        f("num", &BossDamageReward::num, needed);
    }
};

inline constexpr int mostInspirations = 4, rankBrackets = 4, lastRewardedPlace = 10;

const GuildBossRules& bossRules(Tables& tables);
// What a boss of this level pays. One beyond the table pays like the highest in it.
const GuildBossReward& bossReward(Tables& tables, int level);
int highestBoss(Tables& tables);
// What the first, second, third, and the fourth to tenth in damage get.
Items rankReward(const GuildBossReward& reward, int bracket);
// One more summons today, one more inspiration, and so many seconds less to wait for the next fight.
void paySummons(Ledger& me);
void payInspiration(Ledger& me);
void payRevival(Ledger& me, std::int64_t seconds);
// The reward for a fight that has taken this share of the boss's health: at least one of each item.
Items damageReward(Tables& tables, double share);

}
