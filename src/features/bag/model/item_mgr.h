#pragma once

#include "bag/model/gained.h"
#include "bag/rules/actions.h"
#include "game/server_action.h"

namespace vq
{

// Something that lies in the bag, under the item's id or, for a piece of equipment, under its own key.
struct Goods {
    std::string id;
    std::int64_t num = 1;
};

// What the player holds, and all that he can do with it from the bag.
class UserItemMgr final : public MgrBase
{
public:
    static constexpr const char* key = "itemMgr";
    explicit UserItemMgr(Game& its);

    Bag bag;
    BindableArray<Goods> goods; // what lies in it: items, and equipment that nobody wears

    // How many he has, of items and currencies alike.
    std::int64_t getItemById(const std::string& id) const;
    // An id without a row is of a kind that can do nothing.
    const ItemKind& getConfigById(std::string_view id) const;
    const ItemPrice& priceOf(std::string_view id) const;

    // How many of an item he can use at once.
    std::int64_t mostUseable(const std::string& id) const;
    // Uses an item as its kind wants it: some open a window of their own first.
    void useItem(const std::string& id, std::int64_t num);

    const Request<action::usePack> usePack;
    const Request<action::openBox> openBox;
    const Request<action::sellItem> sellItem;
    const Request<action::sellItems> sellItems;
    const Request<action::resolveEquip> resolveEquip{*this, {.says = "equipment_split_tip4"}};
    const Request<action::buyItems> buyItems{*this, {.says = "word_PS"}};

private:
    void followGoods();
    void tellResources(const UseItem& use);
    void showFound(const ItemAmount& box, const Gained& drawn);
    void showProceeds(const Items& sold);

    bool heroIsNew_ = false; // of the card that was opened last
};

}
