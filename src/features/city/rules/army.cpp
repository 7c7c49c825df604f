/*
 * Books soldiers who join or fall, and works out what the city lends to battles and loses to
 * raids. Changes go through soldiersOf into the ledger's SoldierList, while beds, purse, levels
 * and rates are read from a Town. Joining and falling both keep sum equal to curnum plus wnum,
 * provided that it was so before. The cure functions only read: affordableCure walks the order of
 * woundedKinds and spends on paper.
 */
#include "city/rules/army.h"

#include "city/rules/rounding.h"
#include "city/rules/town.h"
#include "core/levels.h"
#include "lord/rules/power.h"
#include "session/rules/ledger.h"
#include "sim/tables.h"

namespace vq
{

Soldiers& soldiersOf(Ledger& me, const std::string& id)
{
    SoldierList& army = me.mine<SoldierList>();
    if (!army.contains(id))
        army.set(id, {.soldier_id = id});
    return *army.find(id);
}

void addSoldiers(Ledger& me, const std::string& id, int count)
{
    Soldiers& kind = soldiersOf(me, id);
    kind.sum += count, kind.curnum += count;
}

Casualties loseSoldiers(Ledger& me, const Items& fallen, double woundedShare)
{
    const Town town = townOf(me);
    // More wounded than beds counts as no free bed, since a negative number here would make
    // `wounded` negative below.
    int beds = std::max(town.hospitalBeds() - town.woundedSoldiers(), 0);
    std::vector<SoldierKind> kinds = town.getAllSoldier();
    std::ranges::stable_sort(kinds, std::greater(), [](const SoldierKind& kind) { return kind.row->grade; });

    Casualties toll;
    for (const SoldierKind& kind : kinds) {
        const auto listed = fallen.find(kind.id);
        // A kind that isn't listed or has a negative count loses nobody, and none loses more than
        // are fit.
        const int lost = listed == fallen.end() ? 0 : int(std::clamp<std::int64_t>(listed->second, 0, kind.fit));
        if (lost == 0)
            continue;
        // With 9 lost, a share of 0.5 and 3 beds, lround gives 5 and the beds cut it to 3. Then
        // curnum falls by 9, wnum rises by 3, and sum falls by the 6 dead.
        const int wounded = std::min(int(std::lround(lost * woundedShare)), beds);
        Soldiers& stock = soldiersOf(me, kind.id);
        stock.curnum -= lost, stock.wnum += wounded, stock.sum -= lost - wounded;
        beds -= wounded;
        if (wounded > 0)
            toll.wounded[kind.id] = wounded;
        if (wounded < lost)
            toll.dead[kind.id] = lost - wounded;
    }
    return toll;
}

std::vector<SoldierKind> woundedKinds(const Town& town)
{
    std::vector<SoldierKind> kinds = town.getAllSoldier();
    std::erase_if(kinds, [](const SoldierKind& kind) { return kind.wounded <= 0; });
    std::ranges::stable_sort(kinds, {}, [](const SoldierKind& kind) {
        return std::tuple(-kind.row->up_need_buildlv, -kind.lv, kind.row->type);
    });
    return kinds;
}

Items affordableCure(const Town& town)
{
    Items chosen;
    Properties spent;
    for (const SoldierKind& kind : woundedKinds(town)) {
        double count = kind.wounded;
        // Each kind gets what the earlier ones left. From a purse of 1000, 30 wounded at 25 each
        // take 750, so the next kind at 50 each gets at most 5. A price of 0 sets no limit and
        // must not become a divisor.
        for (const auto& [letter, each] : kind.row->need_res)
            if (const double price = double(each) * kind.row->heal_cost_rate; price > 0)
                count = std::min(count, std::floor((double(town.purse.get(letter)) - spent[letter]) / price));
        // The loop goes on, as a later kind may cost less or need other resources.
        if (count < 1)
            continue;
        for (const auto& [letter, each] : kind.row->need_res)
            spent[letter] += count * double(each) * kind.row->heal_cost_rate;
        chosen[kind.id] = std::int64_t(count);
    }
    return chosen;
}

Properties researchBonus(Ledger& me, const std::string& id)
{
    const Town town = townOf(me);
    const auto row =
        findRowOrHighest(me.tables().get<sim::SoldierRow>("soldier"), fmt::format("{}_{}", id, town.soldierLv(id)));
    if (!row)
        return {};
    const auto gain = [&](double own, TechType group) {
        return double(down(own * town.rate(forTroops(group, int(row->type)))));
    };
    const auto& own = row->property;
    return {{"atk_p", gain(own.atkP, TechType::attack)},
            {"atk_m", gain(own.atkM, TechType::attack)},
            {"def_p", gain(own.defP, TechType::defence)},
            {"def_m", gain(own.defM, TechType::magicDefence)},
            {"hp", gain(own.hp, TechType::health)}};
}

Properties soldierAddition(Ledger& me, const std::string& id)
{
    Properties sum = researchBonus(me, id);
    const int type = me.need(townOf(me).tables.recruit(id)).type;
    const Value fromLord = writeRecord(soldierBonus(me.tables(), lordAttributes(me), type));
    // The lord's share is rounded down apart from the research gain. Without a soldier row the sum
    // is empty, and this share is dropped too.
    for (auto& [name, amount] : sum)
        amount += std::floor(fromLord.value(name, 0.0));
    return sum;
}

Properties armyShares(const Town& town, Stance stance)
{
    const bool attacking = stance == Stance::attacking;
    const BuildingEffect& works = town.effectOf(attacking ? BuildId::warChariot : BuildId::wall);
    Properties shares{
        {"atk_p", works.atk}, {"atk_m", works.atk}, {"def_p", works.def}, {"def_m", works.def}, {"hp", works.hp}};
    for (const auto& [item, gain] : town.buffs.gain_list) {
        const ItemBuff* buff = town.tables.buffOf(item);
        // A buff no longer counts in the very second of its end_time. Shares add up: 0.1 from the
        // building and 0.2 from a buff make 0.3.
        if (!buff || gain.end_time <= town.now || buff->type != (attacking ? "ATC" : "DEF"))
            continue;
        for (auto& [name, share] : shares)
            share += buff->effect.contains(name) ? buff->effect.at(name) : 0;
    }
    return shares;
}

std::int64_t unprotected(const Town& town, const std::string& letter)
{
    const BuildingEffect& store = town.effectOf(BuildId::warehouse);
    // With 10000 held, rates of 0.3 and 0.1 and a fixed 500, raiders can take 10000 * 0.6 - 500 =
    // 5500. Small stocks would fall below 0, hence the max.
    const double open = 1 - store.protect_rate_res - town.rate(TechType::protection);
    return std::max<std::int64_t>(std::llround(double(town.purse.get(letter)) * open - store.add_protect_rate), 0);
}

}
