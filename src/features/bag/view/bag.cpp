/*
 * Puts the bag feature together: its two tabbed windows, the offer to buy an item, and the flight
 * of sale proceeds to their counters. registerBag makes the manager, views and pages known and
 * names the targets by which other features reach them. The windows only list tabs and hand
 * arguments to shared pages. Purchases go from offerItem through the count box to the manager's
 * buyItems request.
 */
#include "bag/view/bag.h"

#include "bag/rules/trades.h"
#include "bag/view/pages.h"
#include "game/game_scene.h"
#include "lord/model/lord_mgr.h"
#include "ui/notices/harvest_view.h"
#include "ui/windows/item_count_box.h"
#include "ui/windows/tabbed_window.h"
#include "vip/view/more_vip.h"

namespace vq
{

namespace
{

constexpr const char* bagView = "app.View.Bag.BagView";
constexpr const char* resolveView = "app.View.Bag.ResolveActionView";

// The bag: all that the player has, by kinds, and a page on which he sells many things at once.
class BagView final : public TabbedWindow
{
public:
    using TabbedWindow::TabbedWindow;

    void build() override
    {
        game.get<UserLordMgr>().celebrateAfter(*this);
        // The first five tabs share one page and differ by its argument. 1 to 4 match the numbers
        // of ItemKind::pack, and 0 goes with the tab for everything.
        setTabs({{.text = "word_all", .title = "word_backpack", .page = bagPage, .args = 0},
                 {.text = "word_lordEqu", .title = "word_lordEqu", .page = bagPage, .args = 1},
                 {.text = "word_rankEq", .title = "word_rankEq", .page = bagPage, .args = 2},
                 {.text = "word_materialScience", .title = "word_materialScience", .page = bagPage, .args = 3},
                 {.text = "word_other", .title = "word_other", .page = bagPage, .args = 4},
                 {.text = "word_batchSale", .title = "word_batchSale", .page = pickPage, .args = PickArgs{"sale"}}});
    }
};

// Breaks equipment up into the coins of a shop.
class ResolveActionView final : public TabbedWindow
{
public:
    using TabbedWindow::TabbedWindow;

    void build() override
    {
        setTitleName("word_split");
        // The arguments for both tabs are made while the window is built, before either page is
        // needed.
        setTabs({{.text = "word_rankEq", .page = pickPage, .args = lastingPicks(game.get<UserItemMgr>(), "rank")},
                 {.text = "word_lordEqu", .page = pickPage, .args = lastingPicks(game.get<UserItemMgr>(), "lord")}});
    }
};

// Sells an item of the game's own shop to the player. The ways to get an item call it `item`, other routes `id`.
void offerItem(Game& game, const Value& params)
{
    UserItemMgr& items = game.get<UserItemMgr>();
    const std::string id = params.value("id", params.value("item", ""));
    // Stands for no single item, so it is sent on before any price is looked up.
    if (id == "GEM_RANDOM") {
        game.routes.goTo("gem_buy");
        return;
    }
    const ItemPrice price = items.priceOf(id);
    const int allowed = static_cast<int>(mostToBuy(game.books, id));
    // A caller may lower the limit with maxBuyNum but can't raise it: with 20 allowed, 50 stays 20
    // and 3 becomes 3.
    const int most = std::min(allowed, params.value("maxBuyNum", allowed));
    if (most < price.D_buy_num) {
        // If the rules allow a full step, only the caller's maxBuyNum stands in the way, and a
        // higher VIP level wouldn't help. With a step of 5, 20 allowed and maxBuyNum 3, the
        // message comes at once. With 3 allowed, more VIP is offered first, and the message comes
        // only if that offer isn't made.
        if (allowed >= price.D_buy_num || !offerMoreVip(game, id))
            game.prompts->showMsg("bag_not_for_sale");
        return;
    }
    askItemCount(game,
                 {.titleName = "word_buy",
                  .button = "word_buy",
                  .id = id,
                  .most = most,
                  .interval = price.D_buy_num,
                  .coin = "D",
                  .price = [&game, id](int count) { return diamondsFor(game.books, id, count); }},
                 items, [&items, id](int count) {
                     items.buyItems({id, count});
                 });
}

// What a sale has brought flies from the middle of the screen to its counter.
void flyProceeds(GameScene& scene)
{
    // The listener is added with the scene as its owner and captures the game rather than the
    // scene. Each currency of a sale gets its own flight.
    scene.game.events.addTaskListener(scene, proceedsGained, [&game = scene.game](const TaskEvent& sale) {
        for (const auto& [id, amount] : readRecord<Items>(sale.event.fields))
            HarvestView::play(game, {id, amount, game.stage.centre()});
    });
}

}

void registerBag(Features& features)
{
    features.manager<UserItemMgr>(true);
    features.view<BagView>(bagView);
    features.view<ResolveActionView>(resolveView);
    registerBagPage(features);
    registerPickPage(features);
    registerHeroExp(features);
    registerGainReward(features);
    // Added for every scene, so proceeds can fly wherever the sale was made.
    features.inEveryScene.push_back(flyProceeds);
    features.target("view_bag", [](Game& game, const Value&) { game.get<UserItemMgr>().openView(bagView); });
    // The same function serves callers that pass `id` and those that pass `item`, so one target is
    // enough.
    features.target("app.ui.QECommonBuyItemFrame", offerItem);
}

}
