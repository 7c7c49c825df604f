#include "festival/model/theme_mgr.h"

#include "bag/model/gained.h"
#include "overlay/model/ui_mgr.h"

namespace vq
{

namespace
{

constexpr auto viewAction = "FeedAction.themeActivity", icon = "THEME_ACTIVITY";

std::vector<ShopOffer> goodsOf(const std::vector<ThemeGood>& goods, const BindableArray<int, int>& bought)
{
    std::vector<ShopOffer> offers;
    for (const ThemeGood& good : goods) {
        const int id = int(offers.size()) + 1;
        offers.push_back({.id = std::to_string(id),
                          .goods = good.sell_item,
                          .price = good.consume_item,
                          .bought = bought.get(id),
                          .limit = good.limit,
                          .isSingle = true});
    }
    return offers;
}

std::vector<ShopOffer> boxesOf(const std::vector<MountBox>& boxes)
{
    constexpr int most = 99;
    std::vector<ShopOffer> offers;
    for (const MountBox& box : boxes) {
        Items goods = box.item_receive;
        goods.insert(box.gift.begin(), box.gift.end());
        offers.push_back({.id = std::to_string(offers.size() + 1),
                          .goods = goods,
                          .price = {{"D", box.price}},
                          .usualPrice = box.original_price,
                          .limit = most});
    }
    return offers;
}

}

ThemeShop::ThemeShop(ThemeActivityMgr& manager, ThemeShopType type, const char* key)
    : Shop(key), manager_(manager), type_(type)
{
}

void ThemeShop::load()
{
    const Theme* theme = manager_.theme();
    const ThemeState& state = manager_.festival.state;
    if (theme)
        shelf = {.offers = type_ == ThemeShopType::mountBox ? boxesOf(theme->mount_box_price)
                           : type_ == ThemeShopType::store  ? goodsOf(theme->store, state.shop)
                                                            : goodsOf(theme->mount_store, state.shop2)};
}

void ThemeShop::buy(const ShopOffer& offer, int count)
{
    manager_.buyItem({type_, std::stoi(offer.id), count});
}

// clang-format off
ThemeActivityMgr::ThemeActivityMgr(Game& its)
    : MgrBase(its, "app.Mgr.ThemeActivityMgr"),
      getReward(*this, "FeedAction.getThemeReward",
                {.rule = [](Ledger& me, auto& which, auto&) { claimThemeStep(me, which); },
                 .done = [this](auto&, auto& got) { showRewards(game, {got.reward_list}); }}),
      buyItem(*this, "FeedAction.themeShopping",
              {.rule = [](Ledger& me, auto& order, auto& got) { buyInTheme(me, order, got.reward_list); },
               .done = [this](auto&, auto& got) {
                   for (ThemeShop* shop : {&store, &mountStore, &mountBox})
                       shop->load();
                   showRewards(game, {got.reward_list});
               }}),
      breakEgg(*this, "FeedAction.themeEgg",
               {.rule = [](Ledger& me, auto& egg, auto& got) { breakThemeEgg(me, egg.type, got.reward); }}),
      getEggLog(*this, "FeedAction.eggLog"),
      getLotteryReward(*this, "FeedAction.themeLottery",
                       {.rule = [](Ledger& me, auto&, auto& stop) { turnThemeWheel(me, stop.reward_list); }}),
      getRankReward(*this, "FeedAction.getThemeRankReward",
                    {.rule = [](Ledger& me, auto&, auto&) { takeThemePlace(me); },
                     .done = [this](auto&, auto&) { showRewards(game, {themePlace(game.books).reward}); }}),
      getLikeReward(*this, "FeedAction.getLikeReward",
                    {.rule = [](Ledger& me, auto& whom, auto&) { likeInTheme(me, whom.uid_w); },
                     .done = [this](auto&, auto&) { showRewards(game, {theme()->like_reward}); }}),
      store(*this, ThemeShopType::store, "THEMESTORE"),
      mountStore(*this, ThemeShopType::mountStore, "THEMEMOUNTS"),
      mountBox(*this, ThemeShopType::mountBox, "THEMEBOXES"),
      view_(*this, viewAction, {.loads = ThemeActivity::block, .done = [this](auto&, auto&) { follow(); }}),
      refresh_(*this, viewAction, {.loads = ThemeActivity::block, .done = [this](auto&, auto&) { follow(); }, .silent = true})
// clang-format on
{
    keep(festival);
}

void ThemeActivityMgr::onLogin(const LoginBlocks&, Hold)
{
    follow();
}

bool ThemeActivityMgr::isOpen() const
{
    return game.device.config.OPEN_THEME_ACTIVITY && theme() && !festival.time_arr->isOver(game.books.now());
}

// The icon stands while there is a festival. With its end another begins, which only the server knows.
void ThemeActivityMgr::follow()
{
    auto& offers = game.get<CommunicateUIMgr>().offers;
    if (!isOpen())
        offers.remove(icon);
    else if (!offers.contains(icon))
        offers.set(icon, {});
    alarm_.end();
    if (const double left = double(festival.time_arr->reward_time) - game.serverTime.now(); left > 0)
        game.timers.performWithDelay(
            alarm_, [this] { refresh_(); }, left + 1);
}

void ThemeActivityMgr::openThemeActivityView()
{
    view_({}, *this, [this](auto&) {
        if (isOpen())
            openView(view);
        else
            game.prompts->showMsg("activity_alreadyEnd");
    });
}

}
