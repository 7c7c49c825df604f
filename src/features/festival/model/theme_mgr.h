#pragma once

#include "festival/rules/actions.h"
#include "game/server_action.h"
#include "shop/model/shop.h"

namespace vq
{

// One of the festival's three shops.
class ThemeShop final : public Shop
{
public:
    ThemeShop(class ThemeActivityMgr& manager, ThemeShopType type, const char* key);

    std::vector<std::string> coins() const override;
    void load() override;
    void buy(const ShopOffer& offer, int count) override;

private:
    Shelf goods() const;

    ThemeActivityMgr& manager_;
    ThemeShopType type_;
    Owner untilClosed_;
};

// The festival that runs: what the player and the world have reached in it, and all that can be done there. What he
// wins is his with the server's answer; the wheel and the eggs show it only afterwards.
class ThemeActivityMgr final : public MgrBase
{
public:
    static constexpr const char* key = "ThemeActivityMgr";
    explicit ThemeActivityMgr(Game& its);

    static constexpr const char* view = "app.View.ThemeActivity.ThemeActivityView";

    ThemeActivity festival;
    // When the server last told of it, which it does whenever something there begins or ends.
    Observable<double> told{0};

    // Blank for a theme that this program doesn't know. Such a festival doesn't count as open.
    const Theme& theme() const;
    bool isOpen() const;
    // The key of a text in the words of the theme, where it has its own: "theme_about_2_WINTER" for "theme_about_2".
    std::string wordsOf(const std::string& key) const;

    // Asks for its newest state, and opens the window.
    void openThemeActivityView();

    const Request<action::claimThemeStep> getReward;
    const Request<action::buyInTheme> buyItem;
    const Request<action::breakEgg> breakEgg{*this};
    const Request<action::viewEggLog> getEggLog{*this};
    const Request<action::turnThemeWheel> getLotteryReward{*this};
    const Request<action::takeThemePlace> getRankReward;
    const Request<action::likeInTheme> getLikeReward;

    ThemeShop store, mountStore, mountBox;

private:
    friend class ThemeShop;

    void onLogin(const LoginBlocks& blocks, Hold) override;
    void follow();
    void comeHome();

    const Request<action::viewFestival> view_, refresh_;
    Owner alarm_;
};

}
