#pragma once

#include "battle/model/battle_args.h"
#include "battle/model/guide_queue.h"
#include "battle/view/camera.h"
#include "battle/view/field_view.h"
#include "ui/view.h"

namespace vq
{

class BuffIconColumn;
class LordControls;
class SkillButtonView;

// A battle on the screen: the field, and around it the player's heroes and lord, the clock, what has dropped, and the
// buttons for pause, speed, automatic fight and skipping. The guide finds it as the control "BattleMainView".
class BattleMainView final : public View, public BattleTimer
{
public:
    static constexpr const char* id = "BattleMainView";

    // Throws DataError for start data that can't be fought.
    BattleMainView(Game& its, BattleArgs args);
    ~BattleMainView() override;

    void build() override;

    BattleRun& run() { return run_; }
    BattleFieldView& field() { return *field_; }

    // ---- For the guide

    void waitTime(double seconds, BattleGuideQueue::Entry step) override;
    // Brings a point of the screen to its middle, in `seconds`.
    void battleLookAt(Vec2 point, float seconds, Hold meanwhile);
    void showArrowAnimationByHeroId(std::string_view heroId, bool isEnemy, bool show);
    // Takes the pause button away, and the one for the automatic fight too unless it is to be kept.
    void removeQuit(bool keepAuto);
    // The heroes, the lord, banners and buffs; the bar along the top stays.
    void setUIVisible(bool shown) { part<Node>("ui_con").visible(shown); }
    bool isSkipPlot = false; // the player wants to hear no more of the story in this battle

private:
    // main_view.cpp: the field, the loop and the ways out.
    void onEnter() override;
    void onExit() override;
    void logStep(const char* step, int state);
    void connectField();
    void frame(float seconds);
    void countFrame(float seconds);
    void battleEnd();
    void skip();
    void quit();

    // controls.cpp
    void buildControls();
    void addSkillButton(const sim::BattleTeam& team);
    SkillButtonView* buttonOf(const sim::BattleTeam& team) const;
    void tapSkill(SkillButtonView& button);
    void showAutoFight();
    void showSpeed();
    void openPause();

    // status_bar.cpp
    void buildStatusBar();
    void addServerLevel();
    void showTime();
    void teamDropItem(const BattleTeamView& team);
    void skillTips(const BattleTeamView& team, const sim::SkillRow& skill);
    void showFrameRate();

    const BattleArgs args_;
    const BattleKind& kind_;
    BattleSetMgr& set_;
    const sim::BattleStartData start_;
    const int ownCamp_;
    BattleRun run_;
    BattleGuideQueue guide_;

    BattleCamera* camera_ = nullptr;
    BattleFieldView* field_ = nullptr;
    LordControls* lord_ = nullptr;
    std::vector<SkillButtonView*> skillButtons_;
    std::array<BuffIconColumn*, 2> buffIcons_{}; // of the enemy, of the player
    std::array<Weak<Node>, 2> banners_;

    std::vector<std::pair<int, BattleGuideQueue::Entry>> waits_; // by the step that they wait for
    std::int64_t gold_ = 0, boxes_ = 0;
    double beganAt_ = 0;
    struct {
        float seconds = 0, now = 30;
        int frames = 0;
        double sum = 0; // of the samples
        int samples = 0;
    } rate_;
    bool arena_ = false, skipped_ = false, left_ = false;
};

}
