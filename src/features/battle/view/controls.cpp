/*
 * Builds the buttons of a battle and carries out what they ask: pause, automatic fighting, double
 * speed, skipping and the heroes' skills. Handlers change a setting or call the battle's run, and
 * separate show methods then set the buttons from that state, so the two can't drift apart. Hero
 * buttons are added one by one and kept in a list, in which they are found again by their team.
 * The pause view holds the battle still until it is closed.
 */
#include "battle/model/battle_set_mgr.h"
#include "battle/view/buff_icons.h"
#include "battle/view/lord_controls.h"
#include "battle/view/main_view.h"
#include "battle/view/settings_views.h"
#include "battle/view/skill_button.h"
#include "lord/model/lord_mgr.h"
#include "scene/effects.h"

// What the player can do in a battle.

namespace vq
{

namespace
{

constexpr int doubleSpeedLevel = 15; // of the lord
// Marks the short wait that a button runs after use. While it runs, further taps on that button do
// nothing.
constexpr int justUsedTag = 41;
constexpr const char* pauseView = "battle_pause";
constexpr const char* lastGuidedTask = "MQ_171"; // until it is done, every battle begins by hand

// The battle rests while this is open: go on, look at the settings, or leave.
class BattlePauseView final : public View
{
public:
    // Without a way to quit there is no button for it.
    BattlePauseView(Game& its, Hold pause, std::function<void()> quit)
        : View(its, "battle_pause"), pause_(std::move(pause)), quit_(std::move(quit))
    {
    }

    void build() override
    {
        stopTouches();
        picture("dark").color(rgb(0x0a0612));
        button("continue").onClicked([this] {
            pause_.release();
            removeSelf();
        });
        button("settings").onClicked([this] { game.scenes.getScene()->openView(battleSetView); });
        button("quit").onClicked(quit_);
        closeGap();
    }

private:
    void onResize() override
    {
        // closeGap adds its shift to where the parts stand now, so the parts must be laid out
        // afresh before it is called again.
        View::onResize();
        if (stage())
            closeGap();
    }

    // The other two stand in the middle when he can't leave.
    void closeGap()
    {
        if (quit_)
            return;
        for (const char* gone : {"quit", "quit_word"})
            part<Node>(gone).visible(false);
        // Half the way from continue to quit. With settings, continue and quit at 400, 600 and
        // 800, the shift is 100 and the two end at 500 and 700.
        const Vec2 shift = (part<Node>("quit").pos() - part<Node>("continue").pos()) * 0.5f;
        for (const char* name : {"continue", "continue_word", "settings", "settings_word"})
            part<Node>(name).pos(part<Node>(name).pos() + Vec2{shift.x, 0});
    }

