#pragma once

#include "battle/model/battle_mgr.h"
#include "island/rules/actions.h"

namespace vq
{

// The player's islands: who holds which point, what his spies have seen there, and all that he does about it. The land
// itself stands in the tables (island/rules/points.h).
class ResIslandMgr final : public MgrBase
{
public:
    static constexpr const char* key = "resIslandMgr";
    static constexpr auto thankRevengeView = "app.View.resIsland.ResThankRevengeView";
    explicit ResIslandMgr(Game& its);
    void onLogin(const LoginBlocks&, Hold) override;

    IslandView island;
    std::optional<std::int64_t> shownMedals; // as the player has seen them last
    IslandDay day;
    // The spies' reports by point. IslandPoint doesn't say which guards stand there, so a report counts until the
    // server tells of its point anew.
    BindableArray<SpyReport> spied;

    // ---- Points

    // Null for a point that is still under its fog.
    const IslandPoint* pointAt(const std::string& id) const { return island.builds.find(id); }
    // Seconds until the player may look for another rival there.
    std::int64_t changeLeft(const std::string& id) const;
    bool isProtected() const;
    bool isProtected(const IslandPoint& point) const;
    // A random point among those that such a holder has; empty without any.
    std::string getRandomIdByOccupyType(OCCUPIED_BY holder) const;

    // The point to which the map leads the player, wherever he is; empty when it leads nowhere.
    Observable<std::string> lead_id;
    // The point that the player has won last, until the map has shown it.
    const std::string& wonPoint() const { return won_; }
    void forgetWonPoint() { won_.clear(); }

    // A battle for a point, with all that follows it.
    BattleRequest battleFor(const std::string& id);

    // What the player's points have yielded has been fetched. Without an entry there was nothing.
    Signal<const Items&> harvested;

    // ---- Requests

    const Request<action::viewIslands> view;
    const Request<action::refreshIslands> refresh;
    const Request<action::liftFog> unlockFog{*this};
    void changeRival(const std::string& id);
    // The report comes into `spied`; `failed` follows when there will be none.
    void spy(const std::string& id, Owner& owner, std::function<void()> failed = {});
    bool isSpying() const { return spy_.waiting(); }
    const Request<action::setIslandGuard> setGuard;
    const Request<action::fetchYield> getReward;
    const Request<action::viewIslandDay> viewDay{*this, {.silent = true}};

private:
    void hear(IslandNews news, int refreshed = 0);
    void awaitRefresh();

    const Request<action::changeRival> change_;
    const Request<action::spyOnIsland> spy_;
    std::int64_t toldAt_ = 0; // when the server last told of all points
    std::int64_t watchedUntil_ = 0;
    std::string won_;
    Owner untilRefresh_;
};

}
