/*
 * Works out what the lord's equipment is worth and changes it by the rules of wearing, taking off
 * and forging. Tables give a piece's base attributes and the bonus of its level, and
 * wornAttributes adds the gems. The orders wear, takeOff and forge work on a copy of the piece and
 * store it in equip_on, keyed by slot, or in equip_bag, keyed by idu. A worn piece carries its idu
 * in eq_idu, which takeOff clears again because the key of the bag then holds it.
 */
#include "lord/rules/equipment.h"

#include "core/levels.h"
#include "vip/rules/vip.h"

namespace vq
{

namespace
{

// A level of strength of the pieces in slots 1 to 6, from "1".
struct StrengthLevel {
    static constexpr auto table = "lord_eq_intensify";

    std::int64_t FS1 = 0, consume_g = 0;
    int cool_time = 0, time_limit = 0;
    std::int64_t eq1 = 0, eq2 = 0, eq3 = 0, eq4 = 0, eq5 = 0, eq6 = 0;

    // Slot 1 reads eq1 and slot 6 reads eq6. Any other slot makes `at` throw, so strengthBonus
    // checks the range before it calls this.
    std::int64_t getAddAttByPos(int slot) const
    {
        return std::array{eq1, eq2, eq3, eq4, eq5, eq6}.at(static_cast<std::size_t>(slot - 1));
    }

    static void fields(auto& f)
    {
        f("FS1", &StrengthLevel::FS1, needed);
        f("consume_g", &StrengthLevel::consume_g, needed);
        f("cool_time", &StrengthLevel::cool_time, needed);
        f("time_limit", &StrengthLevel::time_limit, needed);
        f("eq1", &StrengthLevel::eq1, needed);
        f("eq2", &StrengthLevel::eq2, needed);
        f("eq3", &StrengthLevel::eq3, needed);
        f("eq4", &StrengthLevel::eq4, needed);
        f("eq5", &StrengthLevel::eq5, needed);
        f("eq6", &StrengthLevel::eq6, needed);
    }
};

// The same for a relic: "EQ7_1_3" is the third level of "EQ7_1".
struct RelicLevel {
    static constexpr auto table = "lord_eq_intensify_special";

    std::int64_t consume_g = 0;
    int cool_time = 0, time_limit = 0;
    Items need_item;
    LordAttributes add_attribute;

