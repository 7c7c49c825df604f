/*
 * Lists the items that give VIP time or points, and lets the player use one from the bag or buy
 * and use it in one step. One base view does the work; the two pages differ in the item type, the
 * server action and the key for the diamond prompt. The window holds both as tabs. A row is drawn
 * from the count in the bag, so a change of the bag redraws the list.
 */
#include "bag/model/item_mgr.h"
#include "ui/icons/icon.h"
#include "ui/tips/tips_items.h"
#include "ui/windows/spend_diamonds.h"
#include "ui/windows/tabbed_window.h"
#include "vip/view/pages.h"
#include "vip/view/vip.h"

namespace vq
{

namespace
{

constexpr auto timePage = "app.vip.view.VipActivationView", pointsPage = "app.vip.view.VipPointView";

// Everything of one kind, to be used from the bag or, where he has none of it, for diamonds.
class VipItemsView : public View
{
public:
    VipItemsView(Game& its, ItemType type, const ServerAction<UseVipItem, VipStanding>& use, const char* promptKey)
        : View(its, "vip_items"), type_(type), use_(use), promptKey_(promptKey)
    {
    }

    void build() override
    {
        game.get<VipMgr>().initVip();
        list("items").show(game.get<VipMgr>().itemsOf(type_),
                           [this](ListRow& row, const std::string& id) { showItem(row, id); });
        game.get<UserItemMgr>().bag.item_list.bindUpdate(
            *this, [this](const std::string&, std::int64_t) { list("items").refresh(); });
    }

private:
    void showItem(ListRow& row, const std::string& id)
    {
        const std::int64_t held = game.books.count(id);
        row.name(id);
        row.part<QEIcons>("icon").show({.id = id, .num = held > 0 ? held : -1});
        row.label("name").setString("item_name_" + id);
        row.label("what").setString(itemDescription(id));
        // One of the two buttons is in sight: use while he holds the item, buy when he has none.
        row.button("use").onClicked([this, id] { use_({id}); }).visible(held > 0);

        auto& buy = row.part<QEUseDiamondBtn>("buy");
        buy.visible(held == 0);
        buy.setOffer([this, id] {
            const auto diamonds = static_cast<int>(game.get<UserItemMgr>().priceOf(id).diamonds(1));
            return Spending{diamonds, tr("notice_buy_item", tr("item_name_" + id), diamonds, tr("item_name_D")),
                            promptKey_};
        });
        // With type 1 the same action pays the price and uses the item, so a bought item needn't
        // pass through the bag.
        buy.onBought(game, [this, id] { use_({id, 1}); });
        if (id == "VIPA1")
            game.controls.registerControlID("btn_use_vip", {.ctrl = held > 0 ? &row.button("use") : &buy});
    }

    ItemType type_;
    // A reference to an action that belongs to VipMgr, which must outlive the view.
    const ServerAction<UseVipItem, VipStanding>& use_;
    const char* promptKey_;
};

// Items that give VIP time.
class VipActivationView final : public VipItemsView
{
public:
    explicit VipActivationView(Game& its)
        : VipItemsView(its, ItemType::VIPA, its.get<VipMgr>().activateVip, "vip_activation_use_diamond_promt_key")
    {
    }
};

// Items that give VIP points.
class VipPointView final : public VipItemsView
{
public:
    explicit VipPointView(Game& its)
        : VipItemsView(its, ItemType::VIPC, its.get<VipMgr>().addVipPoint, "vip_point_use_diamond_promt_key")
    {
    }
};

// Where the player gets more VIP time and more points.
class VipActiveView final : public TabbedWindow
{
public:
    using TabbedWindow::TabbedWindow;

    void build() override
    {
        setTitleName("word_VIP");
        // Callers open a page by its place, 0 for time and 1 for points, so the order must stay.
        setTabs({{.text = "vip_activation", .page = timePage}, {.text = "word_point", .page = pointsPage}});
    }
};

}

void registerVipItems(Features& features)
{
    features.view<VipActiveView>(vipActiveView);
    features.view<VipActivationView>(timePage);
    features.view<VipPointView>(pointsPage);
}

}
