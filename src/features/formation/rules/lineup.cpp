/*
 * Holds the working copy of a formation while it is edited. load() and restock() bring in heroes,
 * placement and stocks; every edit of a slot, a row or a kind then ends in assign(), which deals
 * out the soldiers afresh and raises `edited`. Placed ids have to be keys of heroes_, because the
 * sums and arrangement() look them up with at().
 */
#include "formation/rules/lineup.h"

namespace vq
{

void Lineup::load(HeroesById heroes, Placement saved)
{
    heroes_ = std::move(heroes);
    // Only placed_ loses the missing and the fallen below. saved_ keeps them, and that difference
    // is what isChanged() reports.
    placed_ = saved_ = std::move(saved);
    std::erase_if(placed_, [this](const auto& slot) {
        const auto hero = heroes_.find(slot.second);
        if (hero == heroes_.end())
            return true;
        const bool fallen = hasFallen(hero->first);
        if (fallen)
            hero->second.battle_on = 0;
        return fallen;
    });
    adjusted_ = false;
    assign();
}

void Lineup::restock(Stocks stocks, int pool)
{
    stocks_ = std::move(stocks), pool_ = pool;
    assign();
}

bool Lineup::place(const std::string& hero, int slot)
{
    const int from = slotOf(hero);
    const auto there = placed_.find(slot);
    // Only a hero from the list on an empty slot raises the count. With a limit of 3 and three
    // placed, a fourth is refused there but may still replace one of them.
    if (from == 0 && there == placed_.end() && std::ssize(placed_) >= limit_)
        return false;
    if (from == 0)
        placed_[slot] = hero;
    else if (there != placed_.end())
        std::swap(placed_.at(from), there->second);
    else
        placed_[slot] = hero, placed_.erase(from);
    assign();
    return true;
}

void Lineup::remove(const std::string& hero)
{
    placed_.erase(slotOf(hero));
    assign();
}

void Lineup::chooseRow(const std::string& hero, int row)
{
    heroes_.at(hero).hero_pos = row;
    // placed_ holds slots and ids alone, so a new row or kind needs this flag to count as a
    // change.
    adjusted_ = true;
    assign();
}

void Lineup::chooseSoldiers(const std::string& hero, const std::string& kind)
{
    heroes_.at(hero).soldier_id = kind;
    adjusted_ = true;
    assign();
}

void Lineup::markSaved(const SlotArrangement& saved)
{
    saved_ = placementOf(saved);
    adjusted_ = false;
}

void Lineup::assign()
{
    // stocks_ and pool_ go in as copies and stay whole, so repeated edits don't use up the same
    // soldiers twice.
    left_ = assignSoldiers(tables_, heroes_, placed_, rule_, stocks_, pool_);
    edited.raise();
}

int Lineup::slotOf(const std::string& hero) const
{
    const auto found = std::ranges::find(placed_, hero, &Placement::value_type::second);
    return found == placed_.end() ? 0 : found->first;
}

bool Lineup::hasFallen(const std::string& hero) const
{
    return rule_ == SoldierRule::pool && heroes_.at(hero).rate_hp.value_or(1) <= 0;
}

std::vector<std::string> Lineup::listOrder() const
{
    std::vector<std::string> order;
    for (const auto& [id, hero] : heroes_)
        order.push_back(id);
    std::ranges::stable_sort(order, std::greater(), [this](const std::string& id) {
        const Hero& hero = heroes_.at(id);
        const bool inField = hero.battle_on == 1;
        // In the field health counts as 1, so the wounded there are sorted by level like the rest.
        // Equal heroes stay in the order of their ids.
        return std::tuple(inField, inField ? 1 : hero.rate_hp.value_or(1), hero.lv, hero.military_lv, hero.star);
    });
    return order;
}

int Lineup::lackOf(const std::string& hero) const
{
    return std::max(0, SOLDIER_MAX_NUM - heroes_.at(hero).soldier_num);
}

int Lineup::missingSoldiers() const
{
    int missing = 0;
    for (const auto& [slot, hero] : placed_)
        missing += lackOf(hero);
    return missing;
}

bool Lineup::couldLeadBetter(const std::string& hero) const
{
    Stocks free = stocks_;
    const auto take = [&free](const std::string& kind, int count) {
        if (const auto stock = free.find(kind); stock != free.end())
            stock->second.curnum -= count;
    };
    // Twelve are set aside for each placed hero before anyone changes. If 20 of a better kind are
    // then free, the first hero who wants it takes 12, and the 8 that remain are too few for the
    // next.
    for (const auto& [slot, id] : placed_)
        take(heroes_.at(id).soldier_id, SOLDIER_MAX_NUM);
    for (const auto& [slot, id] : placed_) {
        const std::string &led = heroes_.at(id).soldier_id,
                          best = recommendedSoldiers(tables_, id, free, SOLDIER_MAX_NUM);
        const bool isBetter = strengthOf(tables_, best, free) > strengthOf(tables_, led, free);
        if (id == hero)
            return isBetter;
        if (isBetter)
            take(best, SOLDIER_MAX_NUM); // those whom he leads are free only once he has changed
    }
    return false;
}

std::int64_t Lineup::sword() const
{
    std::int64_t sum = 0;
    for (const auto& [slot, hero] : placed_)
        sum += heroes_.at(hero).sword;
    return sum;
}

SlotArrangement Lineup::arrangement() const
{
    SlotArrangement teams;
    for (const auto& [slot, id] : placed_) {
        const Hero& hero = heroes_.at(id);
        teams[slot] = {id, hero.leadsSoldiers() ? std::optional(hero.soldier_id) : std::nullopt, hero.hero_pos};
    }
    return teams;
}

}
