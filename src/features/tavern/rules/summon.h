#pragma once

#include "session/rules/ledger.h"

#include <optional>

// Heroes and goods that are drawn by lot in the tavern.

namespace vq
{

// For gold or, the top ones, for diamonds. The number is also that of its row of prices and of its pool.
enum class SummonType { ONE = 1, TEN, ONE_TOP, TEN_TOP };

constexpr bool bolTopSummon(SummonType type)
{
    return type == SummonType::ONE_TOP || type == SummonType::TEN_TOP;
}
constexpr int drawsOf(SummonType type)
{
    return type == SummonType::TEN || type == SummonType::TEN_TOP ? 10 : 1;
}
// The single summon that is paid in the same coin.
constexpr SummonType singleOf(SummonType type)
{
    return bolTopSummon(type) ? SummonType::ONE_TOP : SummonType::ONE;
}

// ---- Tables

struct SummonPrice {
    static constexpr auto table = "f_hero_call";

    int cost_num = 0;
    std::string cost_type;
    int f_time = 0;  // free ones a day
    int free_CD = 0; // seconds between them

    static void fields(auto& f)
    {
        f("cost_num", &SummonPrice::cost_num, needed);
        f("cost_type", &SummonPrice::cost_type, needed);
        f("f_time", &SummonPrice::f_time);
        f("free_CD", &SummonPrice::free_CD);
    }
};
const SummonPrice& priceOf(Tables& tables, SummonType type);

// How many draws gold can buy in a day, at the castle's present level.
int goldSummonsADay(Ledger& me);

struct PoolEntry {
    Items item;        // one item, or one hero
    double odds = 0;   // of a million
    int to_ss_num = 0; // the soul stones that come in place of a hero who is there already
    int envir_id = 1;  // only those of 1 are shown and drawn

    static void fields(auto& f)
    {
        f("item", &PoolEntry::item, needed);
        f("odds", &PoolEntry::odds, needed);
        f("to_ss_num", &PoolEntry::to_ss_num);
        f("envir_id", &PoolEntry::envir_id);
    }
};
// That of a single summon serves every draw in its coin but one among ten, which comes from the pool of the ten.
std::vector<PoolEntry> poolOf(Tables& tables, SummonType type);
// Other games of chance have pools of their own beside those, by number.
std::vector<PoolEntry> prizePool(Tables& tables, int number);
// All that gold, or diamonds, can bring: each id once, in the order of the pools.
std::vector<std::string> possiblePrizes(Tables& tables, bool top);
bool isHero(Tables& tables, const std::string& id);

// ---- On the wire

struct FreeSummons {
    int num = 0;
    std::int64_t time = 0; // seconds until the next

    static void fields(auto& f)
    {
        f("num", &FreeSummons::num);
        f("time", &FreeSummons::time);
    }
};

struct SummonInfo {
    FreeSummons free_normal, free_top;
    int gold_times = 0; // draws that gold has bought today

    static void fields(auto& f)
    {
        f("free_normal", &SummonInfo::free_normal);
        f("free_top", &SummonInfo::free_top);
        f("gold_times", &SummonInfo::gold_times);
    }
};

struct Lottery {
    SummonType type = SummonType::ONE;
    static void fields(auto& f) { f("type", &Lottery::type, needed); }
};

struct Prize {
    std::string id; // an item, a new hero, or the soul stone of `hero`
    std::int64_t num = 1;
    std::optional<std::string> hero;   // who was drawn, and was there already
    std::optional<std::int64_t> sword; // of a new hero

    static void fields(auto& f)
    {
        f("id", &Prize::id, needed);
        f("num", &Prize::num);
        f("hero", &Prize::hero, orZero);
        f("sword", &Prize::sword);
    }
};

// Who was drawn, new or not; empty for an item.
std::string heroIn(Tables& tables, const Prize& prize);

struct Drawn {
    SummonType type = SummonType::ONE;
    std::map<std::string, Prize> reward; // by "1" to "10"
    std::optional<int> gold_times;
    std::optional<int> free_num; // these two after a single summon
    std::optional<std::int64_t> next_free_time;

    // In the order in which they were drawn.
    std::vector<Prize> prizes() const;

    static void fields(auto& f)
    {
        f("type", &Drawn::type);
        f("reward", &Drawn::reward);
        f("gold_times", &Drawn::gold_times);
        f("free_num", &Drawn::free_num);
        f("next_free_time", &Drawn::next_free_time);
    }
};

void takePrize(Ledger& me, const Prize& prize);
void takePrizes(Ledger& me, const Lottery& order, const Drawn& drawn);

// ---- What is left of the day's summons

struct SummonAllowance {
    // Moments on the server's clock from which the next single summon is free.
    double goldAt = 0, topAt = 0;
    int goldFree = 0; // how many more there are today
    int goldBought = 0;

    // Nothing for a ten, and when the day's free ones are used up.
    std::optional<double> freeAt(SummonType type) const;
    bool isFree(SummonType type, double now) const { return freeAt(type).value_or(now + 1) <= now; }
};

}
