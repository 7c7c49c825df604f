/*
 * Keeps a timed festival in step with the server: its icon, its three shops and its rewards.
 * follow() is the centre: login, an answer to view_ or refresh_ and a refused refresh lead to it,
 * and it sets or removes the icon and an alarm for the next turning point, whose refresh leads
 * back to it. The shops build their shelves from the theme and the festival state held by the
 * manager, and send purchases back through it. When a purchase succeeds, they are loaded again
 * before the reward is shown.
 */
#include "festival/model/theme_mgr.h"

#include "bag/model/gained.h"
#include "game/call_at.h"
#include "game/plot_event.h"
#include "game/scene_ids.h"
#include "overlay/model/ui_mgr.h"

namespace vq
{

namespace
{

constexpr auto feature = "THEME_ACTIVITY";

std::vector<ShopOffer> goodsOf(const std::vector<ThemeGood>& goods, const BindableArray<int, int>& bought)
{
    std::vector<ShopOffer> offers;
    for (const ThemeGood& good : goods) {
        // An offer's id is its place counted from 1: the first good is 1, both in the counts of
        // what was bought and in the order. Skipping a good here would shift the ids after it.
        const int id = int(offers.size()) + 1;
        offers.push_back({.id = std::to_string(id),
                          .order = {{"id", id}},
                          .goods = good.sell_item,
                          .price = good.consume_item,
                          .bought = bought.get(id),
                          .limit = good.limit});
    }
    return offers;
}

std::vector<ShopOffer> boxesOf(const std::vector<MountBox>& boxes)
{
    std::vector<ShopOffer> offers;
    for (const MountBox& box : boxes) {
        std::vector<std::string> gifts;
        for (const auto& [id, num] : box.gift)
            gifts.push_back(fmt::format("+ {}\u00a0×{}", tr("item_name_" + id), num));
        const int id = int(offers.size()) + 1;
        offers.push_back({.id = std::to_string(id),
                          .order = {{"id", id}},
                          .goods = box.item_receive,
                          .price = {{"D", box.price}},
                          .usualPrice = box.original_price,
                          .limit = mostBoxesAtOnce,
                          .gives = listed(gifts),
                          .inNumbers = true});
    }
    return offers;
}

}

ThemeShop::ThemeShop(ThemeActivityMgr& manager, ThemeShopType type, const char* key)
    : Shop(key), manager_(manager), type_(type)
{
}

std::vector<std::string> ThemeShop::coins() const
{
    return type_ == ThemeShopType::store ? std::vector{manager_.theme().coin} : std::vector<std::string>();
}

Shelf ThemeShop::goods() const
{
    const Theme& theme = manager_.theme();
    const ThemeActivity& festival = manager_.festival;
    const auto closes = double(festival.time_arr->reward_time);
    switch (type_) {
    case ThemeShopType::store:
        return {.offers = goodsOf(theme.store, festival.state.shop), .closes = closes};
    case ThemeShopType::mountStore:
        return {.offers = goodsOf(theme.mount_store, festival.state.shop2), .closes = closes};
    case ThemeShopType::mountBox:
        break;
    }
    // The box shop closes with shop1.end, the two stores with reward_time.
    return {.offers = boxesOf(theme.mount_box_price), .closes = double(festival.shop1.end)};
}

// When it closes, all that stood there goes.
void ThemeShop::load()
{
    // An open shop asks for load() again at its closing time. The test is strict, so at exactly
    // that time it counts as closed and the offers are cleared.
    Shelf fresh = goods();
    const bool isOpen = manager_.game.serverTime.now() < fresh.closes;
    if (!isOpen)
        fresh.offers.clear();
    callAt(manager_.game, untilClosed_, isOpen ? fresh.closes : 0, [this] { load(); });
    // Moved last, since fresh.closes is still needed for the alarm.
    shelf = std::move(fresh);
}

void ThemeShop::buy(const ShopOffer& offer, int count)
{
    manager_.buyItem({type_, offer.order.at("id"), count});
}

// clang-format off
ThemeActivityMgr::ThemeActivityMgr(Game& its)
    : MgrBase(its, "app.Mgr.ThemeActivityMgr"),
      getReward(*this, {.done = [this](auto&, auto& got) { showRewards(game, {got.reward_list}); }}),
      buyItem(*this, {.done = [this](auto&, auto& got) {
          for (ThemeShop* shop : {&store, &mountStore, &mountBox})
              shop->load();
          showRewards(game, {got.reward_list});
      }}),
      getRankReward(*this, {.done = [this](auto&, auto&) { showRewards(game, {themePlace(game.books).reward}); }}),
      getLikeReward(*this, {.done = [this](auto&, auto&) { showRewards(game, {theme().like_reward}); }}),
      store(*this, ThemeShopType::store, "THEMESTORE"),
      mountStore(*this, ThemeShopType::mountStore, "THEMEMOUNTS"),
      mountBox(*this, ThemeShopType::mountBox, "THEMEBOXES"),
      view_(*this, {.done = [this](auto&, auto&) { follow(); }}),
      refresh_(*this, {.done = [this](auto&, auto&) { follow(); },
                       .refused = [this](auto&, auto&) { follow(); }, // it may be over without an answer
                       .silent = true})
// clang-format on
{
    keep(festival);
    game.events.addTaskListener(*this, PlotEvent::EnterScene, [this](const TaskEvent& entry) {
        if (isHome(entry.event.get<std::string>("scene")))
            comeHome();
    });
}

void ThemeActivityMgr::onLogin(const LoginBlocks&, Hold)
{
    follow();
}

const Theme& ThemeActivityMgr::theme() const
{
    // One shared empty theme stands in when none is known, so callers get a valid reference and
    // needn't test for null.
    static const Theme none;
    const Theme* known = themeOf(game.books);
    return known ? *known : none;
}

std::string ThemeActivityMgr::wordsOf(const std::string& key) const
{
    // For theme 7 and the key "title", "title_7" is taken if the current language has it,
    // otherwise "title".
    std::string own = fmt::format("{}_{}", key, festival.theme_id);
    return LangManager::current().hasKey(own) ? own : key;
}

bool ThemeActivityMgr::isOpen() const
{
    return game.device.config.OPEN_THEME_ACTIVITY && themeOf(game.books) && festival.turnsAfter(game.books.now()) > 0;
}

// Shows the festival's icon as long as it is open, with its own picture and name. Whenever something of it begins or
// ends, the server is asked anew: only it knows who has won, and what comes next.
void ThemeActivityMgr::follow()
{
    const double now = game.serverTime.now();
    auto& offers = game.get<CommunicateUIMgr>().offers;
    const IconOffer offer{.picture = "go_theme_" + festival.theme_id, .text = "theme_" + festival.theme_id};
    if (!isOpen())
        offers.remove(feature);
    else if (offers.get(feature).text != offer.text)
        offers.set(feature, offer);
    // The alarm is set one second after the turning point: one at 1000 gives 1001. With nothing
    // ahead the time passed is 0.
    const auto turns = double(festival.turnsAfter(std::int64_t(now)));
    callAt(game, alarm_, turns > 0 ? turns + 1 : 0, [this] {
        told = told.get(); // what has ended shows at once, however late the answer comes
        refresh_();
    });
    // Set after a refusal too, since that also ends here. comeHome() measures from it, and the
    // alarm above leaves its value as it was.
    told = now;
}

// What the player has done out there may have finished a task. Only the server counts it.
void ThemeActivityMgr::comeHome()
{
    constexpr double fresh = 30;
    // With told at 100, coming home at 130 asks nothing and at 131 does. Without a festival id, or
    // while the feature is locked, no request goes out.
    if (game.device.config.OPEN_THEME_ACTIVITY && !festival.theme_id.empty() &&
        game.unlocks.whyLocked(feature).empty() && game.serverTime.now() - told > fresh)
        refresh_();
}

void ThemeActivityMgr::openThemeActivityView()
{
    view_({}, *this, [this](auto&) {
        // Tested after the answer, because the festival may have ended since the icon was drawn.
        if (isOpen())
            openView(view);
        else
            game.prompts->showMsg("activity_alreadyEnd");
    });
}

}
