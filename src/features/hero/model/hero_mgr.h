#pragma once

#include "game/server_action.h"
#include "hero/rules/actions.h"
#include "hero/rules/roster.h"

namespace vq
{

// What tasks, gifts and the guide hear of heroes, however it came about.
namespace HeroEvent
{
inline constexpr const char* ADD_NEW_HERO = "addNewHero";
inline constexpr const char* HERO_LVUP = "heroLvUp";
inline constexpr const char* HERO_MAXSKILL_LVUP = "heroMaxSkillLvUp";
inline constexpr const char* HERO_LVUP_STAR = "heroLvUpStar";
inline constexpr const char* HERO_LVUP_MILITARY = "heroLvUpMilitary";
// The player sets out to a stage to find an item. way, idu: from where, for whoever brings him back.
inline constexpr const char* leavingForStage = "leavingForStage";
}

// A hero before and after a step.
struct Growth {
    Hero before, after;

    bool roseInRank() const { return after.military_lv > before.military_lv; }
    bool brokeThrough() const { return after.quality > before.quality; }
    bool gainedStar() const { return after.quality == before.quality && after.star > before.star; }
};

// What the window that ends a great step is opened with. `done` follows when the player has seen it.
struct GrowthResult {
    Growth growth;
    std::function<void()> done;
};

// What the hero's window is opened with.
struct AtHero {
    std::string hero_idu; // without it, the first
    int tabIndex = 1;     // skills, attributes, team skills
    int position = 0;     // a place for a rank item, whose window opens too

    static void fields(auto& f)
    {
        f("hero_idu", &AtHero::hero_idu);
        f("tabIndex", &AtHero::tabIndex);
    }
};

// From where the player set out to a stage to find something. The lord's windows count on from 5.
enum class AccessWay { none, militaryCompose, heroSkillItem, heroBrowseSoul, heroMainSoul };

// A stage of the campaign in which an item can be found.
struct StageWay {
    std::string id;   // "BR2_5", "BRE2_5" or "BRH2_5"
    std::string name; // key of its text
    bool open = false;
    int triesLeft = 0;        // today
    std::function<void()> go; // opens it as the lead stage
};

// What the guide wants to show with some hero.
enum class HeroChore { lv_up_skl, lv_up_mit, lv_up_star, lv_up_team_skl };

// The heroes that the player owns, and all that makes them stronger.
class HeroMgr final : public MgrBase
{
public:
    static constexpr const char* key = "heroMgr";
    static constexpr const char *browseView = "app.hero.view.HeroBrowseView", *mainView = "app.hero.view.HeroMainView",
                                *noOwnView = "app.hero.view.HeroNoOwnView",
                                *resultView = "app.hero.view.ChangeHeroView";
    explicit HeroMgr(Game& its);

    Heroes heroes;
    Roster roster{heroes};

    // ---- Who is there

    std::vector<std::string> owned() const;    // the strongest first
    std::vector<std::string> notOwned() const; // those of whom he has the most soul stones first
    // The first hero who can do it now; empty when none can. Apart from raising skills, it is also empty once any hero
    // has done it: the guide shows that only once.
    std::string whoCan(HeroChore chore) const;

    // ---- The steps

    const Request<action::summonHero> summon;
    const Request<action::feedHero> lvUp;
    const Request<action::raiseStar> lvUpStar;
    const Request<action::trainHero> breachHero;
    const Request<action::raiseSkill> lvUpSkill;
    const Request<action::endSkillRest> delSkillCd;
    const Request<action::activateTeamSkill> activateSkill;
    const Request<action::wearItem> militarySet;
    const Request<action::wearAll> militarySetAll;
    const Request<action::riseInRank> militaryUpgrade;
    const Request<action::composeItem> militaryCombine{*this, {.says = "word_successfulS"}};
    const Request<action::composeAll> onePointCombine{*this, {.says = "word_successfulS"}};

    // For the hero's window to celebrate: at once, or for a great step when its result has been seen.
    Signal<const Growth&> grown;

    // ---- The one cool-down of all skills

    Observable<double> coolDownEnd{0};    // on the server's clock
    Observable<bool> skillsLocked{false}; // it has grown too long: no skill is raised until it is over
    std::int64_t getSkillCdTime() const;

    // ---- The ways to get an item, and back

    // The campaign's manager answers this.
    std::function<std::vector<StageWay>(const std::string& item)> stagesDropping;
    void saveCloseViewData(AccessWay way, const std::string& hero, int position = 0);
    // After the battle: opens the windows that the player left for it.
    void openAllRelevantView();

    // His own window, or the one of a hero who isn't here yet.
    void openHero(const std::string& id);

private:
    void onLogin(const LoginBlocks& blocks, Hold ready) override;
    void follow(const Hero& hero);
    void celebrate(const char* sound);
    void showResult(const char* sound);
    void tellWorn(bool allAtOnce);
    void setCoolDown(std::int64_t seconds, bool locked);
    void showCoolDown();

    std::map<std::string, Hero> known_; // as they were at their last change
    Growth last_;
    Owner following_, untilUnlocked_;
    double toldEnd_ = 0; // of the cool-down, and whether it locks the skills, as the server has told it
    bool toldLock_ = false;
    std::optional<HeroStates> purchase_; // the heroes who can be called, where the server tells them
    AccessWay wayBack_ = AccessWay::none;
    AtHero left_;
};

}
