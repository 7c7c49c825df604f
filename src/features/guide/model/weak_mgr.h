#pragma once

#include "core/global_event.h"
#include "game/module_base.h"
#include "guide/model/weak_help.h"

#include <set>

namespace vq
{

// The weak guide: after the tutorial it gives the hints of the table "guide_weak", one at a time, when the player comes
// to where they are of use. It blocks nothing, and any touch ends a hint.
class MicroGuideMgr final : public ModuleBase
{
public:
    static constexpr const char* key = "microGuideMgr";
    static constexpr const char* LOCAL_CASH_KEY = "GUIDE_WEAK_CASH"; // the chains that each lord has been through
    static constexpr int LOCAL_CASH_VERSION = 1;
    // Below this level the player has enough to do, and nothing calls him when he merely stands in the city or the hub.
    static constexpr int LORD_LV_OF_LIMIT_SHOW = 25;

    // What it needs of the screen.
    struct Screen {
        // Shows a hint for as long as the owner lives; `over` hears whether the player has followed it.
        std::function<void(Game&, Owner&, const WeakRow&, std::function<void(bool followed)> over)> show;
        std::function<void(Game&)> watchForIdle;
    };
    MicroGuideMgr(Game& its, Screen screen);

    // The hint on the screen; empty without one.
    const std::string& current() const { return current_; }
    // Whether a hint may still come.
    bool bolExistMgId(const std::string& id) const { return waiting_.contains(id); }
    // For a scene whose camera has moved: looks again in a moment, or ends the hint and offers no other for now.
    void delayTriggerEnterScene();
    void forceOverStep();
    // The chain that leads to this hint never shows again.
    void doRecordGId(const std::string& id);

    void onLogin(const LoginBlocks&, Hold) override;

private:
    enum class End { ran, quit, aborted };

    // Whether the lord's level lies between the lowest and the highest of the table, or of the hints for the idle.
    bool worksAtLevel(bool forIdle = false) const;
    void registerListener();
    void handleCashList();
    std::set<std::string> doneIds() const;
    std::vector<std::string> waitingFor(std::string_view kind) const;
    void soon(double seconds, std::function<void()> step);

    void onEnterScene();
    void delayTriggerEnterView(const Event& event);
    void onEnterView(const Event& event);
    void onExitView();
    void onUserLongStandby();
    void onUserStateChange(const Event& event);
    void onFloatMsgShow(const Event& event);

    bool checkCondition(const std::string& id);
    bool doCheckCondition(const std::string& id);
    void enqueue(const std::string& id);
    void goToStep();
    std::optional<End> reCheckCondition();
    void onStepOver(End end, std::function<void()> then);

    const Screen screen_;
    const Table<WeakRow>& rows_;
    GuideWeakHelp help_;
    bool registered_ = false;
    std::map<std::string, bool> waiting_; // with whether it is offered now; those for the idle aren't at first
    std::vector<std::string> queue_;      // they have passed their checks; the current one stays until it ends
    std::string current_;
    Owner shown_, continuation_;
};

}
