/*
 * Carries one tutorial step from waiting to its end. The constructor subscribes to the events of
 * the row, the first one that fits goes through doAction to act, which runs the row's action, and
 * finish or over then hands on to GuideMgr::onStepOver. Two tables drive this: how each event is
 * matched, and which questions a start check can ask. The sender's Hold travels with the event
 * into turn_ and is kept until the step ends. checkUnique has to come after construction, when a
 * shared_ptr owns the step, because act and over call shared_from_this.
 */
#include "guide/model/guide_step.h"

#include "battle/model/battle_set_mgr.h"
#include "battle/model/guide_queue.h"
#include "game/game.h"
#include "game/plot_event.h"
#include "guide/model/guide_mgr.h"

namespace vq
{

namespace
{

// Has no entry in the table of triggers: listen turns it into a timer of the battle, with the
// parameter as seconds.
constexpr const char* battleWait = "BattleWait";

// How a step reads one kind of event.
struct Trigger {
    // Without a field and without `fits`, each event of that name will do.
    const char* field = nullptr; // names what the event is about, which has to be the step's parameter
    bool (*fits)(const Event&, const Value& wanted) = nullptr;
    void (MotionTracking::*tell)(const std::string& object) = nullptr;
};

// Any parameter but "true" accepts every entry. A resumed step relies on this, since it listens to
// EnterCity with its predecessor's id as the parameter.
bool isFirstIfAsked(const Event& event, const Value& wanted)
{
    return textOf(wanted) != "true" || event.get<bool>("isFirst");
}

// Compares as texts, so [1, "205"] fits the fields 1 and 205 however either side wrote them.
bool isPair(const Value& wanted, const Value& fields, const char* first, const char* second)
{
    return wanted.is_array() && wanted.size() == 2 && textOf(wanted[0]) == textOf(fields.value(first, Value())) &&
           textOf(wanted[1]) == textOf(fields.value(second, Value()));
}

// A trigger without a parameter arrives as a null value, which textOf turns into "null"; then any
// battle fits.
bool isThatBattle(const Event& event, const Value& wanted)
{
    return textOf(wanted) == "null" || isPair(wanted, event.get("extData", Value::object()), "b_type", "b_id");
}

bool areThoseTeams(const Event& event, const Value& wanted)
{
    return isPair(wanted, event.fields, "self", "enemy");
}

bool endedSo(const Event& event, const Value& wanted)
{
    const int result = event.get<int>("result");
    return textOf(wanted) == "null" || (wanted == "win" && result == 1) || (wanted == "lose" && result == 2);
}

const std::map<std::string_view, Trigger> triggers{
    {PlotEvent::EnterScene, {"scene"}},
    {PlotEvent::ExitScene, {"scene"}},
    {PlotEvent::EnterView, {.field = "view", .tell = &MotionTracking::enterView}},
    {PlotEvent::ExitView, {.field = "view", .tell = &MotionTracking::closeView}},
    {PlotEvent::RegisteredControl, {"controlId"}},
    {PlotEvent::GuideStepComplete, {"stepId"}},
    {PlotEvent::PreChangeName, {}},
    {PlotEvent::MilitarySet, {}},

    {PlotEvent::EnterCity, {.fits = isFirstIfAsked}},
    {PlotEvent::EnterPreStCity, {}},
    {PlotEvent::PreCityMoveComplete, {}},
    {PlotEvent::CameraComplete, {}},
    {PlotEvent::BuildComplete, {.field = "build", .tell = &MotionTracking::buildFinish}},
    {PlotEvent::StartTrain, {"id"}},
    {PlotEvent::TrainComplete, {"id"}},
    {PlotEvent::HarvestSoldiers, {"id"}},
    {PlotEvent::HarvestResources, {"resId"}},

    {PlotEvent::TaskStart, {.field = "task", .tell = &MotionTracking::beginTask}},
    {PlotEvent::TaskAccept, {"task"}},
    {PlotEvent::TaskComplete, {.field = "task", .tell = &MotionTracking::finishTask}},
    {PlotEvent::TaskOver, {"task"}},

    {PlotEvent::PreEnterBattle, {}},
    {PlotEvent::EnterBattle, {.fits = isThatBattle}},
    {PlotEvent::PowerFull, {.field = "hero", .tell = &MotionTracking::powerFull}},
    {PlotEvent::BattleMeet, {.fits = areThoseTeams}},
    {"BattleTurn", {"self"}},
    {PlotEvent::PreBattleEnd, {.fits = endedSo}},
    {PlotEvent::BattleEnd, {.fits = endedSo}},
};

// A question about the player, mostly about his story. Its parameters are followed by what to do if the answer is yes,
// and if it is no.
struct Check {
    // Counts only what the question itself needs, without the two results behind it.
    std::size_t params;
    bool (*holds)(const GuideMgr&, const std::vector<Value>& params);
};

const std::map<std::string_view, Check> checks{
    {"checkMainTaskState",
     {2, [](const GuideMgr& mgr, const auto& params) { return mgr.stateOf(params[0]) == params[1]; }}},
    {"checkMainTaskCompleted",
     {1, [](const GuideMgr& mgr, const auto& params) { return mgr.stateOf(params[0]) == GuideMgr::handedIn; }}},
    {"checkAutoBattle", {0, [](const GuideMgr& mgr, const auto&) { return mgr.game.get<BattleSetMgr>().autoFight; }}},
};

}

GuideStep::GuideStep(GuideMgr& its, std::string itsId, const GuideRow& itsRow, bool resumed)
    : mgr(its), game(its.game), id(std::move(itsId)), row(itsRow)
{
    if (row.unique == "PC")
        return;
    // After a restart the predecessor's end won't be announced again, so entering the city takes
    // its place.
    if (!row.follows.empty())
        listen(resumed ? PlotEvent::EnterCity : PlotEvent::GuideStepComplete, row.follows);
    // Each trigger is guarded by itself, so one that throws doesn't keep the others from
    // listening.
    for (std::size_t i = 0; i < row.triggerEvent.size(); ++i)
        guard("guide",
              [&] { listen(row.triggerEvent[i], i < row.triggerParam.size() ? row.triggerParam[i] : Value()); });
}

GuideStep::~GuideStep()
{
    stop();
}

bool GuideStep::knowsTrigger(std::string_view name)
{
    return triggers.contains(name) || name == battleWait;
}

bool GuideStep::knowsCheck(std::string_view name)
{
    return checks.contains(name);
}

void GuideStep::listen(const std::string& name, const Value& wanted)
{
    require(knowsTrigger(name), fmt::format("the guide's step {} waits for the unknown event {}", id, name));
    if (name == battleWait)
        return waitInBattle(wanted.get<double>());
    // A table may name a view by its short id while the event carries the path. Other parameters
    // come back unchanged.
    const std::string about = viewPathOf(game.device.tables, textOf(wanted));
    game.events.addTaskListener(
        triggers_, name, [this, &kind = triggers.at(name), wanted, about](const TaskEvent& told) {
            const Event& event = told.event;
            // Stands before the match, so a battle that this step doesn't wait for is tracked too.
            if (event.name == PlotEvent::EnterBattle)
                game.tracking.enterBattle();
            const std::string object = kind.field ? textOf(event.get<Value>(kind.field)) : std::string();
            if ((kind.field && object != about) || (kind.fits && !kind.fits(event, wanted)))
                return;
            if (kind.tell)
                (game.tracking.*kind.tell)(textOf(wanted)); // a view by its short id
            if (event.name == PlotEvent::BattleEnd)
                game.tracking.finishBattle();
            // The sender is made to wait only here, once the event has fitted.
            doAction(told.wait(), object);
        });
}

void GuideStep::waitInBattle(double seconds)
{
    const Controls::Control* control = game.controls.getControlById("BattleMainView");
    auto* battle = control ? dynamic_cast<BattleTimer*>(control->ctrl.get()) : nullptr;
    require(battle != nullptr, fmt::format("the guide's step {} waits in a battle, and there is none", id));
    // The battle may call back after the step has gone, so `waits` is tested before `this` is
    // used.
    battle->waitTime(seconds, [this, waits = Weak<Owner>(triggers_)](Hold turn) {
        if (waits)
            doAction(std::move(turn));
    });
}

void GuideStep::checkUnique()
{
    // The check of a step started alongside may have let the player go, which stops all the
    // others.
    if (stopped_)
        return;
    if (row.unique == "PC")
        finish();
    else if (!row.checkMethod.empty())
        guard("guide", [this] { checkCondition(); });
}

void GuideStep::checkCondition()
{
    require(knowsCheck(row.checkMethod),
            fmt::format("the guide's step {} has the unknown check {}", id, row.checkMethod));
    const Check& asked = checks.at(row.checkMethod);
    // For checkMainTaskState, two parameters and two results make four entries: yes takes index 2,
    // no takes index 3.
    require(row.checkParam.size() == asked.params + 2,
            fmt::format("the check of the guide's step {} is cut short", id));
    const Value& result = row.checkParam[asked.params + (asked.holds(mgr, row.checkParam) ? 0 : 1)];
    // "closeMe" announces the end, so steps that follow this one act; "removeMe" starts them
    // without telling them to. Any other result leaves the step waiting for its triggers.
    if (result == "closeMe")
        finish();
    else if (result == "removeMe")
        over();
    else if (result == "doAction")
        doAction();
}

void GuideStep::directDoAction(Hold whenOver)
{
    doAction(std::move(whenOver));
}

void GuideStep::doAction(Hold turn, std::string object)
{
    // The flag is set and tested in one go, so a second request is reported and dropped.
    if (!check(!std::exchange(doing_, true), fmt::format("the guide's step {} is asked to act twice", id)))
        return;
    triggers_.end();
    turn_ = std::move(turn);
    object_ = std::move(object);
    if (row.action.empty())
        return finish();
    // Bound to the step and not to triggers_, which has just ended, so it lasts until stop. It
    // repeats the action in a new scene, unless the action travels.
    game.events.addTaskListener(*this, PlotEvent::EnterScene, [this](const TaskEvent&) {
        const GuideAction* action = mgr.action(row.action);
        if (action && !action->travels && actsIn_ != &scene())
            act();
    });
    act();
}

void GuideStep::act()
{
    // The action may finish at once, which takes the step out of the manager's map while this
    // method still runs.
    const auto self = shared_from_this();
    // act may run again in another scene, so what the last run left behind goes first.
    acting.end();
    meanwhile.release();
    waitsForPlayer = false;
    mgr.attend();
    const GuideAction* action = mgr.action(row.action);
    if (!action)
        return mgr.letGo(fmt::format("step {} has the unknown action {}", id, row.action));
    // Nothing is lost by returning: the EnterScene listener calls act again in the next scene.
    if (!action->travels && mgr.isBetweenScenes())
        return;
    actsIn_ = scene();
    if (!guard("guide", [&] { action->run(*this); }))
        mgr.letGo(fmt::format("step {} can't {}", id, row.action));
}

// A single value counts as a list of one. With ["a", "b"], index 1 gives "b" and index 2 gives
// null.
const Value& GuideStep::param(std::size_t index) const
{
    static const Value none;
    if (!row.actionParam.is_array())
        return index == 0 ? row.actionParam : none;
    return index < row.actionParam.size() ? row.actionParam[index] : none;
}

BaseScene& GuideStep::scene() const
{
    return *game.scenes.getScene();
}

void GuideStep::pauseBattle()
{
    const auto tell = [&events = game.events](bool pause) {
        events.dispatchEvent({BATTLE_PAUSE_EVENT, {{"pause", pause}}});
    };
    // Taken once however often the action pauses, so the battle is told to go on a single time.
    if (!pause_)
        pause_ = Hold([tell] { tell(false); });
    tell(true);
}

// Tells the manager nothing, so no successors start. Letting go of turn_ and pause_ frees a
// waiting sender and a paused battle even if the step is removed halfway.
void GuideStep::stop()
{
    stopped_ = true;
    end();
    triggers_.end();
    acting.end();
    meanwhile.release();
    turn_.release();
    pause_.release();
}

void GuideStep::over()
{
    const auto self = shared_from_this();
    // The battle's next event waits until the successors listen.
    const Hold pause = std::move(pause_), turn = std::move(turn_);
    // Finds both holds already moved out, so they last until onStepOver has returned.
    stop();
    mgr.onStepOver(*this);
}

// The order matters: over creates the successors, `then` runs, and only then does the event tell
// those that follow to act.
void GuideStep::finish(const std::function<void()>& then)
{
    // A late callback may try to finish a step that has already ended.
    if (stopped_)
        return;
    const auto self = shared_from_this();
    over();
    // If `then` throws, the end is still announced below.
    if (then)
        guard("guide", then);
    game.events.dispatchEvent({PlotEvent::GuideStepComplete, {{"stepId", id}}});
}

std::function<void()> GuideStep::finisher()
{
    return [this, still = Weak<Owner>(acting)] {
        if (still)
            finish();
    };
}

}
