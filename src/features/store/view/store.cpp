/*
 * Puts the shops of StoreMgr into one window with tabs and registers the manager, the window and
 * the pages that the tabs name. Three tabs share the goods page and differ in the shop handed to
 * it, while the soul stones have their own page. The hero shop also gets the month card at its
 * side.
 */
#include "store/view/store.h"

#include "shop/view/shop.h"
#include "store/model/store_mgr.h"
#include "store/view/pages.h"
#include "ui/windows/tabbed_window.h"

namespace vq
{

namespace
{

constexpr auto goodsPage = "app.View.store.GoodsPage";

// What the store is opened with.
struct AtShop {
    int tab_index = 1; // from 1: deals, heroes, soul stones, mystery
    static void fields(auto& f) { f("tab_index", &AtShop::tab_index); }
};

// Four shops, a tab each. A shop that isn't open yet has none.
class StoreView final : public TabbedWindow
{
public:
    using TabbedWindow::TabbedWindow;

    void build() override
    {
        auto& store = game.get<StoreMgr>();
        setTabs({tab(store.deals, goodsPage), tab(store.heroes, goodsPage, cardPanel),
                 tab(store.soulStones, soulStonePage), tab(store.mystery, goodsPage)});
    }

    // Callers count tabs from 1 and the window from 0, so 2 becomes 1, the heroes. Without an
    // index the deals open.
    void show(const ViewArgs& args) override { TabbedWindow::show(AtTab{args.as<AtShop>().tab_index - 1}); }

private:
    // The shop's key gives both the tab's text and its lock; an empty reason from whyLocked()
    // means that it is open.
    WindowTab tab(Shop& shop, const char* page, const char* aside = "")
    {
        return {.text = "word_" + shop.key(),
                .title = "word_Shop",
                .page = page,
                .args = ShopArgs{&shop, true, aside},
                .shown = [this, key = shop.key()] { return game.unlocks.whyLocked(key).empty(); }};
    }
};

}

void registerStore(Features& features)
{
    features.manager<StoreMgr>();
    features.view<StoreView>(storeView);
    registerShopWindow(features, goodsPage);
    registerSoulStonePage(features);
    registerCardPanel(features);
}

}
