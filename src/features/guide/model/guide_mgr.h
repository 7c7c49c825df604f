#pragma once

#include "game/module_base.h"
#include "guide/model/guide_step.h"

namespace vq
{

// The tutorial: it leads a new player by the hand, step by step of the table "guide_mb", and keeps the rest of the
// screen from him meanwhile. It never keeps him for good: when a step can't go on or a battle is lost, he is let go,
// and the lesson begins anew when he next enters the city.
class GuideMgr final : public ModuleBase
{
public:
    static constexpr const char* key = "guideMgr";
    GuideMgr(Game& its, const Table<GuideRow>& rows, GuideActions actions);
    ~GuideMgr() override;

    // Whether the player is in its hands.
    bool leads() const { return leading_; }
    // A lesson was saved.
    Signal<const std::string&> recorded;

    // Drops all steps and starts those that the player has come to, once all managers know how he stands. A new account
    // calls it before it has any data.
    void onLogin(const LoginBlocks&, Hold) override;

    // ---- Steps

    // With `guideTaskOver` the whole first chapter counts as over.
    bool isStepOver(std::string_view id, bool guideTaskOver = false) const;
    bool isSaved(std::string_view recordId) const;
    // Null unless it runs.
    GuideStep* getStep(std::string_view id) const;
    void loadStep(const std::string& id);
    void removeStep(const std::string& id);
    void removeAllSteps();
    // For developers: ends step after step, without their actions, until that one runs.
    void gotoStep(const std::string& id);

    // ---- For the steps and their actions

    // Of a main task: 0 before it is offered, then 1 to 3, and then:
    static constexpr int offered = 1, complete = 3, handedIn = 4;
    int stateOf(const std::string& task) const;

    const GuideAction* action(std::string_view name) const;
    void onStepOver(const GuideStep& step);
    // A step acts, or the scene has changed: lays the guide's mask over the scene, and starts the time limit of `watch`
    // anew.
    void attend();
    bool isBetweenScenes() const;
    // Popups wait while the tutorial leads. As long as this hold is kept, they may come.
    [[nodiscard]] Hold letPopupsThrough() { return popupsFree_.take(); }
    // For a lesson that can't go on. Gives the screen back to the player, and `why` goes into the log.
    void letGo(const std::string& why);
    // The forced part is over: he is free, and all that has waited comes.
    void forceGuideOver();

private:
    void init() override;
    void beginAnew();
    int lastLessonOfStory() const;
    std::shared_ptr<GuideStep> create(const std::string& id, bool resumed);
    void lead(bool leading);
    void holdPopups();
    void enterScene(const std::string& scene);
    void watch();
    void leadOn();
    void goAstray();

    const GuideActions actions_;
    const Table<GuideRow>& rows_;
    std::map<std::string, std::shared_ptr<GuideStep>, std::less<>> running_;
    int progress_ = 0; // the number of the last lesson that is over
    bool leading_ = false;
    Weak<BaseScene> masked_;
    Holds popupsFree_;
    Hold popupsWait_;
    Owner watching_;
    int secondsShut_ = 0;
    std::map<int, int> failures_; // by the progress at which they came
    bool astray_ = false;         // he was let go, and is taken by the hand again in the city
};

}
