/*
 * Carries out the steps of the tutorial. `guideActions` gives a table from the action names to
 * functions, and each function reads its parameters from the step it is handed. Some are done when
 * they return and are wrapped in `atOnce`; others finish the step later, from a tap, an event, the
 * end of a talk or an answer about a task. Pointers, sheets, listeners and timers are tied to
 * `step.acting`, so they don't outlast the step's action.
 */
#include "guide/view/actions.h"

#include "battle/view/main_view.h"
#include "city/model/city_mgr.h"
#include "formation/view/board.h"
#include "guide/model/guide_mgr.h"
#include "guide/view/dialogs.h"
#include "guide/view/pointer.h"
#include "task/model/task_mgr.h"

namespace vq
{

namespace
{

using Style = GuidePointer::Style;

// What closes the popups that wait for a tap.
const std::vector<std::string> waysOut{"btn_task_1", "btn_tavern_confirm", "btn_tavern_click_continue", "btn_popup_ok"};

// The counterpart of `shutAndFinish`, which makes the rectangle empty again before the step ends.
void openWholeScreen(GuideStep& step)
{
    step.scene().setGuideRect(step.scene().bounds());
    step.waitsForPlayer = true;
}

void shutAndFinish(GuideStep& step)
{
    step.scene().setGuideRect({});
    step.finish();
}

// Runs `then` when an event comes while the step acts.
void awaitEvent(GuideStep& step, const std::string& name, std::function<void()> then)
{
    // The listener belongs to `step.acting`, so an event that comes after the action has ended
    // doesn't reach `then`.
    step.game.events.addTaskListener(step.acting, name, [then](const TaskEvent&) { then(); });
}

// An action that is done when its function returns.
template <void (*deed)(GuideStep&)>
void atOnce(GuideStep& step)
{
    // If the deed throws, `finish` isn't reached and the error goes on to the caller.
    deed(step);
    step.finish();
}

// ---- Pointing

GuidePointer& addPointer(GuideStep& step, GuidePointer::Options options)
{
    auto& pointer = step.scene().add<GuidePointer>(step.game, std::move(options));
    removeWith(step.acting, pointer);
    return pointer;
}

// The step ends with the player's tap, so its successors hear of all that the control sets off.
GuidePointer& pointAtControl(GuideStep& step, Style style, const Value& flies, bool reports = false)
{
    // The first parameter is the control's id; the callers read style and flight from other places
    // in the list.
    GuidePointer& pointer = addPointer(step, {{textOf(step.param())}, style, flies == 1, step.row.tip});
    // It is shown again whenever the control has moved.
    pointer.shown.bind(step.acting, [&step, tells = reports]() mutable {
        // `tells` is the lambda's own copy and turns false on first use. However often the pointer
        // is shown again, the start is tracked once.
        step.waitsForPlayer = true;
        step.pauseBattle();
        if (std::exchange(tells, false))
            step.game.tracking.clickRectStart();
    });
    pointer.missed.bind(step.acting, [&step] {
        step.mgr.letGo(fmt::format("step {} doesn't find the control {}", step.id, textOf(step.param())));
    });
    pointer.tapped.bind(step.acting, [&step, &pointer, reports] {
        // `withdraw` runs while the argument is being built, so before `finish` is called. What it
        // returns is the tap on the control, which `finish` gets as a function to run.
        step.finish([&tracking = step.game.tracking, reports, tap = pointer.withdraw()] {
            tap();
            if (reports)
                tracking.clickRectFinish();
        });
    });
    return pointer;
}

// Anything but 1, a missing parameter included, gives the tight style.
Style styleOf(const Value& param)
{
    return param == 1 ? Style::roomy : Style::tight;
}

// Parameters are the control, the style and whether the pointer flies. Of the pointing actions,
// only this one reports to the tracking.
void clickRect(GuideStep& step)
{
    pointAtControl(step, styleOf(step.param(1)), step.param(2), true);
}

// The style is fixed here, so the second parameter already says whether the pointer flies.
void clickRectFree(GuideStep& step)
{
    pointAtControl(step, Style::free, step.param(1));
}

// Waiting and sending steps build the name in this one place. A `dispatchEvent` step with the
// parameter "x" sends "clickRectEvent_x" and so ends a `clickRectWaitEvent` step that waits for
// "x".
std::string clickEvent(const Value& suffix)
{
    return "clickRectEvent_" + textOf(suffix);
}

void clickRectWaitEvent(GuideStep& step)
{
    // With "null" there is no control to point at. A sheet as large as the scene stops the touches
    // until the event comes.
    if (textOf(step.param()) == "null") {
        Node& sheet = step.scene().add<Node>().anchor(0, 0).size(step.scene().size()).z(SceneManager::MASK_LEVEL);
        sheet.stopTouches();
        removeWith(step.acting, sheet);
        return awaitEvent(step, clickEvent(step.param(1)), step.finisher());
    }
    GuidePointer& pointer = pointAtControl(step, styleOf(step.param(2)), step.param(3));
    // The step ends with the player's tap or with this event. On the event, the tap is carried out
    // for him, unless the fifth parameter is 1 or the pointer has gone; then the step just ends.
    awaitEvent(step, clickEvent(step.param(1)), [&step, pointer = Weak<GuidePointer>(pointer)] {
        if (pointer && step.param(4) != 1)
            step.finish(pointer->withdraw());
        else
            shutAndFinish(step);
    });
}

void dispatchEvent(GuideStep& step)
{
    step.game.events.dispatchEvent({clickEvent(step.param())});
}

// Lets the popups come that have waited, and shows the way out of each. Its parameter is how many seconds the first
// may take to come.
void showPopups(GuideStep& step)
{
    constexpr float betweenPopups = 0.3f;
    Node& watch = step.scene().add<Node>();
    removeWith(step.acting, watch);
    // The frame handler owns the hold that lets popups through, the pointer and the time left, so
    // they last from frame to frame. Without a number as parameter, the first popup has 0.3
    // seconds to come.
    watch.onFrame(
        [&step, acting = Weak<Owner>(step.acting), through = step.mgr.letPopupsThrough(),
         pointer = Weak<GuidePointer>(),
         patience = step.param().is_number() ? step.param().get<float>() : betweenPopups](float seconds) mutable {
            if (!acting)
                return;
            Game& game = step.game;
            BaseView* popup = game.scenes.popup();
            // A popup may have only a close button in its frame. That is registered under the last
            // id in `waysOut`, if this id has no spot on the screen, and the pointer then finds it
            // like the others.
            if (Node* close = popup ? popup->child("frame_close") : nullptr; close && !spotOf(game, waysOut.back()))
                game.controls.registerControlID(waysOut.back(), {.ctrl = close});
            step.waitsForPlayer =
                popup && std::ranges::any_of(waysOut, [&](const auto& id) { return spotOf(game, id).has_value(); });
            // One pointer serves for as long as some way out is in view. Its tap closes the popup
            // but doesn't finish the step, as another popup may follow.
            if (step.waitsForPlayer && !pointer) {
                pointer = addPointer(step, {waysOut, Style::free});
                pointer->tapped.bind(step.acting, [pointer] { pointer->withdraw()(); });
            } else if (!step.waitsForPlayer && pointer) {
                pointer->removeNow();
                step.scene().setGuideRect({});
            }
            // An open popup resets the time to 0.3 seconds, and time spent loading isn't counted.
            // With a parameter of 2, the step ends after 2 seconds without any popup, or 0.3
            // seconds after the last one has closed.
            patience = popup ? betweenPopups : patience - (game.loading.held() ? 0 : seconds);
            if (patience < 0) {
                // Released before `finish`, so no popup is let through on this step's behalf once
                // its successors begin.
                through.release();
                step.finish();
            }
        });
}

// ---- The mask, and other steps

void maskClose(GuideStep& step)
{
    step.scene().closeGuideMask();
}

void maskOpen(GuideStep& step)
{
    // Once the guide no longer leads, no mask is put up.
    if (step.mgr.leads())
        step.scene().createGuideMask();
}

void removeSteps(GuideStep& step, std::size_t from)
{
    // An empty list is an error in the table and not a request to remove nothing.
    require(step.row.actionParam.is_array() && !step.row.actionParam.empty(), "it needs a list of steps");
    for (std::size_t i = from; i < step.row.actionParam.size(); ++i)
        step.mgr.removeStep(textOf(step.param(i)));
}

void removeStep(GuideStep& step)
{
    removeSteps(step, 0);
}

void resetStep(GuideStep& step)
{
    // The first parameter is the step to load and the rest are removed before that. For a, b, c
    // this removes b and c and then loads a.
    removeSteps(step, 1);
    step.mgr.loadStep(textOf(step.param()));
}

// One of two steps that run beside this one acts in its place.
void choose(GuideStep& step, bool first)
{
    // The second parameter is the step for yes and the third the one for no. A null means that
    // nothing is to be done in that case, and this step simply ends.
    const Value& id = step.param(first ? 1 : 2);
    if (id.is_null())
        return step.finish();
    GuideStep* chosen = step.mgr.getStep(textOf(id));
    require(chosen != nullptr, fmt::format("the step {} doesn't run", textOf(id)));
    // The chosen step gets a hold on this step's end, so this one finishes when the hold is let go
    // and not when the call returns.
    chosen->directDoAction(Hold(step.finisher()));
}

void checkRecord(GuideStep& step)
{
    choose(step, step.mgr.isSaved(textOf(step.param())));
}

void checkBuildComplete(GuideStep& step)
{
    const std::string kind = textOf(step.param());
    // A building counts as soon as the list has an entry of its kind; nothing else about the entry
    // is looked at.
    const auto isOne = [&kind](const auto& entry) { return entry.second.build_id == kind; };
    choose(step, std::ranges::any_of(step.game.get<CityMgr>().city.building_list, isOne));
}

void forceGuideStepFinish(GuideStep& step)
{
    // Neither this function nor a wrapper finishes the step; the end is left to the manager.
    step.mgr.forceGuideOver();
}

// ---- Words

Talk talkOf(GuideStep& step, const char* dialog, const Value& said)
{
    // Prepares what both kinds of talk share. The caller still has to set `done`, since nothing
    // here finishes the step.
    step.pauseBattle();
    step.waitsForPlayer = true;
    auto lines = readRecord<std::vector<GuideLine>>(said, step.id);
    require(!lines.empty(), "nobody says anything");
    return {.lines = std::move(lines), .dialog = dialog, .reports = true};
}

void showGuideDlg(GuideStep& step)
{
    Talk said = talkOf(step, guideBubbleDialog, step.row.actionParam);
    said.done = [&step](bool) { step.finish(); };
    talk(step.game, step.acting, std::move(said));
}

// Throws when no battle view is registered, so the actions below fail at once outside a battle.
BattleMainView& battleOf(const GuideStep& step)
{
    const Controls::Control* control = step.game.controls.getControlById(BattleMainView::id);
    auto* battle = control ? dynamic_cast<BattleMainView*>(control->ctrl.get()) : nullptr;
    require(battle != nullptr, "there is no battle");
    return *battle;
}

void showDlg(GuideStep& step)
{
    BattleMainView& battle = battleOf(step);
    Talk said = talkOf(step, guideBarDialog, step.row.actionParam);
    // The battle view remembers whether the player has skipped, so a skip in one talk carries over
    // to the next one in the same battle.
    said.skipped = battle.isSkipPlot;
    said.done = [&step, &battle](bool skipped) {
        battle.isSkipPlot = skipped;
        step.finish();
    };
    // The controls are hidden during the talk, but stay if the player is already skipping.
    battle.setUIVisible(battle.isSkipPlot);
    // Brings the controls back when the hold is let go, not only when the talk is done. The battle
    // may be gone by then, hence the weak reference.
    step.meanwhile = Hold([battle = Weak<BattleMainView>(battle)] {
        if (battle)
            battle->setUIVisible(true);
    });
    talk(step.game, step.acting, std::move(said));
}

void giveName(GuideStep& step)
{
    BaseView* dialog =
        step.scene().openView("app.lord.view.LordCreateName", Value{{"gId", step.row.recordId}}, &step.scene());
    require(dialog != nullptr, "there is no dialog for the name");
    step.waitsForPlayer = true;
    // The step ends when the dialog is cleaned up, however that comes about. The timer keeps
    // `finish` from running inside the node's own cleanup.
    dialog->z(SceneManager::GUIDE_LEVEL_2).name("guide_name").life().bind(step.acting, [&step](Node::Life life) {
        if (life == Node::Life::cleanup)
            step.game.timers.performWithDelay(step.acting, step.finisher(), 0);
    });
}

// ---- Tasks. A lesson that begins anew finds some of this done already.

using TaskRequest = void (TaskMgr::*)(const std::string&, Owner&, TaskMgr::Over);

// The rest of the lesson needs this, so after a refusal the server is asked again.
void askAboutTask(GuideStep& step, TaskRequest request, int tries = 4)
{
    constexpr double pause = 1;
    const std::string task = textOf(step.param());
    (step.game.get<TaskMgr>().*request)(task, step.acting, [&step, task, request, tries](bool success) {
        // With 4 tries the calls count down 4, 3, 2, 1, which makes at most four requests with a
        // pause of one second between a refusal and the next.
        if (!success && tries > 1) {
            step.game.timers.performWithDelay(
                step.acting, [&step, request, tries] { askAboutTask(step, request, tries - 1); }, pause);
            return;
        }
        // After the last refusal the step is reported and finished all the same, so the tutorial
        // doesn't stand still.
        if (!success)
            report(fmt::format("the guide's step {} is refused for the task {}", step.id, task));
        step.finish();
    });
}

void acceptTask(GuideStep& step)
{
    const std::string task = textOf(step.param());
    // A main task that is past being offered has been accepted before, so it isn't asked for
    // again. Other kinds of task are always requested.
    if (getTaskAtt(task) == TaskKind::main && step.mgr.stateOf(task) > GuideMgr::offered)
        return step.finish();
    askAboutTask(step, &TaskMgr::acceptTaskRequest);
}

void getTaskReward(GuideStep& step)
{
    // A task that is finished has no reward left to fetch, and the step ends without a request.
    if (step.game.get<TaskMgr>().bolFinishTask(textOf(step.param())))
        return step.finish();
    askAboutTask(step, &TaskMgr::getTaskRewardRequest);
}

// ---- Battles

template <bool shown>
void arrow(GuideStep& step)
{
    battleOf(step).showArrowAnimationByHeroId(textOf(step.param(1)), numberOf(step.param()) == 0, shown);
}

void lookAt(GuideStep& step, Hold meanwhile)
{
    // The second and third parameters are the point to look at. The hold goes along with the
    // movement, so whoever passes one learns when the battle lets go of it.
    battleOf(step).battleLookAt({step.param(1).get<float>(), step.param(2).get<float>()}, step.param().get<float>(),
                                std::move(meanwhile));
}

void battleLookAt(GuideStep& step)
{
    // Called for its check alone: without a battle the step fails here, before anything is paused
    // or put off.
    battleOf(step);
    step.pauseBattle();
    // A battle that is just being entered has yet to place its camera.
    step.game.timers.performWithDelay(
        step.acting, [&step] { lookAt(step, Hold(step.finisher())); }, 0);
}

void battleLookAtNoWait(GuideStep& step)
{
    // The hold is empty, so nothing waits for the camera and the step is over while it may still
    // be moving.
    lookAt(step, {});
}

void disableBattleQuit(GuideStep& step)
{
    battleOf(step).removeQuit(step.param() == 1);
}

// ---- The formation

GuidedFormation& formationOf(const GuideStep& step)
{
    // Searched from the back, so the last formation in the list is the one that is guided.
    const std::vector<BaseView*> views = step.scene().views.all();
    for (auto view = views.rbegin(); view != views.rend(); ++view)
        if (auto* formation = dynamic_cast<GuidedFormation*>(*view))
            return *formation;
    throw Error("no formation is open");
}

template <bool lit>
void highlightEnemy(GuideStep& step)
{
    formationOf(step).showFmtThumbLight(lit);
}

// The step's third parameter, if it has one, is a line that says why to make the move.
void awaitMove(GuideStep& step, const FormationGuide& move)
{
    // A move that can't be made, for example because it was made before a restart, is skipped together with its line.
    if (!formationOf(step).doGuide(move))
        return step.finish();
    // The formation is looked up afresh in each callback instead of being kept, because time
    // passes between them.
    const auto begin = [&step, move] {
        formationOf(step).doGuide(move);
        openWholeScreen(step);
        // The event's name carries the number of the move: `moveHeroToPos` sets 2 and waits for
        // "FormationMoveEnd_2".
        awaitEvent(step, fmt::format("FormationMoveEnd_{}", move.guide_step), [&step] {
            formationOf(step).doGuide({});
            shutAndFinish(step);
        });
    };
    const Value& reason = step.param(2);
    if (reason.is_null())
        return begin();
    // The test above has already set the move going, so it is taken back while the reason is being
    // read; `begin` sets it again afterwards.
    formationOf(step).doGuide({});
    Talk said = talkOf(step, guideBubbleDialog, Value::array({reason}));
    said.done = [begin](bool) { begin(); };
    talk(step.game, step.acting, std::move(said));
}

void movePosToPos(GuideStep& step)
{
    // Goes from one position to another, so no hero is named and `guide_step` keeps its default.
    awaitMove(step, {.bGuide = true, .org_pos = numberOf(step.param()), .tag_pos = numberOf(step.param(1))});
}

void moveHeroToPos(GuideStep& step)
{
    // Here the first parameter is the hero's id and the second the position he has to reach.
    awaitMove(
        step,
        {.bGuide = true, .guide_step = 2, .tag_pos = numberOf(step.param(1)), .org_hero_id = textOf(step.param())});
}

// Only ends a move that was being shown.
void guideFormation(GuideStep& step)
{
    formationOf(step).doGuide({});
}

}

GuideActions guideActions()
{
    // Names the second field of an entry. The actions marked with it here work on steps, records,
    // events and tasks, and use neither the step's scene nor a battle view.
    constexpr bool travels = true;
    GuideActions all{
        {"clickRect", {clickRect}},
        {"clickRectFree", {clickRectFree}},
        {"clickRectWaitEvent", {clickRectWaitEvent}},
        {"dispatchEvent", {atOnce<dispatchEvent>, travels}},
        {"showPopups", {showPopups}},

        {"maskClose", {atOnce<maskClose>}},
        {"maskOpen", {atOnce<maskOpen>}},
        {"removeStep", {atOnce<removeStep>, travels}},
        {"resetStep", {atOnce<resetStep>, travels}},
        {"checkRecord", {checkRecord, travels}},
        {"checkBuildComplete", {checkBuildComplete, travels}},
        {"forceGuideStepFinish", {forceGuideStepFinish, travels}},

        {"showGuideDlg", {showGuideDlg}},
        {"showDlg", {showDlg}},
        {"giveName", {giveName}},
        {"acceptTask", {acceptTask, travels}},
        {"getTaskReward", {getTaskReward, travels}},

        {"showArrow", {atOnce<arrow<true>>}},
        {"noShowArrow", {atOnce<arrow<false>>}},
        {"battleLookAt", {battleLookAt}},
        {"battleLookAtNoWait", {atOnce<battleLookAtNoWait>}},
        {"disableBattleQuit", {atOnce<disableBattleQuit>}},

        {"highlightEnemyF", {atOnce<highlightEnemy<true>>}},
        {"nohighlightEnemyF", {atOnce<highlightEnemy<false>>}},
        {"movePosToPos", {movePosToPos}},
        {"moveHeroToPos", {moveHeroToPos}},
        {"guideFormation", {atOnce<guideFormation>}},
    };
    // `merge` doesn't overwrite: if the map's actions bring a name that is already in the table,
    // the entry above stays.
    all.merge(mapActions());
    return all;
}

}
