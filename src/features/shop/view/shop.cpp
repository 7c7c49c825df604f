#include "shop/view/shop.h"

#include "lord/model/lord_mgr.h"
#include "shop/rules/shop.h"
#include "ui/icons/icon.h"
#include "ui/view.h"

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

    void showRow(ListRow& row, const std::string& id);
    void select(const std::string& id);

    std::string selected_;
};

void ExchangeShopView::build()
{
    std::vector<std::string> shops;
    for (const auto& [id, row] : game.device.tables.get<ShopRow>())
        if (row.open == 1 && (row.entrance_id != "CROSS_ARENA" || game.device.config.OPEN_CROSS_ARENA))
            shops.push_back(id);
    std::ranges::stable_sort(shops, {}, [this](const std::string& id) { return levelFor(id); });
    part<Node>("shop").visible(!shops.empty());
    label("none").visible(shops.empty());
    if (!shops.empty())
        select(shops.front());
    list("shops").show(std::move(shops), [this](ListRow& row, const std::string& id) { showRow(row, id); });
}

void ExchangeShopView::showRow(ListRow& row, const std::string& id)
{
    row.name(id);
    row.picture("back").picture(id == selected_ ? "row_selected" : "row");
    row.picture("link").visible(id == selected_);
    row.label("name").setString(shop(id).panel_key);
    row.onClicked([this, id] {
        select(id);
        list("shops").refresh();
    });
}

void ExchangeShopView::select(const std::string& id)
{
    selected_ = id;
    const ShopRow& chosen = shop(id);
    const auto showIcons = [this](const char* place, const std::vector<std::string>& ids) {
        constexpr float step = 78;
        Node& room = part<Node>(place);
        room.removeAllChildren();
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
