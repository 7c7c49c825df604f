#pragma once

#include "arena/rules/actions.h"
#include "battle/model/battle_mgr.h"
#include "shop/model/shop.h"

namespace vq
{

// One of the arenas: the player's place there, whom he can meet, and the way into a battle and back. Nothing of it
// comes at login; each opening asks the server, and so does the way back from a battle.
class Arena : public MgrBase
{
public:
    const ArenaKind& arena;

    // Its windows, in the manager's own folder.
    static constexpr const char *MAIN = "ArenaMainView", *RANK = "ArenaRankView", *LOG = "ArenaLogView",
                                *REWARD = "ArenaRewardView", *SHOP = "ArenaShopView";
    BaseView* openWindow(std::string_view name, const ViewArgs& args = {}) { return openView(pathOf(name), args); }

    // ---- As last told. `info` is written first.

    Observable<ArenaInfo> info;
    Observable<ArenaFighters> opponents;
    Observable<ArenaTries> tries;
    Observable<ArenaLog> log;
    // Moments of the server's clock: the next settlement, when he has rested, when he can have other opponents.
    Observable<std::optional<double>> settles, restsUntil, renewal;

    // The main window, once its data is there, and then perhaps another one.
    void openArenaView(std::function<void()> then = {});
    // The large pack is offered once while he is there, however often he leaves for a battle.
    bool hasOfferedPack = false;
    // The place that he has been shown last; 0 before.
    int shownRank = 0;
    // Asks how things stand, without a window.
    void look(std::function<void()> then = {});
    void openRankList();
    void OpenArenaLog();
    // The latest battles, without a word to the player.
    void readNews() { news_(); }
    virtual void openShop() = 0;

    void refreshRank();
    // Leads to the formation screen, or tells the player why he can't fight. `onSwordChange` hears how strong the
    // opponent is by now.
    void challenge(const ArenaFighter& opponent, std::function<void(std::int64_t)> onSwordChange = {});
    void PlayBack(const std::string& pk_key);

    const ServerAction<ArenaRankPage, ArenaRanking> ranking;
    const ServerAction<OfArenaPlace, Admired> AdmireHero;
    const ServerAction<NoParams, ArenaTries> BuyTimes;
    const ServerAction<NoParams> refreshWaitTime;

    int ownRank() const { return info->my_info ? info->my_info->rank : 0; }
    int triesBought() const { return bought_; } // today
    // 0 before he has looked at the arena.
    int getAttackNums() const { return tries->attack_num; }
    virtual bool bolAdmiredTimes() const { return canAdmire(game.books, arena); }

protected:
    Arena(Game& its, const ArenaKind& kind, const std::string& modulePath);

private:
    std::string pathOf(std::string_view name) const;
    const char* preWarPath() const;
    bool isOpen() const;
    void take(const ArenaInfo& told);
    BattleRequest battleWith(const ArenaFighter& opponent);

    const ServerAction<NoParams, ArenaInfo> view_;
    const ServerAction<NoParams, OtherOpponents> refresh_;
    const ServerAction<NoParams, ArenaLog> log_, news_;
    int bought_ = 0;
};

// That of the player's own world.
class ArenaMgr final : public Arena
{
public:
    static constexpr const char* key = "ArenaMgr";
    static constexpr const char *heroPage = "app.arena.view.heroArenaShopView",
                                *hallowPage = "app.arena.view.hallowArenaShopView";
    explicit ArenaMgr(Game& its);

    ExchangeShop heroShop, hallowShop;
    void openShop() override { openWindow(SHOP); }

private:
    ArenaPlace place_;
};

// That of all worlds.
class CrossArenaMgr final : public Arena
{
public:
    static constexpr const char* key = "CrossArenaMgr";
    static constexpr const char* shopWindow = "app.CrossArena.view.CrossArenaShopView";
    explicit CrossArenaMgr(Game& its);

    ExchangeShop itemShop;
    void openShop() override { itemShop.open(); }
    // Only while the list of challenges says that it is open.
    bool bolAdmiredTimes() const override;
};

}
