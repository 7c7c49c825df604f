#pragma once

#include "battle/model/battle_mgr.h"
#include "expedition/rules/actions.h"
#include "shop/model/shop.h"

namespace vq
{

// The two expeditions: how far the player has come on each, his battles and chests there, and the coins' shop. Nothing
// of it comes at login: each opening asks the server.
class ExpeditionMgr final : public MgrBase
{
public:
    static constexpr const char* key = "ExpeditionMgr";
    static constexpr const char *MAP = "app.View.Expedition.ExpeditioinMainView", // the tables spell it so, too
        *ANCIENT_MAP = "app.View.Expedition.ancientEp.AncientEpMap", *SHOP = "app.View.Expedition.ExpeditionShop";
    explicit ExpeditionMgr(Game& its);

    Observable<ExpeditionInfo> info;
    Observable<AncientInfo> ancient;
    // The moment at which the ruins sink, and others rise.
    double ancientEnd() const { return ancientEnd_; }
    TrailProgress progress(Trail trail) const;

    void openMap(Trail trail);
    // Who has come to a trail's end is told so once a session: true the first time.
    bool hearsOfEnd(Trail trail) { return toldEnd_.insert(trail).second; }
    // Asks for the new ruins when the old ones have sunk.
    void renewRuins() { themeView_(); }
    // The formation screen for the stage that comes next.
    void prepareBattle(Trail trail);

    // What lies in a stage's chest, beside the surprises of the expedition's.
    Items chestOf(Trail trail, int stage) const;
    // The chest of the last stage that was won.
    void openChest(Trail trail, Owner& owner, std::function<void()> opened);

    int resetsLeft() const;
    // Whether a day has brought resets since he last looked at the expedition.
    Observable<bool> newResets;
    const Request<action::resetExpedition> reset;

    ExchangeShop shop;
    // Opens the shop from outside the expedition. There nobody has asked the server yet how many coins the player has.
    void openShop();

private:
    void won(Trail trail);
    // What a chest in the ruins held. Where the server doesn't say it, that is what the table has.
    Items fromRuins(const Claimed& found) const;

    const Request<action::viewExpedition> view_, renew_;
    const Request<action::viewRuins> themeView_;
    const Request<action::openExpeditionChest> openBox_;
    const Request<action::openRuinsChest> themeOpenBox_;
    double ancientEnd_ = 0;
    std::set<Trail> toldEnd_;
};

}
