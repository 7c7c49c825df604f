/*
 * Keeps the bag and carries out what the player does with its contents: using, opening and
 * selling. The constructor sets up the requests together with what follows their answers, and
 * useItem() passes an item by its type to another manager, a window or one of these requests.
 * Counted items and single pieces of equipment are merged into `goods` by followGoods(), while
 * amounts are read from game.books.
 */
#include "bag/model/item_mgr.h"

#include "city/model/city_mgr.h"
#include "hero/model/reveal.h"
#include "hero/rules/hero.h"
#include "lord/model/lord_mgr.h"
#include "lord/model/stamina_mgr.h"
#include "vip/model/vip_mgr.h"

namespace vq
{

// clang-format off
UserItemMgr::UserItemMgr(Game& its)
    : MgrBase(its, "app.Mgr.UserItemMgr"),
      usePack(*this, {.done = [this](auto& use, auto&) { tellResources(use); }}),
      openBox(*this, {.rule = [this](Ledger& me, auto&, auto& drawn) {
          // The hero is new if the ledger holds none of him at this point. The result is kept for
          // showFound(), since by then he may have been booked.
          heroIsNew_ = !drawn.hero_idu.empty() && me.count(drawn.hero_idu) == 0;
      }, .done = [this](auto& box, auto& drawn) { showFound(box, drawn); }}),
      sellItem(*this, {.done = [this](auto& sale, auto&) { showProceeds({{sale.item_id, sale.item_num}}); }}),
      sellItems(*this, {.done = [this](auto& sale, auto&) { showProceeds(sale.item_json); }})
// clang-format on
{
    keep(bag);
    followGoods();
    game.network.onBlock(*this, "equip_list", [this](const Value& list) {
        game.books.change([&](Ledger& me) {
            // Pieces named in the block are added or replaced; the others in the bag stay.
            for (const auto& [key, piece] : readWire<std::map<std::string, LordEquip>>(list, "equip_list"))
                me.mine<Lord>().equip_bag.set(key, piece);
        });
    });
}

void UserItemMgr::followGoods()
{
    bag.item_list.bindUpdate(*this, [this](const std::string& id, const std::int64_t& count) {
        // An update also comes for an item that has left the list, so the count alone isn't enough
        // to go by. A count of 0 takes it out as well.
        if (bag.item_list.contains(id) && count > 0)
            goods.set(id, {id, count});
        else
            goods.remove(id);
    });
    const auto& pieces = game.get<UserLordMgr>().lord.equip_bag;
    // Pieces are listed under their own keys and not under the id of their kind, so two alike make
    // two entries.
    pieces.bindUpdate(*this, [this, &pieces](const std::string& key, const LordEquip& piece) {
        if (pieces.contains(key))
            goods.set(key, {piece.id});
        else
            goods.remove(key);
    });
}

void UserItemMgr::tellResources(const UseItem& use)
{
    constexpr double pause = 0.5;
    game.tracking.useItem(use.item_id, use.num_item);
    // The delay grows before it's handed over: three resources are told after 0.5, 1 and 1.5
    // seconds, and not on top of each other. The amounts are for the whole use, so 3 packs of 1000
    // read "+3000".
    double delay = 0;
    for (const auto& [letter, each] : resourcesIn(getConfigById(use.item_id)))
        game.timers.performWithDelay(
            *this,
            [this, text = fmt::format("{} +{}", tr("item_name_" + letter), each * use.num_item)] {
                game.prompts->showMsg(text);
            },
            delay += pause);
}

void UserItemMgr::showFound(const ItemAmount& box, const Gained& drawn)
{
    // The flag comes from the rule of the same request, which must have run before this. A hero
    // whom he has already is shown like other finds.
    if (heroIsNew_)
        playHeroAction(game, {drawn.hero_idu});
    else
        showRewards(game, {foundIn(getConfigById(box.item_id), box.item_num, drawn)});
}

void UserItemMgr::showProceeds(const Items& sold)
{
    // The proceeds are reckoned from the tables and the things sold; the answer to the sale isn't
    // looked at.
    game.events.dispatchEvent({proceedsGained, writeRecord(proceedsOf(game.device.tables, sold))});
}

std::int64_t UserItemMgr::getItemById(const std::string& id) const
{
    return game.books.count(id);
}

const ItemKind& UserItemMgr::getConfigById(std::string_view id) const
{
    return kindOf(game.books, id);
}

const ItemPrice& UserItemMgr::priceOf(std::string_view id) const
{
    // It's static because a reference is returned, which must stay valid after the call; all ids
    // without a price share it.
    static const ItemPrice none;
    const ItemPrice* price = game.device.tables.get<ItemPrice>().find(id);
    return price ? *price : none;
}

std::int64_t UserItemMgr::mostUseable(const std::string& id) const
{
    const ItemKind& kind = getConfigById(id);
    // What he holds is first cut to mostAtOnce. For stamina, StaminaMgr then works out the most
    // from that and from what one item gives.
    const std::int64_t held = std::min(getItemById(id), mostAtOnce);
    return kind.type == ItemType::PW ? game.get<StaminaMgr>().mostToEat(held, kind.gives("P")) : held;
}

void UserItemMgr::useItem(const std::string& id, std::int64_t num)
{
    const ItemType type = getConfigById(id).type;
    // Equipment only leads to another page and nothing is used up, so its amount isn't checked.
    // For other types too small an amount ends the call without a message.
    if (type != ItemType::EQ && getItemById(id) < num)
        return;
    // All that works on the city: boosts, speed-ups, shields.
    if (type >= ItemType::RESG_G && type <= ItemType::ISD)
        return game.get<CityMgr>().useBuff(id, num, *this, [this, id] { game.get<CityMgr>().openBuffs(id); });
    // Types in the range above never get here. That test leans on the order of ItemType: a value
    // inserted between RESG_G and ISD would go to CityMgr too.
    switch (type) {
    case ItemType::MRB:
    case ItemType::MRRB:
    case ItemType::GEM_BOX:
    case ItemType::BOX:
        return openBox({id, num});
    case ItemType::EXPL:
        return game.get<UserLordMgr>().lvUp({id, num});
    case ItemType::PW:
        return game.get<StaminaMgr>().addLordStamina({id, num});
    case ItemType::VIPA:
        // Neither of the two VIP calls is given the number; for them `num` counts only in the
        // check at the top.
        return game.get<VipMgr>().activateVip({id});
    case ItemType::VIPC:
        return game.get<VipMgr>().addVipPoint({id});
    case ItemType::EXPH:
        // Experience needs a hero to receive it, so without one there's a message instead of the
        // window.
        if (game.books.mine<Heroes>().had.empty())
            return game.prompts->showMsg("bag_no_heroes");
        openView("app.View.Bag.BagUseExpView", id);
        return;
    case ItemType::EQ:
        game.routes.goTo("lord", {{"tab", 2}}); // where he puts it on
        return;
    case ItemType::CNC:
        game.routes.goTo("rename");
        return;
    default:
        // A type without a case of its own is used as a pack, and tellResources() then tells what
        // it brought.
        return usePack({id, num});
    }
}

}