    // Taken before the view is shown and kept as a member, so the battle rests until "continue"
    // releases it.
    Hold pause_;
    std::function<void()> quit_;
};

}

void BattleMainView::buildControls()
{
    Node& ui = part<Node>("ui_con");
    lord_ = &ui.add<LordControls>(game, run_, *field_, start_.lords[0].lordSkills, game.get<UserLordMgr>().lord.head);
    const Rect safe = game.stage.safeArea();
    lord_->name("lord_con").visible(ownCamp_ == 1).pos(safe.x, safe.y);
    lord_->obeys = !args_.isReplay;
    // The flag is also the index: 1 is the player's column at the left edge, 0 the enemy's at the
    // right.
    for (bool own : {false, true}) {
        buffIcons_[own] = &ui.add<BuffIconColumn>(safe.height - 400);
        buffIcons_[own]
            ->name(own ? "own_buffs" : "enemy_buffs")
            .pos(own ? safe.x + 26 : safe.right() - 26, safe.top() - 180);
    }

    button("pause").onClicked([this] { openPause(); });
    // The scene asks whether to quit, and the battle waits for the answer.
    onKey([this](const std::string& key) {
        // Hiding the pause button, as removeQuit does, thus turns off this key as well. The view's
        // name keeps a second one from opening over the first.
        if (key == "back" && button("pause").visible() && !run_.state().over && !child(pauseView))
            openPause();
        return false;
    });

    // This can only switch the stored choice off, never on: a lock or the unfinished task clears
    // it, and otherwise it stays as the player left it.
    set_.autoFight &= !args_.autoFightLock && game.unlocks.reaches(Fact::taskDone, 1, lastGuidedTask);
    part<Node>("auto_lock").visible(args_.autoFightLock);
    button("auto").setIsEnabled(!args_.autoFightLock).onClicked([this] {
        if (button("auto").running(justUsedTag)) // an eager finger taps twice
            return;
        // Multiplied by the stage's time factor, so that the wait is as long for the finger at
        // double speed as at the usual one.
        button("auto").run(wait(0.5 * game.stage.timeFactor()), justUsedTag);
        // In the arena and in replays the right side is false, so the tap leaves the choice as it
        // was.
        set_.autoFight ^= !arena_ && !args_.isReplay;
        showAutoFight();
    });
    game.controls.registerControlID("btn_auto_battle", {.ctrl = &button("auto")});
    rotateEffect(part<Node>("auto_on"), 3, true);
    fadeForever(part<Node>("auto_title"), 1, 205);
    showAutoFight();

    button("speed").visible(kind_.double_speed);
    button("speed").onClicked([this] {
        if (!game.unlocks.reaches(Fact::lordLevel, doubleSpeedLevel))
            return game.prompts->showMsg(tr("battle_speed_locked", doubleSpeedLevel));
        game.device.settings.battleSpeed = !game.device.settings.battleSpeed;
        game.device.settings.saveSetting();
        showSpeed();
    });

    // 0 lets everyone skip, 5 asks for svip level 5, and no value at all hides the button.
    const auto mayLeap =
        kind_.skip_svip == 0 || (kind_.skip_svip && game.unlocks.reaches(Fact::svipLevel, *kind_.skip_svip));
    button("skip").onClicked([this] { skip(); }).visible(mayLeap);
    // Without a speed button its place is free, and skip moves there.
    if (!kind_.double_speed)
        button("skip").pos(button("speed").pos());
}

// They fill a row from the right, and move closer together when they are many.
void BattleMainView::addSkillButton(const sim::BattleTeam& team)
{
    constexpr float apart = 104, forLord = 200;
    // Taken from the camp's full list and not from the buttons made so far, so that every button
    // gets the same scale and step.
    const auto count = static_cast<float>(start_.camps[ownCamp_ - 1].size());
    const float width = game.stage.safeArea().width;
    // With a width of 1000 and ten heroes, 800 is left: the scale is 800 / 920, about 0.87, and
    // the step 80. The first button then stands at 954 and the second at 874.
    const float scale = std::min(1.0f, (width - forLord) / (count * 92));
    const float step = std::min(apart, (width - forLord) / count);
    auto& button = part<Node>("heroes").add<SkillButtonView>(team, field_->kit);
    button.setScale(scale).pos(width - step / 2 - 6 - step * static_cast<float>(skillButtons_.size()), 70 * scale);
    button.touchMargin(8).onClick([this, &button](const Touch&) { tapSkill(button); });
    game.controls.registerControlID("battle_hero_skill_btn_" + team.heroId, {.ctrl = &button, .size = Size{120, 120}});
    skillButtons_.push_back(&button);
}

SkillButtonView* BattleMainView::buttonOf(const sim::BattleTeam& team) const
{
    // Teams are compared by address, so the caller must pass the battle's own object and not a
    // copy. A team without a button gives null.
    const auto found =
        std::ranges::find_if(skillButtons_, [&](const SkillButtonView* each) { return &each->team == &team; });
    return found == skillButtons_.end() ? nullptr : *found;
}

void BattleMainView::tapSkill(SkillButtonView& button)
{
    if (args_.isReplay || button.isBlocked() || run_.isAsked(button.team) || run_.state().over)
        return;
    logStep("skill", 1);
    if (button.running(justUsedTag)) // an eager finger taps twice
        return;
    // Too little anger is told by a message alone. While the debug mode is open, the decision is
    // left to useSkill.
    if (button.team.anger < sim::fullAnger && !set_.debug.open)
        return game.prompts->showMsg("battle_tips4");
    if (!run_.useSkill(button.team))
        return button.tips();
    // Only a skill that was accepted starts the wait, so a refused tap can be tried again at once.
    button.run(wait(1), justUsedTag);
    if (!game.device.settings.battleLookAtHero)
        return;
    // Between him and his first target, so that both are seen.
    const sim::BattleTeam& target = *run_.battle().skillFindTarget(button.team.teamId).front();
    camera_->moveScreen((field_->viewOf(button.team)->middle() + field_->viewOf(target)->middle()) * 0.5f);
}

void BattleMainView::showAutoFight()
{
    // In a replay the stored choice doesn't count. The arena lights the button without one, but
    // shows no title for it.
    const bool byChoice = set_.autoFight && !args_.isReplay;
    button("auto").setIsSelected(byChoice || arena_);
    part<Node>("auto_on").visible(byChoice || arena_);
    label("auto_title")
        .tr(args_.isPast ? "battle_replay_title" : "battle_auto_title")
        .visible(byChoice || args_.isReplay);
}

void BattleMainView::showSpeed()
{
    // The setting is only a wish, kept on the device. The kind of battle and the lord's level are
    // asked each time, so a lord of level 14 gets ×1 even where it is on.
    const bool doubled = game.device.settings.battleSpeed && kind_.double_speed &&
                         game.unlocks.reaches(Fact::lordLevel, doubleSpeedLevel);
    game.stage.timeFactor(doubled ? 2 : 1);
    button("speed").setIsSelected(doubled).label().plain(doubled ? "×2" : "×1");
}

void BattleMainView::openPause()
{
    // The pause is taken while the view is being made. An empty function tells the view to show no
    // quit button.
    auto view = std::make_unique<BattlePauseView>(
        game, run_.pause(), kind_.no_quit ? std::function<void()>() : [this] { quit(); });
    view->prepare();
    addChild(std::move(view), 1).anchor(0, 0).name(pauseView);
}

void BattleMainView::removeQuit(bool keepAuto)
{
    button("pause").visible(false);
    if (keepAuto)
        return;
    for (const char* name : {"auto", "auto_on", "auto_lock", "auto_title"})
        part<Node>(name).visible(false);
}

}