    static void fields(auto& f)
    {
        f("consume_g", &RelicLevel::consume_g, needed);
        f("cool_time", &RelicLevel::cool_time, needed);
        f("time_limit", &RelicLevel::time_limit, needed);
        f("need_item", &RelicLevel::need_item, needed);
        f("add_attribute", &RelicLevel::add_attribute, needed);
    }
};

// Wants the row of exactly this level and gives null where there is none, which nextStrengthening
// takes as the end of the relic's levels.
const RelicLevel* relicLevel(Tables& tables, const std::string& id, int level)
{
    return tables.get<RelicLevel>().find(fmt::format("{}_{}", id, level));
}

LordAttributes attributesOf(const ItemKind& item)
{
    return {item.gives("t_attack"), item.gives("t_def"), item.gives("t_hp"), item.gives("t_wisdom")};
}

// Adds to gold that the items may already ask for instead of replacing it. The parameter is a
// copy, so the table row it came from keeps its own items.
Items withGold(Items items, std::int64_t gold)
{
    items["G"] += gold;
    return items;
}

void strengthen(Ledger& me, LordEquip& piece)
{
    const auto step = nextStrengthening(me.tables(), piece);
    if (!step)
        me.refuse("forging_tips5");
    me.pay(step->price);
    ++piece.streng;
}

// Turns the piece into the next one by changing its id alone: strength, gems and idu stay. Level
// and price are settled before that.
void advance(Ledger& me, LordEquip& piece, bool buyingMissing)
{
    const EquipAdvance& step = me.need(me.table<EquipAdvance>().find(piece.id), "forging_tips3");
    me.require(me.mine<Lord>().lv >= step.lord_lv, "lord_too_low");
    Items price = step.price();
    if (buyingMissing) {
        me.require(me.mine<Vip>().svip_lv >= svipToBuyMissing);
        // What is missing leaves the price and comes back as diamonds: of 10 needed with 4 held, 4
        // are paid and 6 are bought. Only need_item is looked at, so the gold of consume_g stays
        // in the price.
        const Items missing = missingOf(me, step.need_item);
        for (const auto& [id, count] : missing)
            price[id] -= count;
        price["D"] += diamondsFor(me.tables(), missing);
    }
    me.pay(price);
    piece.id = step.advance_eq_id;
}

}

// An unknown id, or an item that isn't equipment, gives an empty kind. The callers that put a
// piece on or give it a bonus test the slot for that.
EquipKind equipKind(Tables& tables, std::string_view id)
{
    const ItemKind* item = tables.get<ItemKind>().find(id);
    if (!item || item->type != ItemType::EQ)
        return {};
    const auto number = [&](const char* what) { return static_cast<int>(item->gives(what)); };
    return {number("site"),     item->quality, item->sort, number("need_lordlv"), number("intensify_limit"),
            attributesOf(*item)};
}

LordAttributes strengthBonus(Tables& tables, const std::string& id, int level)
{
    const EquipKind kind = equipKind(tables, id);
    LordAttributes bonus;
    // A relic without a row goes on to the second branch, where the bound below relicSlot turns it
    // away and the bonus stays zero.
    if (const RelicLevel* relic = kind.slot == relicSlot ? reachedRow(tables.get<RelicLevel>(), id, level) : nullptr) {
        bonus = relic->add_attribute;
    } else if (const StrengthLevel* row = reachedRow(tables.get<StrengthLevel>(), level);
               row && kind.slot > 0 && kind.slot < relicSlot) {
        const std::int64_t each = row->getAddAttByPos(kind.slot);
        bonus = {each, each, each, each};
    }
    // Strength raises only what the piece has by itself: with 50 for each attribute and a base of
    // 100 attack and nothing else, the bonus is 50 attack.
    for (const auto& attribute : lordAttributeKinds)
        if (kind.base.*attribute.of <= 0)
            bonus.*attribute.of = 0;
    return bonus;
}

LordAttributes getEQAllAttr(Tables& tables, const std::string& id, int level)
{
    return equipKind(tables, id).base + strengthBonus(tables, id, level);
}

// Gives only the extra, without the gem's own value, and drops the fraction: a gem of 205 with an
// addition of 0.15 yields 30, not 30.75.
std::int64_t forgedBonus(Tables& tables, std::int64_t gemValue, int forgingLevel)
{
    const SocketForging* forged = reachedRow(tables.get<SocketForging>(), forgingLevel);
    return forged ? static_cast<std::int64_t>(static_cast<double>(gemValue) * forged->addition) : 0;
}

LordAttributes wornAttributes(Tables& tables, const LordEquip& piece)
{
    // Of several gems of one kind the first counts.
    LordAttributes gems;
    // The test for zero is made per attribute, so a gem that gives two of them can count for one
    // and be passed over for the other. Attack gems of 100 and then 300 count as 100 and its
    // forged bonus. A gem id without an item is skipped.
    for (const auto& [socket, id] : piece.gem)
        if (const ItemKind* gem = tables.get<ItemKind>().find(id))
            for (const auto& attribute : lordAttributeKinds)
                if (const std::int64_t value = attributesOf(*gem).*attribute.of; gems.*attribute.of == 0)
                    gems.*attribute.of = value + forgedBonus(tables, value, piece.gem_s);
    return getEQAllAttr(tables, piece.id, piece.streng) + gems;
}

// Worn pieces are found by their eq_idu and those in the bag by their key, so both places have to
// be asked. Null if neither has it.
const LordEquip* findEquipByIdu(const Lord& lord, const std::string& idu)
{
    const int slot = slotWorn(lord, idu);
    return slot > 0 ? lord.equip_on.find(slot) : lord.equip_bag.find(idu);
}

// 0 stands for not worn, as real slots start at 1.
int slotWorn(const Lord& lord, const std::string& idu)
{
    for (const auto& [slot, piece] : lord.equip_on)
        if (piece.eq_idu == idu)
            return slot;
    return 0;
}

// Asks only for a piece whose slot stands empty; whether one beats a worn piece is for
// isWorthWearing to say.
bool checkHaveEquipCanWear(Tables& tables, const Lord& lord)
{
    return std::ranges::any_of(lord.equip_bag, [&](const auto& entry) {
        return !lord.equip_on.contains(equipKind(tables, entry.second.id).slot);
    });
}

bool isWorthWearing(Tables& tables, const Lord& lord, const std::string& id)
{
    const EquipKind kind = equipKind(tables, id);
    const LordEquip* worn = lord.equip_on.find(kind.slot);
    if (kind.slot == 0 || kind.need_lordlv > lord.lv)
        return false;
    // Quality decides first, and the totals only between equals. The new piece counts without
    // strength and the worn one with it: a base of 400 loses to 300 with a bonus of 120. A tie
    // isn't worth the change.
    return !worn ||
           std::pair(kind.quality, kind.base.total()) >
               std::pair(equipKind(tables, worn->id).quality, getEQAllAttr(tables, worn->id, worn->streng).total());
}

void wear(Ledger& me, const WearEquip& order)
{
    Lord& lord = me.mine<Lord>();
    // A copy, since takeOff and remove below change the bag that it is read from.
    LordEquip piece = me.need(lord.equip_bag.find(order.equip_idu));
    const EquipKind kind = equipKind(me.tables(), piece.id);
    me.require(kind.slot > 0 && lord.lv >= kind.need_lordlv, "lord_too_low");
    // Comes after the checks, so the old piece is taken off only for one that can be worn.
    if (lord.equip_on.contains(kind.slot))
        takeOff(me, {kind.slot});
    lord.equip_bag.remove(order.equip_idu);
    piece.eq_idu = order.equip_idu;
    me.note("wear", piece.id);
    lord.equip_on.set(kind.slot, std::move(piece));
}

void takeOff(Ledger& me, const TakeOffEquip& order)
{
    Lord& lord = me.mine<Lord>();
    LordEquip piece = me.need(lord.equip_on.find(order.position));
    // The idu moves from the piece to the key of the bag; wear writes it back.
    const std::string idu = std::exchange(piece.eq_idu, {});
    lord.equip_on.remove(order.position);
    lord.equip_bag.set(idu, std::move(piece));
}

// Empty at the kind's limit and also where the tables have no row for the next level. With a limit
// of 5, strength 4 reads the row of level 5 and strength 5 gets nothing.
std::optional<Strengthening> nextStrengthening(Tables& tables, const LordEquip& piece)
{
    const EquipKind kind = equipKind(tables, piece.id);
    if (piece.streng >= kind.intensify_limit)
        return {};
    if (kind.slot == relicSlot) {
        if (const RelicLevel* row = relicLevel(tables, piece.id, piece.streng + 1))
            return Strengthening{withGold(row->need_item, row->consume_g), row->cool_time, row->time_limit};
    } else if (const StrengthLevel* row = tables.get<StrengthLevel>().find(std::to_string(piece.streng + 1))) {
        return Strengthening{withGold({{"FS1", row->FS1}}, row->consume_g), row->cool_time, row->time_limit};
    }
    return {};
}

Items EquipAdvance::price() const
{
    return withGold(need_item, consume_g);
}

// Tells whether strengthen would go through, from the same step and price, but pays nothing.
bool canStrengthen(Ledger& me, const LordEquip& piece)
{
    const auto step = nextStrengthening(me.tables(), piece);
    return step && missingOf(me, step->price).empty();
}

// Unlike an order that buys what is missing, this wants all of the price in hand.
bool canAdvance(Ledger& me, const LordEquip& piece)
{
    const EquipAdvance* step = me.table<EquipAdvance>().find(piece.id);
    return step && me.mine<Lord>().lv >= step->lord_lv && missingOf(me, step->price()).empty();
}

// Lists only what falls short, so an empty result means that all needs are met: 4 held of 10 gives
// 6, and 10 of 10 gives no entry.
Items missingOf(Ledger& me, const Items& needs)
{
    Items missing;
    for (const auto& [id, need] : needs)
        if (const std::int64_t held = me.count(id); held < need)
            missing[id] = need - held;
    return missing;
}

std::int64_t diamondsFor(Tables& tables, const Items& missing)
{
    std::int64_t sum = 0;
    for (const auto& [id, count] : missing)
        sum += tables.get<ItemPrice>().at(id).diamonds(count);
    return sum;
}

void forge(Ledger& me, const DoForging& order)
{
    Lord& lord = me.mine<Lord>();
    // Changed as a copy and stored only at the end, in the place where it was found.
    LordEquip piece = me.need(findEquipByIdu(lord, order.equip_idu));
    // Has to come first, because the else below takes whatever isn't strengthening for an advance.
    me.require(order.type == ForgeWork::strengthen || order.type == ForgeWork::advance);
    if (order.type == ForgeWork::strengthen)
        strengthen(me, piece);
    else
        advance(me, piece, order.in_up == 1);
    if (const int slot = slotWorn(lord, order.equip_idu); slot > 0)
        lord.equip_on.set(slot, std::move(piece));
    else
        lord.equip_bag.set(order.equip_idu, std::move(piece));
}

// One diamond for each minute begun, and at least one: 61 seconds cost 2.
int forgeRestPrice(double secondsLeft)
{
    return std::max(1, static_cast<int>(std::ceil(secondsLeft / 60)));
}

void coolForge(Ledger& me, double secondsLeft)
{
    // Without this test the minimum of one diamond would be charged even when no time is left.
    if (secondsLeft > 0)
        me.pay({{"D", forgeRestPrice(secondsLeft)}});
}

}
