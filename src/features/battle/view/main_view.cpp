/*
 * Runs the battle screen: it owns the run, builds field, camera and controls around it, and ties
 * the field's signals to them. Each frame() steps the run first, then lets field, sounds, lord,
 * buttons and camera follow. The end comes through battleEnd(), after a natural finish or a
 * skip(), or through quit(); both share left_, so that the screen is left once. The guide reaches
 * in through waitTime(), battleLookAt() and the arrows, and its delayed steps wait in waits_ until
 * the battle has come far enough.
 */
#include "battle/view/main_view.h"

#include "battle/model/battle_mgr.h"
#include "battle/model/battle_set_mgr.h"
#include "battle/view/battle_map.h"
#include "battle/view/buff_icons.h"
#include "battle/view/debug_view.h"
#include "battle/view/lord_controls.h"
#include "battle/view/skill_button.h"
#include "game/plot_event.h"
#include "lord/model/lord_mgr.h"

namespace vq
{

namespace
{

constexpr float lastPace = 0.4f; // how fast time passes at the last blow, for `slowed` seconds
constexpr double slowed = 0.25, rejoicing = 1.5, afterSkip = 0.5; // seconds; the last spoils come in meanwhile
constexpr int firstSampled = 331, lastSampled = 1319;             // steps: the thick of the fight

// The start data may carry a recorded fight. It is dropped unless a replay was asked for, so that
// a new battle isn't played from it.
sim::BattleStartData startOf(const BattleArgs& args)
{
    sim::BattleStartData read = sim::readStartData(args.start);
    read.battleType = args.type;
    if (!args.isReplay)
        read.replay.clear();
    return read;
}

// The player's camp. It is 2 only in a replay of an attack on him.
int campOf(const BattleArgs& args, const std::string& uid)
{
    const Value::json_pointer defender("/lord/2/uid");
    // The path is looked up before it is read, since the data may name no defender; the camp is
    // then 1.
    const bool defended =
        args.isReplay && args.start.contains(defender) && readWire<std::string>(args.start[defender], "uid") == uid;
    return defended ? 2 : 1;
}

}

// args is moved into args_, so what follows reads args_. The order in which the members are
// declared matters: args_ before kind_, start_ and ownCamp_, and set_ and start_ before run_,
// which guide_ needs in turn.
BattleMainView::BattleMainView(Game& its, BattleArgs args)
    : View(its, "battle_main", id), args_(std::move(args)), kind_(battleKind(game.device.tables, args_.type)),
      set_(game.get<BattleSetMgr>()), start_(startOf(args_)), ownCamp_(campOf(args_, game.get<UserLordMgr>().lord.uid)),
      run_(set_.tables(), start_, debugSwitches(set_)), guide_(game.events, run_)
{
}

BattleMainView::~BattleMainView()
{
    run_.battle().setObserver(nullptr);
    endTies();
}

void BattleMainView::build()
{
    // Views are built a second time, with the shipped layout, if an updated one was broken.
    run_.battle().setObserver(nullptr);
    // The buttons of an earlier build would be left in the list, and buttonOf() could find them.
    skillButtons_.clear();
    set_.sounds.init();
    camera_ = &add<BattleCamera>();
    camera_->z(-1);
    camera_->stays = set_.debug.open;
    field_ =
        &camera_->content().add<BattleFieldView>(game, run_, FieldSpace{ownCamp_ == 2}, showableMap(game, args_.mapId));
    buildControls();
    buildStatusBar();
    connectField();
    // Last of all, because from here on signals may come in, and their handlers use the buttons,
    // icon columns and lord built above.
    field_->watch();
    if (set_.debug.open)
        addDebugView(*this);
    onFrame([this](float seconds) { frame(seconds); });
}

void BattleMainView::connectField()
{
    using Team = const BattleTeamView&;
    // buttonOf() keeps a team that is announced again from getting a second button.
    field_->teamCame.bind(*this, [this](Team view) {
        if (view.isOwn() && view.team.record && view.team.hasHero() && !buttonOf(view.team))
            addSkillButton(view.team);
    });
    field_->teamLeft.bind(*this, [this](Team view) {
        buffIcons_[view.isOwn()]->forget(view.team);
        teamDropItem(view);
    });
    // This is the event frame() asks about: while someone listens for it, heroes wait with full
    // anger instead of using their skills by themselves.
    field_->angerChanged.bind(*this, [this](Team view) {
        if (buttonOf(view.team) && view.team.anger >= sim::fullAnger)
            guide_.guideDispatchEvent({PlotEvent::PowerFull, {{"hero", view.team.heroId}}});
    });
    field_->ultimateUsed.bind(*this, [this](Team view, const sim::SkillRow& skill) {
        skillTips(view, skill);
        if (SkillButtonView* button = buttonOf(view.team))
            button->skillExplosion();
    });
    field_->skillBlocked.bind(*this, [this](Team view, double seconds) {
        if (SkillButtonView* button = buttonOf(view.team))
            button->setDisabled(seconds);
    });
    field_->buffChanged.bind(*this, [this](Team view, const sim::BuffRow& buff, int change) {
        buffIcons_[view.isOwn()]->change(view.team, buff.buffId, change);
    });
    // The event is put together only if someone listens. A team that goes round has no target, so
    // its enemy is left blank.
    field_->met.bind(*this, [this](const sim::BattleTeam& team, const sim::BattleTeam* target) {
        if (const char* name = target ? PlotEvent::BattleMeet : PlotEvent::BattleSurround; game.events.hasEvent(name))
            guide_.guideDispatchEvent({name, {{"self", team.heroId}, {"enemy", target ? target->heroId : ""}}});
    });
    // In the arena the lord has no part, and arena_ also keeps frame() from switching the
    // automatic fight on.
    field_->arenaBegan.bind(*this, [this] {
        arena_ = true;
        lord_->visible(false);
        showAutoFight();
    });
    field_->secondPassed.bind(*this, [this] { showTime(); });
    field_->shaken.bind(*this, [this] { camera_->shakeScreen(); });
    field_->ended.bind(*this, [this] { battleEnd(); });
}

void BattleMainView::onEnter()
{
    // battleEnd() takes the battle's length from this clock, so pauses and a changed pace count as
    // they were lived through.
    beganAt_ = game.device.clock.now();
    part<Node>("ui_con").opacity(0).run(sequence(wait(0.6), fadeIn(0.4))); // the armies first
    game.device.music.playMusic("warbg");
    showSpeed();
    logStep("battle", 1);
    game.controls.registerControlID(id, {.ctrl = this});
    guide_.guideDispatchEvent(
        {PlotEvent::EnterBattle, {{"extData", {{"b_id", args_.battleId}, {"b_type", static_cast<int>(args_.type)}}}}});
    View::onEnter();
}

void BattleMainView::onExit()
{
    game.device.music.loadBattleMusic({}); // the sounds of this one go
    // The battle may be left at another pace, even during the slow last blow, and the next scene
    // must not inherit it.
    game.stage.timeFactor(1);
    View::onExit();
}

// The server likes to know how far a new player comes in the prologue, before he has chosen a lord.
void BattleMainView::logStep(const char* step, int state)
{
    if (args_.type == BattleType::pvpGuide && !game.get<UserBattleMgr>().direct_fight)
        game.user.taskLog(step, state);
}

void BattleMainView::frame(float seconds)
{
    // While the guide waits for a hero whose anger is full, no hero uses his skill by himself.
    run_.autoFight = set_.autoFight && !args_.isReplay && !arena_ && !game.events.hasEvent(PlotEvent::PowerFull);
    guard("battle", [&] { run_.update(seconds); });
    // One step is handed over per frame, the earliest added among those due. If two fall due
    // together, the second follows a frame later.
    const auto due =
        std::ranges::find_if(waits_, [&](const auto& wait) { return wait.first <= run_.state().frameIndex; });
    if (due != waits_.end()) {
        // Moved out before the erase, which destroys the entry.
        BattleGuideQueue::Entry step = std::move(due->second);
        waits_.erase(due);
        guide_.add(std::move(step));
    }

    field_->update(seconds);
    set_.sounds.update(seconds);
    lord_->update();
    for (SkillButtonView* button : skillButtons_) {
        // While the battle rests, buttons get no time, and neither does the camera below; they are
        // still called, so that their looks keep up.
        const std::string_view sound =
            button->update(run_.rests() ? 0 : seconds, run_.isAsked(button->team) || run_.state().over);
        set_.sounds.playEffectLimited({BattleMusicMgr::Kind::heroAtk, sound});
    }
    for (BuffIconColumn* column : buffIcons_)
        column->visible(set_.isOn(BattleSwitch::buffIcons));
    if (const auto focus = field_->focus(); focus && set_.isOn(BattleSwitch::cameraFollow))
        camera_->follow(*focus, run_.rests() ? 0 : seconds);
    // The frame's seconds are stretched by the stage's pace. Divided by it they are real again: at
    // 0.4, a frame of 0.04 seconds arrives as 0.016.
    countFrame(seconds / game.stage.timeFactor());
}

void BattleMainView::countFrame(float seconds)
{
    constexpr int framesTogether = 10;
    rate_.seconds += seconds;
    // Ten frames are measured together to steady the figure: ten in 0.2 seconds make 50. Without
    // any time passed it goes on gathering, which also avoids a division by zero.
    if (++rate_.frames < framesTogether || rate_.seconds <= 0)
        return;
    rate_.now = static_cast<float>(std::exchange(rate_.frames, 0)) / std::exchange(rate_.seconds, 0.0f);
    showFrameRate();
    // Just the steps from 331 to 1319 count for the average, and no paused ones. A battle that
    // ends sooner has no samples and reports 0.
    if (const int step = run_.state().frameIndex; step >= firstSampled && step <= lastSampled && !run_.paused()) {
        rate_.sum += std::round(rate_.now);
        ++rate_.samples;
    }
}

void BattleMainView::battleEnd()
{
    // Steps of the guide that are still waiting would otherwise be added after the end.
    waits_.clear();
    for (const char* name : {"ui_con", "pause", "auto", "auto_on", "auto_lock", "auto_title", "speed", "skip"}) {
        part<Node>(name).enableTouch(false).stopAll();
        part<Node>(name).run(sequence(fadeOut(0.3), hide()));
    }
    // The fight is over though both sides still have teams, so it was the clock that ended it.
    const bool timeUp = !run_.battle().army(1).empty() && !run_.battle().army(2).empty();
    if (timeUp) {
        // The loop above has just begun to fade this label out. That is stopped, so that it can
        // carry the news instead; hence the order.
        label("auto_title").stopAll();
        label("auto_title").tr("battle_time_up").visible(true).opacity(255);
    }
    game.stage.timeFactor(skipped_ ? 1 : lastPace);
    performWithDelay(
        [this] {
            game.stage.timeFactor(1);
            if (run_.state().statistics.winner == ownCamp_)
                game.device.music.playEffect("Battle_Cheer");
        },
        slowed);
    // The result waits 0.25 + 1.5 = 1.75 seconds, for the slow blow and the cheering, or 0.5 after
    // a skip. If quit() was quicker, left_ is set and nothing is reported.
    performWithDelay(
        [this, timeUp] {
            if (std::exchange(left_, true))
                return;
            part<Node>("status").run(fadeOut(0.2));
            logStep("battle", 2);
            BattleOutcome outcome{run_.state().statistics, ownCamp_, skipped_, timeUp};
            // The outcome holds its own statistics, and time and frame rate are written into
            // those, not into the run's.
            outcome.statistics.time = static_cast<int>(game.device.clock.now() - beganAt_);
            outcome.statistics.fps = rate_.samples > 0 ? rate_.sum / rate_.samples : 0;
            args_.ended ? args_.ended(outcome) : game.user.enterCityScene();
        },
        skipped_ ? afterSkip : slowed + rejoicing);
}

void BattleMainView::skip()
{
    if (run_.state().over)
        return;
    // Set before the run skips ahead, since battleEnd() chooses pace and delay by it.
    skipped_ = true;
    // The icons are kept by counting changes. Those of the teams now on the field are cleared
    // before the jump, as watch() then shows the battle afresh.
    for (const BattleTeamView* view : field_->teams())
        buffIcons_[view->isOwn()]->forget(view->team);
    run_.skip();
    field_->watch();
    if (const auto focus = field_->focus())
        camera_->lookAt(focus->centre());
}

void BattleMainView::quit()
{
    // The same flag guards the delayed report in battleEnd(): whichever comes first leaves the
    // screen, and the other does nothing.
    if (std::exchange(left_, true))
        return;
    logStep("battle", 2);
    args_.quit ? args_.quit() : game.user.enterCityScene();
    game.events.dispatchEvent({PlotEvent::BattleEnd, {{"result", static_cast<int>(BattleCamp::ENEMY)}}});
}

void BattleMainView::waitTime(double seconds, BattleGuideQueue::Entry step)
{
    // The wait is counted in steps of the battle, with a fraction cut off, so it doesn't run down
    // while no steps are made.
    waits_.emplace_back(run_.state().frameIndex + static_cast<int>(seconds / sim::stepTime), std::move(step));
}

void BattleMainView::battleLookAt(Vec2 point, float seconds, Hold meanwhile)
{
    const Vec2 onMap = field_->fromWorld(point);
    // The camera takes a speed, not a time: 300 points in 2 seconds make 150 a second. The floor
    // of 0.01 keeps a time of zero from dividing by zero. The hold goes along to the camera.
    camera_->moveScreen(onMap, distance(onMap, camera_->getLookAt()) / std::max(seconds, 0.01f), std::move(meanwhile));
}

void BattleMainView::showArrowAnimationByHeroId(std::string_view heroId, bool isEnemy, bool show)
{
    for (BattleTeamView* view : field_->teams())
        if (view->team.heroId == heroId && view->isOwn() != isEnemy)
            view->pointedAt = show;
}

}
