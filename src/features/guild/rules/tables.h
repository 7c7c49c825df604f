#pragma once

#include "session/rules/ledger.h"

#include <array>

// What the tables say of the guild's life: its goddess, technology and donations, boss, store and wheel.

namespace vq
{

// What a member earns by donations and spends in the guild's store and on its wheel.
inline constexpr auto guildHonour = "UPHN";

// ---- The goddess, who helps with what takes long

struct GoddessLevel {
    static constexpr auto table = "union_goddess";
    static constexpr int pace = 300; // seconds between two of her helps

    int help_num = 0;     // helps for each request
    int time_reduce = 0;  // seconds that each saves
    int exp_need = 0;     // to reach this level
    int need_diamond = 0; // to raise her from it
    int exp_add = 0;      // that these diamonds bring

    static void fields(auto& f)
    {
        f("help_num", &GoddessLevel::help_num, needed);
        f("time_reduce", &GoddessLevel::time_reduce, needed);
        f("exp_need", &GoddessLevel::exp_need, needed);
        f("need_diamond", &GoddessLevel::need_diamond);
        f("exp_add", &GoddessLevel::exp_add);
    }
};

// ---- Technology

enum class TechGroup { base = 1, battle, advanced };

// One level of a technology. Donations fill it with experience, which lights its stars one after the other.
struct GuildTechLevel {
    struct Effect {
        int type = 0; // as the city's TechType has it
        double number = 0;

        static void fields(auto& f)
        {
            f("type", &Effect::type, needed);
            f("number", &Effect::number, needed);
        }
    };

    Effect effect;
    std::int64_t exp_need = 0;  // from the level before
    std::int64_t cool_time = 0; // seconds that its study takes
    bool open = true;

    static void fields(auto& f)
    {
        f("effect", &GuildTechLevel::effect, needed);
        f("exp_need", &GuildTechLevel::exp_need, needed);
        f("cool_time", &GuildTechLevel::cool_time, needed);
        f("open", &GuildTechLevel::open);
    }
};

// In rows "UT1", "UT2" and so on.
struct GuildTechnology {
    static constexpr auto table = "union_technology_effect";
    static constexpr int stars = 5;

    TechGroup type = TechGroup::base;
    std::string icon;
    std::map<int, GuildTechLevel> levels; // from 1

    int topLevel() const { return static_cast<int>(levels.size()); }
    // The one that is being filled at some level, from 0; at the top, the last one.
    const GuildTechLevel& next(int level) const { return levels.at(std::min(level + 1, topLevel())); }
    // What it has taken in all to come to a level.
    std::int64_t expBefore(int level) const;

    static void fields(auto& f)
    {
        f("type", &GuildTechnology::type, needed);
        f("icon", &GuildTechnology::icon, needed);
        f("levels", &GuildTechnology::levels, needed);
    }
};
// The experience at which a level has so many stars, and how many it has with some experience.
std::int64_t expForStars(Tables& tables, const GuildTechLevel& level, int stars);
int starsOf(Tables& tables, const GuildTechLevel& level, std::int64_t exp);

struct DonationRow {
    static constexpr auto table = "union_donation"; // by TechGroup

    struct Reward {
        int score = 0, honor = 0;

        static void fields(auto& f)
        {
            f("score", &Reward::score, needed);
            f("honor", &Reward::honor, needed);
        }
    };

    int need_star = 0; // of all groups before it, to open this one
    Reward reward;     // for each donation

    static void fields(auto& f)
    {
        f("need_star", &DonationRow::need_star);
        f("earns", &DonationRow::reward, needed);
    }
};
struct DonationRules {
    static constexpr auto table = "union_donation_general";

    int time_limit = 0;          // seconds of rest that a member may gather
    double remove_cool_coff = 1; // of the city's price for that time

    static void fields(auto& f)
    {
        f("time_limit", &DonationRules::time_limit, needed);
        f("remove_cool_coff", &DonationRules::remove_cool_coff);
    }
};

// ---- The boss

struct GuildBossRules {
    static constexpr auto table = "union_barrier_general";

    struct RevivePrice {
        int remain_time = 0; // the price is for a longer wait than this, in seconds
        int D = 0;

        static void fields(auto& f)
        {
            f("remain_time", &RevivePrice::remain_time, needed);
            f("D", &RevivePrice::D, needed);
        }
    };

    int need_score = 0;                    // guild points for a summons
    int free_time = 0;                     // summonses a day
    int purchase_num = 0, price = 0;       // further ones, and the diamonds for each
    double inspire_rate = 0;               // damage that an inspiration adds
    int inspire_price = 0;                 // in diamonds
    int activity_time = 0;                 // seconds that the boss stays
    std::vector<RevivePrice> revive_price; // the longest wait first

    int priceFor(int wait) const;

    static void fields(auto& f)
    {
        f("need_score", &GuildBossRules::need_score, needed);
        f("free_time", &GuildBossRules::free_time, needed);
        f("purchase_num", &GuildBossRules::purchase_num, needed);
        f("price", &GuildBossRules::price, needed);
        f("inspire_rate", &GuildBossRules::inspire_rate, needed);
        f("inspire_price", &GuildBossRules::inspire_price, needed);
        f("activity_time", &GuildBossRules::activity_time, needed);
        f("revive_price", &GuildBossRules::revive_price, needed);
    }
};

// What its levels pay, in rows "UBR1" and so on.
struct GuildBossReward {
    static constexpr auto table = "union_barrier_reward";

    // How much of an item the first, second, third, and the fourth to tenth get.
    struct Ranked {
        std::string item;
        int num1 = 0, num2 = 0, num3 = 0, num4 = 0;

        static void fields(auto& f)
        {
            f("item", &Ranked::item, needed);
            f("num1", &Ranked::num1, needed);
            f("num2", &Ranked::num2, needed);
            f("num3", &Ranked::num3, needed);
            f("num4", &Ranked::num4, needed);
        }
    };

    Items reward; // for everybody, as a gift
    std::vector<Ranked> dmg_rank_reward;
    Items final_kill_reward;

    static void fields(auto& f)
    {
        f("reward", &GuildBossReward::reward, needed);
        f("dmg_rank_reward", &GuildBossReward::dmg_rank_reward, needed);
        f("final_kill_reward", &GuildBossReward::final_kill_reward, needed);
    }
};

}
