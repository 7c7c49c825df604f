#pragma once

#include "battle/model/battle_mgr.h"
#include "shop/model/shop.h"
#include "tower/rules/actions.h"

namespace vq
{

// After a sweep. Under `data` stands the answer, and in `num` how many floors it took.
inline constexpr const char* RAIDS_DNF_EVENT = "RAIDS_DNF_EVENT";

// What the windows of the daily reward and of the targets are opened with. "DG7" in `lv` is the seventh floor.
struct TowerDailyReward : TowerGift {
    std::string lv;
};
struct TowerTargets {
    std::string lv;
    std::map<std::string, TowerGift> reward;
};

// The twelve towers, and the player's run up one of them. Nothing of it comes at login: each opening asks the server.
class ChallengeDungeonMgr final : public MgrBase
{
public:
    static constexpr const char* key = "DungeonMgr";
    static constexpr const char *ENTRY = "app.dungeon.view.DungeonEntryView",
                                *MAIN = "app.dungeon.view.DungeonMainView",
                                *REWARD = "app.dungeon.view.DungeonRewardView",
                                *RAIDS = "app.dungeon.view.DungeonRaidsView",
                                *USE_DIAMOND = "app.dungeon.view.DungeonUseDiamondView",
                                *RANK = "app.dungeon.view.DungeonRankView", *VIDEO = "app.dungeon.view.DnfVideoView",
                                *DAILY_REWARD = "app.dungeon.view.DungeonDailyRewardView",
                                *TARGET_REWARD = "app.dungeon.view.DungeonTargetRewardView",
                                *SUMMIT = "app.dungeon.view.DungeonSummitView",
                                *SHOP = "app.View.Expedition.ExpeditionShop";
    explicit ChallengeDungeonMgr(Game& its);

    Observable<TowerList> towers;
    Observable<TowerRun> run; // the last one that the server told of

    // The run that is under way, or else the towers.
    void openDungeonEntryView();
    // The towers in any case.
    void openTowerList();
    // The server takes the price of a reset where one is needed.
    void enter(const std::string& tower);
    void openRanking();

    // The tower that he is climbing, which keeps him out of the others; empty when there is none.
    const std::string& getType() const { return chooseType_; }
    // That of the last floor won, or else the last one chosen.
    int startingDifficulty() const;
    void setLastDCLV(int difficulty) { dc_lv_ = difficulty; }
    int retriesLeft() const;
    // Whether a floor was won in this run; nothing for one that the run doesn't show.
    std::optional<bool> bolDnfLvMatch(const std::string& floorKey) const;

    // A battle on the run's next floor, with all that follows it.
    BattleRequest battleFor(const TowerFloor& floor);
    void playVideo(const OfFloor& floor, const std::string& kind);
    // Call it when no target's reward is left to take.
    void targetsTaken();

    ExchangeShop shop;

    const Request<action::claimTower> getReward;
    const Request<action::leaveTower> giveUpDNF;
    const Request<action::buyRetry> buyTimes;
    const Request<action::sweepTower> rushDnf;
    const Request<action::rankClimbers> ranking{*this};
    const Request<action::viewFloorVideos> videoView{*this};
    const Request<action::claimDailyClimb> getDailyReward;
    const Request<action::claimFloorTarget> getTargetReward;

private:
    void hear(const std::variant<TowerList, TowerRun>& told);
    void show(TowerList list);
    void show(TowerRun told);
    void fought(const TowerFloor& floor, bool won);
    void swept(const TowerSweep& sweep);
    void changeRun(FunctionRef<void(TowerRun&)> change);

    const Request<action::viewTowers> view_;
    const Request<action::enterTower> enter_;
    std::string chooseType_;
    std::string newTop_; // the tower that he has just climbed for the first time
    int dc_lv_ = hardestClimb;
};

}
