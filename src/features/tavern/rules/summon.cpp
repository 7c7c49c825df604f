/*
 * Holds the tavern's rules without any view: prices, pools and daily limits are read from the
 * tables, and what was drawn is entered in the player's Ledger. Prices and pools share the number
 * of the SummonType as their row. takePrizes goes through the prizes in the order of drawing and
 * leaves each to takePrize.
 */
#include "tavern/rules/summon.h"

#include "city/rules/town.h"
#include "hero/rules/attributes.h"

namespace vq
{

namespace
{

struct GoldSummons {
    static constexpr auto table = "f_lottery_time";

    int a = 0, b = 0; // levels of the castle, both included
    int time = 0;

    static void fields(auto& f)
    {
        f("a", &GoldSummons::a, needed);
        f("b", &GoldSummons::b, needed);
        f("time", &GoldSummons::time, needed);
    }
};

struct Pool {
    static constexpr auto table = "f_lottery_list";
    std::vector<PoolEntry> entries;
    static void fields(auto& f) { f("entries", &Pool::entries, needed); }
};

std::string rowOf(SummonType type)
{
    return std::to_string(static_cast<int>(type));
}

}

const SummonPrice& priceOf(Tables& tables, SummonType type)
{
    return tables.get<SummonPrice>().at(rowOf(type));
}

int goldSummonsADay(Ledger& me)
{
    const int castle = townOf(me).castleLv();
    // The first row whose range holds the castle's level decides; with a 5 and b 8, levels 5 and 8
    // both match. A level outside all ranges can buy nothing.
    for (const auto& [id, row] : me.table<GoldSummons>())
        if (castle >= row.a && castle <= row.b)
            return row.time;
    return 0;
}

// Gives the pool whole, without the filter that poolOf applies.
std::vector<PoolEntry> prizePool(Tables& tables, int number)
{
    return tables.get<Pool>().at(std::to_string(number)).entries;
}

std::vector<PoolEntry> poolOf(Tables& tables, SummonType type)
{
    std::vector<PoolEntry> entries = tables.get<Pool>().at(rowOf(type)).entries;
    // Works on a copy, so the table stays whole. Dropping entries without an item also lets
    // possiblePrizes read the first one without asking.
    std::erase_if(entries, [](const PoolEntry& entry) { return entry.envir_id != 1 || entry.item.empty(); });
    return entries;
}

std::vector<std::string> possiblePrizes(Tables& tables, bool top)
{
    using enum SummonType;
    std::vector<std::string> ids;
    // The single summon's pool comes first, so an id found in both keeps its place from there.
    for (const SummonType type : {top ? ONE_TOP : ONE, top ? TEN_TOP : TEN})
        for (const PoolEntry& entry : poolOf(tables, type))
            if (const std::string& id = entry.item.begin()->first; std::ranges::find(ids, id) == ids.end())
                ids.push_back(id);
    return ids;
}

bool isHero(Tables& tables, const std::string& id)
{
    return tables.get<HeroKind>().find(id) != nullptr;
}

std::string heroIn(Tables& tables, const Prize& prize)
{
    // A hero who was there already is named in `hero`, as the id is then that of the soul stone.
    return prize.hero.value_or(isHero(tables, prize.id) ? prize.id : "");
}

std::vector<Prize> Drawn::prizes() const
{
    std::vector<std::pair<std::string, Prize>> places(reward.begin(), reward.end());
    // The map sorts its keys as text, which puts "10" before "2"; naturalLess brings them back
    // into the order of their numbers.
    std::ranges::sort(places, [](const auto& a, const auto& b) { return naturalLess(a.first, b.first); });
    std::vector<Prize> all;
    for (auto& [place, prize] : places)
        all.push_back(std::move(prize));
    return all;
}

void takePrize(Ledger& me, const Prize& prize)
{
    // Must come before the search below: a new hero is among the player's heroes only after the
    // grant, and the sword is written to him there.
    me.grant({{prize.id, prize.num}});
    if (Hero* hero = me.mine<Heroes>().had.find(prize.id); hero && prize.sword)
        hero->sword = *prize.sword;
}

void takePrizes(Ledger& me, const Lottery&, const Drawn& drawn)
{
    for (const Prize& prize : drawn.prizes())
        takePrize(me, prize);
}

std::optional<double> SummonAllowance::freeAt(SummonType type) const
{
    if (type == SummonType::ONE_TOP)
        return topAt;
    // With no free gold summons left, goldAt means nothing and is held back. The top one has no
    // such count, so its moment is always given.
    return type == SummonType::ONE && goldFree > 0 ? std::optional(goldAt) : std::nullopt;
}

}
