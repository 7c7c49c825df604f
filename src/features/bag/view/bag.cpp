#include "bag/view/bag.h"

#include "bag/view/pages.h"
#include "hero/model/hero_mgr.h"
#include "ui/windows/item_count_box.h"
#include "ui/windows/spend_diamonds.h"
#include "ui/windows/tabbed_window.h"
#include "vip/model/vip_mgr.h"

namespace vq
{

namespace
{

constexpr const char* bagView = "app.View.Bag.BagView";
constexpr const char* resolveView = "app.View.Bag.ResolveActionView";

class BagView final : public TabbedWindow
{
public:
    using TabbedWindow::TabbedWindow;

    void build() override
    {
        setTitleName("word_backpack");
        setTabs({{.text = "word_all", .page = bagPage, .args = 0},
                 {.text = "word_lordEqu", .page = bagPage, .args = 1},
                 {.text = "word_rankEq", .page = bagPage, .args = 2},
                 {.text = "word_materialScience", .page = bagPage, .args = 3},
                 {.text = "word_other", .page = bagPage, .args = 4},
                 {.text = "word_batchSale", .page = pickPage, .args = std::string("sale")}});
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
        setTabs({{.text = "word_rankEq", .page = pickPage, .args = std::string("rank")},
                 {.text = "word_lordEqu", .page = pickPage, .args = std::string("lord")}});
    }
};

// Sells an item of the game's own shop to the player. The ways to get an item call it `item`, other routes `id`.
void offerItem(Game& game, const Value& params)
{
    UserItemMgr& items = game.get<UserItemMgr>();
    const std::string id = params.value("id", params.value("item", ""));
    if (id == "GEM_RANDOM") {
        game.routes.goTo("gem_buy");
        return;
    }
    const ItemPrice price = items.priceOf(id);
    const int most = std::min(price.D_num_limit, params.value("maxBuyNum", price.D_num_limit));
    if (price.D_purchase <= 0 || most < price.D_buy_num)
        return game.prompts->showMsg("bag_not_for_sale");
    askItemCount(game,
                 {.titleName = "word_buy",
                  .button = "word_buy",
                  .id = id,
                  .most = most,
                  .interval = price.D_buy_num,
                  .coin = "D",
                  .price = [price](int count) { return price.diamonds(count); }},
                 items, [&items, id](int count) {
                     items.buyItem({id, count});
                 });
}

// ---- The tour: a lord who has everything looks at his bag

Views& views(Game& game)
{
    return game.scenes.getScene()->views;
}

View& page(Game& game)
{
    View* page = dynamic_cast<TabbedWindow&>(*views(game).top()).page();
    require(page != nullptr, "the window has no page");
    return *page;
}

void tap(Game& game, const Node& node)
{
    game.stage.tap(node.worldBounds().centre());
}

void registerStops(Features& features)
{
    auto stop = [&](const std::string& name, std::function<void(Game&)> show) {
        features.stop("bag-" + name, std::move(show), "lord60");
    };
    auto window = [&](const std::string& name, const char* path, int tab) {
        stop(name, [path, tab](Game& game) { views(game).open(path, AtTab{tab}); });
    };
    auto press = [&](const std::string& name, const char* button) {
        stop(name, [button](Game& game) { tap(game, page(game).button(button)); });
    };
    const auto pickSome = [](Game& game) {
        for (const auto& [key, goods] : game.get<UserItemMgr>().goods)
            if (const Node* cell = page(game).list("goods").getItem(key); cell && key.size() % 3 != 0)
                tap(game, *cell);
    };
    // A new lord's first hero.
    features.stop("bag-hero-joins", [](Game& game) { game.get<UserItemMgr>().useItem("HC5", 1); });
    window("all", bagView, 0);
    window("equipment", bagView, 1);
    stop("equipment-other", [](Game& game) {
        for (const auto& [key, goods] : game.get<UserItemMgr>().goods)
            if (const Node* cell = page(game).list("goods").getItem(key); cell && goods.id == "EQ6_2")
                tap(game, *cell);
    });
    press("equipment-sell", "sell");
    window("ranks", bagView, 2);
    window("materials", bagView, 3);
    window("packs", bagView, 4);
    press("packs-use", "use");
    stop("heroes", [](Game& game) { game.get<UserItemMgr>().useItem("EXPH2", 1); });
    stop("heroes-fed", [](Game& game) { game.get<HeroMgr>().lvUp({"H1", "EXPH4", 30}); });
    window("sale", bagView, 5);
    stop("sale-picked", pickSome);
    press("sale-sold", "go");
    window("apart", resolveView, 0);
    window("apart-lord", resolveView, 1);
    stop("apart-picked", pickSome);
    press("apart-question", "go");
    stop("box", [](Game& game) { game.get<UserItemMgr>().useItem("GIFT2", 2); });
    stop("card", [](Game& game) { game.get<UserItemMgr>().useItem("HC5", 1); });
    stop("buy", [](Game& game) { game.routes.accessRoute(7, {{"item", "FS2"}}); });
    const Spending hurry{.num = 120, .tips = "Let the builders work through the night?", .promptKey = "tour"};
    stop("diamonds", [hurry](Game& game) { spendDiamonds(game, hurry, game, [] {}); });
    stop("diamonds-short", [](Game& game) {
        game.user.score().set("D", 7);
        tap(game, *game.controls.getControlById("btn_msgbox_confirm")->ctrl);
    });
}

}

void registerBag(Features& features)
{
    features.manager<UserItemMgr>(true);
    features.manager<VipMgr>(true);
    features.view<BagView>(bagView);
    features.view<ResolveActionView>(resolveView);
    registerBagPage(features);
    registerPickPage(features);
    registerHeroExp(features);
    registerGainReward(features);
    features.targets["app.ui.QECommonBuyItemFrame"] = offerItem;

    registerStops(features);
}

}
