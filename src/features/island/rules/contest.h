#pragma once

#include "lord/rules/player_picture.h"
#include "session/rules/ledger.h"

#include <optional>

// The world challenge: a season in which every victory over a lord of another section brings merit, and merit a rank
// with its reward. And what the tables say of revenge for guild mates and of protection.

namespace vq
{

struct HelpRevenge {
    static constexpr auto table = "isres_help_revenge";

    int request_revenge_num = 1; // times a day that he may ask his guild
    int help_revenge_num = 2;    // times that he may take revenge for others
    // Of what was robbed: what the helper gets for it, and what comes back to who was robbed.
    double help_reward_rate = 0, request_reward_rate = 0;

    static void fields(auto& f)
    {
        f("request_revenge_num", &HelpRevenge::request_revenge_num, needed);
        f("help_revenge_num", &HelpRevenge::help_revenge_num, needed);
        f("help_reward_rate", &HelpRevenge::help_reward_rate);
        f("request_reward_rate", &HelpRevenge::request_reward_rate);
    }
};
inline const HelpRevenge& helpRules(Tables& tables)
{
    return tables.get<HelpRevenge>().at("1");
}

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
// The number of the highest rank that this merit has reached; 0 for none.
int meritRank(Tables& tables, std::int64_t merit);

// Somebody whom the player can challenge.
struct Challenger : PlayerPicture {
    std::string uid_w, name;
    std::int64_t sword = 0, medal = 0;
    int win = 0; // 1: he has been beaten

    static void fields(auto& f)
    {
        PlayerPicture::fields(f);
        f("uid_w", &Challenger::uid_w), f("name", &Challenger::name), f("sword", &Challenger::sword);
        f("medal", &Challenger::medal), f("win", &Challenger::win);
    }
};

struct WorldChallenge {
    int can_challenge_num = 0;                  // tries left today
    int can_buy_num = 0, challenge_buy_num = 0; // tries that he can still buy, and those that he has bought
    std::int64_t merit = 0, medal = 0;
    int section_now = 0; // his rank
    // By section. Without it the server tells only of his tries and his merit.
    std::optional<std::map<int, std::vector<Challenger>>> challenge_list;
    std::int64_t next_refresh_time = 0, end_time = 0; // of the challengers, and of the season
    int refresh_num = 0;                              // times that he has paid for others today

    // The price of other challengers now. They change by themselves when their time is up; whoever asks a moment
    // early, because his clock is ahead, isn't charged.
    std::int64_t refreshPrice(const ChallengeRules& rules, std::int64_t now) const
    {
        constexpr std::int64_t aMoment = 10;
        return now + aMoment >= next_refresh_time ? 0 : rules.refresh_price;
    }

    static void fields(auto& f)
    {
        using W = WorldChallenge;
        f("can_challenge_num", &W::can_challenge_num), f("can_buy_num", &W::can_buy_num);
        f("challenge_buy_num", &W::challenge_buy_num), f("merit", &W::merit), f("medal", &W::medal);
        f("section_now", &W::section_now), f("challenge_list", &W::challenge_list);
        f("next_refresh_time", &W::next_refresh_time), f("end_time", &W::end_time);
        f("refresh_num", &W::refresh_num);
    }
};

// Type 2 asks for other challengers.
struct ViewChallenge {
    static constexpr int look = 1, renew = 2;

    int type = look;
    static void fields(auto& f) { f("type", &ViewChallenge::type, needed); }
};
struct TryBought {
    std::optional<int> can_buy_num, can_challenge_num;

    static void fields(auto& f)
    {
        f("can_buy_num", &TryBought::can_buy_num);
        f("can_challenge_num", &TryBought::can_challenge_num);
    }
};

}
