#pragma once

#include "session/rules/ledger.h"

// What the tables say of revenge for guild mates, of the world challenge, and of the protection that a lord can buy.
// Each of the first two has one row, "1".

namespace vq
{

struct HelpRevenge {
    static constexpr auto table = "isres_help_revenge";

    int request_revenge_num = 1; // times a day that he may ask his guild
    int help_revenge_num = 2;    // times that he may take revenge for others

    static void fields(auto& f)
    {
        f("request_revenge_num", &HelpRevenge::request_revenge_num, needed);
        f("help_revenge_num", &HelpRevenge::help_revenge_num, needed);
    }
};

struct ChallengeRules {
    static constexpr auto table = "isres_challenge_general";

    // Diamonds for one more try: the first costs a, and each the one before it and b, up to price_max.
    std::int64_t a = 10, b = 2, price_max = 50;
    int free_time = 5;                 // tries a day that cost nothing
    std::int64_t refresh_time = 43200; // seconds after which there are new challengers
    std::int64_t refresh_price = 20;
    int refresh_num_limit = 50;

    // Protection: the first costs c, and each the one before it and d.
    std::int64_t c = 100, d = 20;
    int p_buy_num_limit = 6;
    std::int64_t p_duration = 14400;

    std::int64_t tryPrice(int bought) const { return std::min(a + b * bought, price_max); }
    std::int64_t safeTimePrice(int bought) const { return c + d * bought; }

    static void fields(auto& f)
    {
        using R = ChallengeRules;
        f("a", &R::a, needed), f("b", &R::b, needed), f("price_max", &R::price_max, needed);
        f("free_time", &R::free_time, needed), f("refresh_time", &R::refresh_time, needed);
        f("refresh_price", &R::refresh_price, needed), f("refresh_num_limit", &R::refresh_num_limit, needed);
        f("c", &R::c, needed), f("d", &R::d, needed);
        f("p_buy_num_limit", &R::p_buy_num_limit, needed), f("p_duration", &R::p_duration, needed);
    }
};
inline const ChallengeRules& challengeRules(Tables& tables)
{
    return tables.get<ChallengeRules>().at("1");
}

// Nobody may attack the player for some hours more.
void buySafeTime(Ledger& me);

// The medals of a section's challengers, and the merit that a victory over one brings.
struct ChallengeSection {
    static constexpr auto table = "isres_challenge_section";

    std::int64_t num_min = 0, num_max = 0;
    std::int64_t reward = 0;

    static void fields(auto& f)
    {
        f("num_min", &ChallengeSection::num_min, needed);
        f("num_max", &ChallengeSection::num_max, needed);
        f("reward", &ChallengeSection::reward, needed);
    }
};

// The merit that a rank takes, and what the season brings with it.
struct MeritRank {
    static constexpr auto table = "isres_challenge_section_merit";

    std::int64_t num_min = 0, num_max = 0;
    Items reward;

    static void fields(auto& f)
    {
        f("num_min", &MeritRank::num_min, needed);
        f("num_max", &MeritRank::num_max, needed);
        f("reward", &MeritRank::reward, needed);
    }
};

}
