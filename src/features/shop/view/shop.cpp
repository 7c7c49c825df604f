/*
 * Shows a tab for each exchange shop that is open and, for the chosen one, its goods, its coins,
 * their source and a button that leads there. The shop table is filtered and sorted once in build;
 * after that each choice of a tab fills the same widgets anew through select.
 */
#include "shop/view/shop.h"

#include "lord/model/lord_mgr.h"
#include "shop/rules/shop.h"
#include "ui/icons/icon.h"
#include "ui/view.h"
#include "ui/widgets/tab_bar.h"

namespace vq
{

namespace
{

// The shops that take earned coins: for the chosen one some of its goods, its coins, where those come from, and the way
// there.
class ExchangeShopView final : public View
{
public:
    explicit ExchangeShopView(Game& its) : View(its, "exchange_shops") {}

    void build() override;

private:
    const ShopRow& shop(const std::string& id) const { return game.device.tables.get<ShopRow>().at(id); }
    int levelFor(const std::string& id) const { return game.unlocks.getConfigById(shop(id).entrance_id).lord_lv; }

    void select(const std::string& id);
};

void ExchangeShopView::build()
{
    std::vector<std::string> shops;
    for (const auto& [id, row] : game.device.tables.get<ShopRow>())
        if (row.open == 1 && (row.entrance_id != "CROSS_ARENA" || game.device.config.OPEN_CROSS_ARENA))
            shops.push_back(id);
    // Shops that unlock at the same level keep the table's order.
    std::ranges::stable_sort(shops, {}, [this](const std::string& id) { return levelFor(id); });
    part<Node>("shop").visible(!shops.empty());
    label("none").visible(shops.empty());
    if (shops.empty())
        return;
    std::vector<std::string> names;
    for (const std::string& id : shops)
        names.push_back(shop(id).panel_key);
    auto& tabs = part<QETabBar>("shops");
    tabs.setTabs(names);
    // A tab's index is also the index in shops, since the names were made in that order. The
    // handler keeps a copy, because the local list ends with build.
    tabs.onTabClicked(*this, [this, shops](int index) { select(shops.at(std::size_t(index))); });
    tabs.setSelectIndex(0);
}

void ExchangeShopView::select(const std::string& id)
{
    const ShopRow& chosen = shop(id);
    const auto showIcons = [this](const char* place, const std::vector<std::string>& ids) {
        constexpr float step = 78;
        Node& room = part<Node>(place);
        // The widgets are shared by all tabs, so the last shop's icons must go; they would also be
        // counted in the places below.
        room.removeAllChildren();
        // An icon is already among the children when its place is computed: the first stands at 78
        // - 39 = 39, the second at 156 - 39 = 117.
        for (const std::string& item : ids)
            room.add<QEIcons>(QEIcons::Options{.tips = true})
                .show({.id = item})
                .name(item)
                .size(room.size().height, room.size().height)
                .pos(step * float(room.children().size()) - step / 2, room.size().height / 2);
    };
    label("wares").plain(_TC("shop_integration_tips1"));
    showIcons("reward", chosen.reward);
    label("takes").plain(_TC("shop_integration_tips2"));
    showIcons("coins", chosen.coin_type);
    label("from").plain(_TC("shop_integration_tips3"));
    label("describe").setString(chosen.describe_key);

    // The level itself is enough: where 20 is needed, a lord of 19 is locked out and one of 20 is
    // not.
    const bool locked = game.get<UserLordMgr>().lord.lv < levelFor(id);
    label("locked").tr("word_unlockL", levelFor(id)).visible(locked);
    button("go").visible(!locked);
    button("go").onClicked([this, route = chosen.route] { game.routes.goTo(route); });
}

}

void registerShops(Features& features)
{
    features.view<ExchangeShopView>("app.View.store.ExchangeShopView");
    registerShopWindow(features, "app.View.Expedition.ExpeditionShop");
}

}
