#pragma once

#include "formation/rules/formation.h"

// How placed heroes come by their soldiers.

namespace vq
{

enum class SoldierRule {
    full,  // twelve each, whatever the barracks hold
    ready, // of those who are fit in the city, the lower slots first
    pool,  // of one number for all kinds
    fixed, // they keep what their records say
};
constexpr auto wordsOf(SoldierRule)
{
    return std::array{"full", "ready", "pool", "fixed"};
}

struct SoldierStock {
    int lv = 1;
    int curnum = 0, wnum = 0; // fit, wounded
};
using Stocks = std::map<std::string, SoldierStock>; // by kind
Stocks stocksOf(Ledger& me);

using HeroesById = std::map<std::string, Hero>;

// The power of one of them, by grade and level; 0 for a kind that isn't there.
double strengthOf(Tables& tables, const std::string& kind, const Stocks& stocks);
// Of the kinds that the hero leads best and of which so many are fit, the strongest; empty without any.
std::string recommendedSoldiers(Tables& tables, const std::string& hero, const Stocks& stocks, int least = 1);

// Writes kind, level and number of their soldiers into the placed heroes. Gives what is left.
Stocks assignSoldiers(Tables& tables, HeroesById& heroes, const Placement& placed, SoldierRule rule, Stocks stocks,
                      int pool = 0);

}
