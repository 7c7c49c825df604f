#pragma once

#include "core/global_event.h"
#include "guide/model/guide_rows.h"

namespace vq
{

class BaseScene;
class Game;
class GuideMgr;
class GuideStep;

// What a step can do. It ends its step with `finish`, at once or later. If it throws, the tutorial lets the player go.
struct GuideAction {
    void (*run)(GuideStep&) = nullptr;
    // It goes on when the scene changes. Any other begins anew in the next one.
    bool travels = false;
};
using GuideActions = std::map<std::string, GuideAction, std::less<>>;

// One running step of the tutorial. It waits for one of its triggers, acts, and then lets its successors start.
class GuideStep final : public Owner, public std::enable_shared_from_this<GuideStep>
{
public:
    // `resumed`: its predecessor has ended in an earlier run.
    GuideStep(GuideMgr& its, std::string itsId, const GuideRow& itsRow, bool resumed);
    ~GuideStep();

    GuideMgr& mgr;
    Game& game;
    const std::string id;
    const GuideRow& row;

    static bool knowsTrigger(std::string_view name);
    static bool knowsCheck(std::string_view name);

    // The start check, which may end it or make it act.
    void checkUnique();
    // Acts without waiting for its triggers; `whenOver` is let go at its end.
    void directDoAction(Hold whenOver);
    bool isDoing() const { return doing_; }
    // Ends it. Its successors start, but those that `follow` it aren't told to act.
    void over();
    // It hears and does nothing any more.
    void stop();

    // ---- For its action

    // What the action has left behind ends with this.
    Owner acting;
    Hold meanwhile; // and so does this
    // The action's parameter, or one of a list of them; null when there is none.
    const Value& param(std::size_t index = 0) const;
    // The view, building or task that the trigger was about.
    const std::string& object() const { return object_; }
    BaseScene& scene() const;
    // A battle rests from now until the step ends.
    void pauseBattle();
    // He may take as long as he likes.
    bool waitsForPlayer = false;

    // `then` runs when the successors listen and the battle goes on, and before they hear of the end.
    void finish(const std::function<void()>& then = {});
    // For a callback that may come after the step has gone.
    std::function<void()> finisher();

private:
    void listen(const std::string& name, const Value& wanted);
    void waitInBattle(double seconds);
    void checkCondition();
    void doAction(Hold turn = {}, std::string object = {});
    void act();

    Owner triggers_;
    bool doing_ = false, stopped_ = false;
    std::string object_;
    Weak<BaseScene> actsIn_;
    Hold turn_; // of the sender of the event, who waits
    Hold pause_;
};

}
