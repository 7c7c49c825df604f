#pragma once

#include "battle/model/battle_mgr.h"
#include "campaign/rules/actions.h"

namespace vq
{

namespace CampaignEvent
{
// After each battle, won or lost, and after a single sweep; the second after a long sweep. Under `data` stands the
// answer with stage_id, dungeon_type, win and, for sweeps, num.
inline constexpr const char* CHALLENGE_FB = "CHALLENGE_FB";
inline constexpr const char* CHALLENGE_TENFB = "CHALLENGE_TENFB";
// For the surprise boxes: a reply has brought one (`box`); a sweep has been shown, and it may be offered.
inline constexpr const char* surpriseBoxFound = "surpriseBoxFound";
inline constexpr const char* surpriseBoxDue = "surpriseBoxDue";
}

// What the map is opened with, also by the route "dungeon".
struct AtCampaign {
    std::optional<DungeonType> type;
    std::string chapterId;
    std::string stageId;    // becomes the lead stage
    bool bAutoOpen = false; // its chapter opens at once

    static void fields(auto& f)
    {
        f("type", &AtCampaign::type);
        f("chapterId", &AtCampaign::chapterId);
        f("stageId", &AtCampaign::stageId);
        f("bAutoOpen", &AtCampaign::bAutoOpen);
    }
};

// The player's way through the campaign. What he has reached is asked of the rules, with `game.books`.
class CampaignDungeonMgr final : public MgrBase
{
public:
    static constexpr const char* key = "dungeonMgr";
    static constexpr const char *MAP = "app.View.dungeon.DungeonMap", *MAP_DETAIL = "app.View.dungeon.DungeonMapDetail",
                                *STAGE_DETAIL = "app.View.dungeon.StageDetail",
                                *RAIDS_VIEW = "app.View.dungeon.RaidsView",
                                *RESET_VIEW = "app.View.dungeon.StageResetView",
                                *BOX_RECV_VIEW = "app.View.dungeon.BoxRecvView",
                                *MOMENT_VIEW = "app.View.dungeon.StageMoment";
    explicit CampaignDungeonMgr(Game& its);

    Campaign progress;

    const Request<action::sweepStage> rushDungeon;
    const Request<action::resetStage> resetDungeon{*this, {.says = "word_resetCopy"}};
    const Request<action::openStarBox> getDungeonReward;
    const Request<action::openBossBox> getBossReward;

    // A battle on this stage, with all that follows it.
    BattleRequest battleFor(const StageRow& stage);

    // ---- Where the player is being led

    // A player who is led to a stage for an item sees its window without the map, and comes back to the window where he
    // lacked the item.
    enum class LeadType { map, item };
    struct Lead {
        std::string stage;
        LeadType type = LeadType::map;
        std::string task; // that sends him there
    };
    const Lead& lead() const { return lead_; }
    void setCurLeadStageId(std::string stage = {}, LeadType type = LeadType::map);
    void setCurLeadTaskId(std::string task = {}) { lead_.task = std::move(task); }

    // The mode that the map opens in.
    void setCurDungeonType(DungeonType mode) { mode_ = mode; }
    DungeonType getCurDungeonType() const { return mode_; }

    // Whether the tutorial is over: from then on the campaign points the way by itself, and offers its boxes.
    // isGuideTaskOver is true a little earlier, when the tutorial's last task is complete.
    bool isFinishNoviceGuide() const;
    bool isGuideTaskOver() const;

    // ---- What the server's events change

    // The end of doubled drops on the server's clock, while there are any.
    std::optional<double> doubleUntil() const;
    // A star box as it is shown: a young world may give fewer diamonds.
    Claimable starBoxOf(const Chapter& chapter, int stars) const;

private:
    void onLogin(const LoginBlocks& blocks, Hold ready) override;
    void readTablesAhead();
    void tell(const char* event, const StageRow& stage, Value info);
    void comeBack(const Lead& from, const StageRow* won);
    AtCampaign wayOn(const StageRow* won) const;

    const Request<action::viewCampaign> dungeonView_{*this};
    Lead lead_;
    DungeonType mode_ = DungeonType::NOR;
    std::optional<double> doubleUntil_;
    bool fewerDiamonds_ = false;
};

}
