/*
 * Works out the rules of fairies: what an id says, what things cost, how experience becomes
 * levels, and what an order changes in the ledger. FairyGrade::of is the base of sorting, learning
 * and wearing, as the quality in an id picks the list of levels. The functions that take a Ledger
 * state their conditions with need and require and then change heroes or fairies. Wearing and
 * taking off touch the hero alone, so the caller has to see to the warehouse.
 */
#include "fairy/rules/fairies.h"

#include "bag/rules/items.h"
#include "hero/rules/attributes.h"

#include <charconv>
#include <tuple>

namespace vq
{

namespace
{

// A level of all fairies of a quality.
struct FairyLevel {
    std::int64_t total_fairy_exp = 0; // with which it begins
    static void fields(auto& f) { f("total_fairy_exp", &FairyLevel::total_fairy_exp, needed); }
};

struct FairyDepot {
    static constexpr auto table = "fairy_depot";

    int initial_grid = 0;
    int coefficient_a = 0, coefficient_b = 0;

    static void fields(auto& f)
    {
        f("initial_grid", &FairyDepot::initial_grid, needed);
        f("coefficient_a", &FairyDepot::coefficient_a, needed);
        f("coefficient_b", &FairyDepot::coefficient_b, needed);
    }
};

struct FairySlot {
    static constexpr auto table = "fairy_unlock";
    int hero_lv = 0;
    static void fields(auto& f) { f("hero_lv", &FairySlot::hero_lv, needed); }
};

// The entry at index 0 is level 1. A quality without a list gets the static empty one, which
// outlives the call, so the reference stays good.
const std::vector<FairyLevel>& levelsOf(Tables& tables, int quality)
{
    static const std::vector<FairyLevel> none;
    const auto* levels = tables.get<std::vector<FairyLevel>>("fairy_lv").find(std::to_string(quality));
    return levels ? *levels : none;
}

// Weaker ones are used up first, and letters before all.
bool isWeaker(const Fairy& a, const Fairy& b)
{
    // Compares quality first, then level, then experience: quality 2 at level 5 comes before
    // quality 3 at level 1.
    const auto worth = [](const Fairy& it) { return std::tuple(FairyGrade::of(it.id).quality, it.lv, it.exp); };
    return worth(a) < worth(b);
}

std::vector<Fairy> sorted(const BindableArray<Fairy>& fairies, bool (*before)(const Fairy&, const Fairy&))
{
    std::vector<Fairy> all;
    for (const auto& [idu, fairy] : fairies)
        all.push_back(fairy);
    // Sorts copies, so the store keeps its own order, and equals stay in the order in which the
    // store has them.
    std::ranges::stable_sort(all, before);
    return all;
}

void requireSlot(Ledger& me, const Hero& hero, int slot)
{
    // The range is tested first, so that a slot such as 0 or 9 is never looked up in the table.
    me.require(slot >= 1 && slot <= fairySlots && hero.lv >= fairySlotOpensAt(me.tables(), slot));
}

// Removes the fairy from the slot and gives her back, or nothing if the slot is empty. The
// extracted node keeps her alive while she is copied. HeroFairy holds no lock, so she comes back
// unlocked.
std::optional<Fairy> takeFrom(Hero& hero, int slot)
{
    const auto worn = hero.fairy_.extract(std::to_string(slot));
    if (worn.empty())
        return {};
    const HeroFairy& fairy = worn.mapped();
    return Fairy{fairy.id, fairy.idu, fairy.lv, fairy.exp};
}

// Nothing told leaves the part as it is, while an empty value that is told empties it. Parts that
// have updateTo are changed through it, the others by assignment.
template <class T, class Told>
void takePart(T& part, const std::optional<Told>& told)
{
    if (!told)
        return;
    if constexpr (requires { part.updateTo(*told); })
        part.updateTo(*told);
    else
        part = *told;
}

}

// "FAIRY3_4" gives the kind "FAIRY3" and quality 4, and "FAIRY11", without a mark, gives itself
// and 0. If no number follows the mark, from_chars leaves the quality at 0.
FairyGrade FairyGrade::of(const std::string& id)
{
    const std::size_t mark = id.find('_');
    if (mark == id.npos)
        return {id};
    int quality = 0;
    std::from_chars(id.data() + mark + 1, id.data() + id.size(), quality);
    return {id.substr(0, mark), quality};
}

bool livesBefore(const Fairy& a, const Fairy& b)
{
    // False sorts before true, so quality 0 leads. The minus signs put high values first: quality
    // 5 at level 2 gives (true, -5, -2) and comes before quality 4 at level 9 with (true, -4, -9).
    // The id settles ties.
    const auto rank = [](const Fairy& it) {
        const FairyGrade grade = FairyGrade::of(it.id);
        return std::tuple(grade.quality > 0, -grade.quality, -it.lv, std::string_view(it.id));
    };
    return rank(a) < rank(b);
}

bool Fairies::isAwake(int caller) const
{
    // A caller who isn't in the map counts as asleep.
    const auto state = FairySummon->find(std::to_string(caller));
    return state != FairySummon->end() && state->second == 1;
}

const FairyDraws& callerDraws(Tables& tables, int caller)
{
    return tables.get<FairyDraws>("fairy_summon").at(std::to_string(caller));
}

FairyDraws kingsDraws(Tables& tables)
{
    FairyDraws draws;
    for (const auto& [id, draw] : tables.get<FairyDraw>("fairy_king_summon"))
        draws.push_back(draw);
    return draws;
}

const Items& priceOfCall(Tables& tables, int caller)
{
    // The price is read from the first draw alone, so the list must not be empty and its first
    // entry must carry the price.
    return callerDraws(tables, caller).front().consume;
}

const KingsCall& kingsCall(Tables& tables)
{
    return tables.get<KingsCall>().at("1");
}

const Items& farewellOf(Tables& tables, const std::string& id)
{
    return tables.get<ItemPrice>().at(id).item_sell;
}

int firstFairyCells(Tables& tables)
{
    return tables.get<FairyDepot>().at("1").initial_grid;
}

// Adds up the cells after open, up to and including upTo. With initial_grid 10, a = 5 and b = 2,
// going from 10 to 12 costs 5 + 2 for cell 11 and 5 + 4 for cell 12, together 16. If upTo isn't
// above open, the price is 0.
int priceOfCells(Tables& tables, int open, int upTo)
{
    const FairyDepot& depot = tables.get<FairyDepot>().at("1");
    int price = 0;
    for (int cell = open + 1; cell <= upTo; ++cell)
        price += depot.coefficient_a + depot.coefficient_b * (cell - depot.initial_grid);
    return price;
}

int topFairyLevel(Tables& tables, int quality)
{
    return int(levelsOf(tables, quality).size());
}

std::int64_t fairyExpAt(Tables& tables, int quality, int level)
{
    const auto& levels = levelsOf(tables, quality);
    // Levels outside the list are moved to its nearest end. The empty list is dealt with first,
    // because clamp needs a lower bound that isn't above the upper one.
    return levels.empty() ? 0 : levels[std::size_t(std::clamp(level, 1, int(levels.size())) - 1)].total_fairy_exp;
}

bool canLearn(Tables& tables, const Fairy& fairy)
{
    return fairy.lv < topFairyLevel(tables, FairyGrade::of(fairy.id).quality);
}

// A teacher gives all her experience and what her kind adds. Say the levels begin with 0, 100 and
// 300: a pupil at level 1 with 50, taught by one with 40 whose kind adds 30, has 120 and reaches
// level 2. With 400 she would reach level 3 and keep 300.
Fairy taught(Tables& tables, Fairy pupil, const std::vector<Fairy>& teachers)
{
    for (const Fairy& teacher : teachers) {
        const ItemKind* kind = tables.get<ItemKind>().find(teacher.id);
        pupil.exp += teacher.exp + (kind ? kind->add_fairy_exp : 0);
    }
    const int quality = FairyGrade::of(pupil.id).quality, top = topFairyLevel(tables, quality);
    // May climb several levels at once. The test against top also ends the loop, since fairyExpAt
    // answers for the top level when asked beyond it.
    while (pupil.lv < top && fairyExpAt(tables, quality, pupil.lv + 1) <= pupil.exp)
        ++pupil.lv;
    if (pupil.lv >= top)
        pupil.exp = std::min(pupil.exp, fairyExpAt(tables, quality, top));
    return pupil;
}

// The pupil in the lesson is as she was before it, and the list of teachers may be empty if the
// others are locked.
std::optional<FairyLesson> lessonForAll(Tables& tables, const BindableArray<Fairy>& store)
{
    const std::vector<Fairy> cells = sorted(store, livesBefore);
    const auto pupil = std::ranges::find_if(cells, [&](const Fairy& fairy) { return canLearn(tables, fairy); });
    if (pupil == cells.end())
        return {};
    FairyLesson lesson{*pupil};
    // Follows her growth teacher by teacher, so that no more are used than needed. With a top
    // level that begins at 300, a pupil with 250 and teachers worth 30, 40 and 50, she has 280,
    // then 300 after the second, and the third is spared.
    Fairy grown = *pupil;
    for (const Fairy& teacher : sorted(store, isWeaker)) {
        if (!canLearn(tables, grown))
            break;
        if (teacher.locked || teacher.idu == pupil->idu)
            continue;
        lesson.teachers.push_back(teacher);
        grown = taught(tables, grown, {teacher});
    }
    return lesson;
}

int fairySlotOpensAt(Tables& tables, int slot)
{
    return tables.get<FairySlot>().at(std::to_string(slot)).hero_lv;
}

// Takes over the parts that were told. The fields demon, sold_gold and sword are not handled here
// but by the rules and steps of the request.
void hearOfFairies(Ledger& me, const FairyNews& news)
{
    Fairies& mine = me.mine<Fairies>();
    takePart(mine.FairyView, news.FairyView);
    takePart(mine.FairyStore, news.FairyStore);
    takePart(mine.FairySummon, news.FairySummon);
    takePart(mine.FairyStoreMax, news.FairyStoreMax);
    takePart(mine.FairyKing, news.FairyKing);
    me.setHeld(fairyDust, news.FairyPiece);
    me.setHeld(lotusBlossom, news.FAnum);
}

void openFairyCells(Ledger& me, const OpenCells& order)
{
    Fairies& mine = me.mine<Fairies>();
    // The order names the last cell to open, not how many to add, so it must lie above what is
    // open now.
    me.require(order.num > mine.FairyStoreMax && order.num <= fairyCells);
    // Must be paid before FairyStoreMax changes, as the price counts from the old number.
    // Afterwards it would come to 0.
    me.pay({{"D", priceOfCells(me.tables(), mine.FairyStoreMax, order.num)}});
    mine.FairyStoreMax = order.num;
}

void lockFairy(Ledger& me, const OfFairy& order)
{
    me.need(me.mine<Fairies>().FairyStore.find(order.idu)).locked = true;
}

void unlockFairy(Ledger& me, const OfFairy& order)
{
    me.need(me.mine<Fairies>().FairyStore.find(order.idu)).locked = false;
}

void sayFarewell(Ledger& me, const std::vector<Fairy>& collected)
{
    // Nothing is granted when no sleepy one is among them.
    if (const auto sleepy = std::ranges::count(collected, sleepyFairy, &Fairy::id))
        me.grant(farewellOf(me.tables(), sleepyFairy), sleepy);
}

std::optional<Fairy> wearFairy(Ledger& me, const FairyOfHero& order, const Fairy& fairy)
{
    Hero& hero = me.need(me.mine<Heroes>().had.find(order.hero_idu));
    requireSlot(me, hero, order.pos);
    const FairyGrade grade = FairyGrade::of(fairy.id);
    me.require(grade.quality > 0, "elf_tips_2");
    // A hero wears one fairy of a kind, whatever the quality, and the slot to be filled counts
    // too: with "FAIRY3_4" worn, "FAIRY3_5" is refused even for the same slot.
    for (const auto& [slot, worn] : hero.fairy_)
        me.require(FairyGrade::of(worn.id).kind != grade.kind, "elf_tips_1");
    const auto before = takeFrom(hero, order.pos);
    // HeroFairy takes the level before the key, unlike Fairy.
    hero.fairy_[std::to_string(order.pos)] = {fairy.id, fairy.lv, fairy.idu, fairy.exp};
    // Worked out after the slot has changed, so that the new fairy counts.
    hero.sword = heroPower(me.tables(), hero);
    return before;
}

std::optional<Fairy> takeOffFairy(Ledger& me, const FairyOfHero& order)
{
    Hero& hero = me.need(me.mine<Heroes>().had.find(order.hero_idu));
    const auto worn = takeFrom(hero, order.pos);
    // The slot and the key must agree, so an order made for a fairy who has since been replaced is
    // refused. An empty slot fails as well.
    me.require(worn && worn->idu == order.fairy_idu);
    hero.sword = heroPower(me.tables(), hero);
    return worn;
}

void moveFairy(Ledger& me, const MoveFairy& order)
{
    Hero& hero = me.need(me.mine<Heroes>().had.find(order.hero_idu));
    requireSlot(me, hero, order.pos2);
    // Moving never swaps: the new slot must be open and empty, which also rules out a move to the
    // same slot.
    me.require(!hero.fairy_.contains(std::to_string(order.pos2)));
    const auto fairy = takeFrom(hero, order.pos1);
    me.require(fairy.has_value());
    if (fairy)
        hero.fairy_[std::to_string(order.pos2)] = {fairy->id, fairy->lv, fairy->idu, fairy->exp};
}

}
