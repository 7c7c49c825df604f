#include "bag/model/item_mgr.h"

#include "lord/model/lord_mgr.h"
#include "vip/model/vip_mgr.h"

namespace vq
{

UserItemMgr::UserItemMgr(Game& its) : MgrBase(its, "app.View.Bag.UserItemMgr")
{
    keep(bag);
    bag.item_list.bindUpdate(*this, [this](const std::string& id, const std::int64_t& count) {
        if (bag.item_list.contains(id) && count > 0)
            goods.set(id, {id, count});
        else
            goods.remove(id);
    });
    bag.equip.bindUpdate(*this, [this](const std::string& idu, const Equipment& piece) {
        if (bag.equip.contains(idu) && piece.eq_pos == 0)
            goods.set(idu, {piece.id});
        else
            goods.remove(idu);
    });
}

std::int64_t UserItemMgr::getItemById(const std::string& id) const
{
    return getConfigById(id).pack == ItemKind::purse ? game.user.getItem(id) : bag.item_list.get(id);
}

const ItemKind& UserItemMgr::getConfigById(std::string_view id) const
{
    static const ItemKind none;
    const ItemKind* kind = game.device.tables.get<ItemKind>().find(id);
    return kind ? *kind : none;
}

const ItemPrice& UserItemMgr::priceOf(std::string_view id) const
{
    static const ItemPrice none;
    const ItemPrice* price = game.device.tables.get<ItemPrice>().find(id);
    return price ? *price : none;
}

std::int64_t UserItemMgr::mostUseable(const std::string& id) const
{
    const ItemKind& kind = getConfigById(id);
    const std::int64_t held = std::min(getItemById(id), mostAtOnce);
    return kind.type == ItemType::PW ? game.get<UserLordMgr>().mostToEat(held, kind.gives("P")) : held;
}

void UserItemMgr::useItem(const std::string& id, std::int64_t num)
{
    switch (getConfigById(id).type) {
    case ItemType::RESG_G:
    case ItemType::RESG_W:
    case ItemType::RESG_S:
    case ItemType::RESG_I:
    case ItemType::RESG_R:
    case ItemType::SG:
    case ItemType::ISD:
        return startBuff({id, num});
    case ItemType::MRB:
    case ItemType::MRRB:
    case ItemType::GEM_BOX:
    case ItemType::BOX:
        return openBox({id, num});
    case ItemType::EXPL:
        return game.get<UserLordMgr>().lvUp({id, num});
    case ItemType::PW:
        return game.get<UserLordMgr>().addLordStamina({id, num});
    case ItemType::VIPA:
        return game.get<VipMgr>().activateVip({id});
    case ItemType::VIPC:
        return game.get<VipMgr>().addVipPoint({id});
    case ItemType::EXPH:
        openView("app.View.Bag.BagUseExpView", id);
        return;
    case ItemType::EQ:
        game.routes.goTo("lord");
        return;
    case ItemType::CNC:
        game.routes.goTo("rename");
        return;
    default:
        return usePack({id, num});
    }
}

}
