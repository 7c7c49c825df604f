/*
 * Rates the kinds of soldiers and deals them out to placed heroes. stocksOf() takes the numbers
 * from the town, strengthOf() compares kinds, recommendedSoldiers() picks one, and
 * assignSoldiers() uses all this slot by slot. Heroes are changed in place, while the stocks are a
 * copy whose remainder is returned.
 */
#include "formation/rules/soldiers.h"

#include "city/rules/city_tables.h"
#include "city/rules/town.h"
#include "core/levels.h"
#include "hero/rules/attributes.h"

namespace vq
{

Stocks stocksOf(Ledger& me)
{
    const Town town = townOf(me);
    Stocks stocks;
    for (const auto& [id, kind] : town.soldiers)
        stocks[id] = {town.soldierLv(id), kind.curnum, kind.wnum};
    return stocks;
}

double strengthOf(Tables& tables, const std::string& kind, const Stocks& stocks)
{
    const auto stock = stocks.find(kind);
    const RecruitRow* row =
        stock == stocks.end() ? nullptr : reachedRow(tables.get<RecruitRow>(), kind, stock->second.lv);
    return row ? row->sword : 0;
}

std::string recommendedSoldiers(Tables& tables, const std::string& hero, const Stocks& stocks, int least)
{
    constexpr int grades = 4, types = 5;
    const HeroKind* kind = tables.get<HeroKind>().find(hero);
    std::string best;
    for (const int type : kind ? kind->soldier_type : std::vector<int>())
        for (int grade = grades; grade >= 1; --grade) {
            // The number joins type and grade: type 2 of grade 3 is S12, from 2 + 5 * 2.
            const auto stock = stocks.find(fmt::format("S{}", type + types * (grade - 1)));
            // Only a stronger kind replaces the best so far, so among equals the earlier type and
            // the higher grade stay.
            if (stock != stocks.end() && stock->second.curnum >= least &&
                (best.empty() || strengthOf(tables, stock->first, stocks) > strengthOf(tables, best, stocks)))
                best = stock->first;
        }
    return best;
}

Stocks assignSoldiers(Tables& tables, HeroesById& heroes, const Placement& placed, SoldierRule rule, Stocks stocks,
                      int pool)
{
    // Takes at most a full team and lowers the source: a pool of 30 gives 12, 12, 6 and then 0.
    const auto draw = [](int& from) {
        const int count = std::clamp(from, 0, SOLDIER_MAX_NUM);
        from -= count;
        return count;
    };
    for (const auto& [slot, id] : placed) {
        if (!heroes.contains(id))
            continue;
        Hero& hero = heroes.at(id);
        // With `ready` the stocks have already lost what lower slots drew, so a kind that they
        // emptied isn't offered here.
        if (!hero.leadsSoldiers() && rule != SoldierRule::fixed)
            if (std::string kind = recommendedSoldiers(tables, id, stocks); !kind.empty())
                hero.soldier_id = std::move(kind);
        const auto stock = stocks.find(hero.soldier_id);
        if (stock != stocks.end())
            hero.soldier_lv = stock->second.lv;
        // `fixed` has no branch, so the number in the record stays. Only `ready` draws from the
        // stocks.
        if (rule == SoldierRule::full)
            hero.soldier_num = SOLDIER_MAX_NUM;
        else if (rule == SoldierRule::pool)
            hero.soldier_num = draw(pool);
        else if (rule == SoldierRule::ready)
            hero.soldier_num = stock == stocks.end() ? 0 : draw(stock->second.curnum);
    }
    return stocks;
}

}
