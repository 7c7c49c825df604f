/*
 * Runs a series of test battles from one panel. The start button reads range and number into
 * `DebugMgr` and starts the first battle; when the panel is built again during the run, it calls
 * `nextRound` and counts down to the next. The run's state is the manager's `loop` together with
 * `direct_fight` of the battle manager, so it outlives the view. Turning the switch either way
 * stops a countdown.
 */
#include "battle/model/battle_mgr.h"
#include "test_battle/model/debug_mgr.h"
#include "test_battle/view/test_battle.h"
#include "ui/view.h"
#include "ui/widgets/check_box.h"
#include "ui/widgets/switch.h"
#include "ui/widgets/text_input.h"

namespace vq
{

namespace
{

// Switches test battles on, says which and how many, and starts them. Opened again in the middle of a run, it counts
// down to the next.
class DebugMainView final : public View
{
public:
    explicit DebugMainView(Game& its) : View(its, "test_battle") {}

    void build() override
    {
        // Comes before the labels are filled and before `isRunning` is asked again below: with
        // `loop` at 0 there is no countdown.
        if (isRunning())
            tests().nextRound();
        part<QESwitch>("switch").show(switchedOn(), [this](bool on) {
            switchedOn() = on;
            clearTimer();
            refresh();
        });
        button("mode").onClicked([this] {
            tests().isPvp = !tests().isPvp;
            refresh();
        });
        button("own").onClicked([this] { edit(false); });
        button("enemy").onClicked([this] { edit(true); });
        button("start").onClicked([this] { start(); });

        // Set by hand to agree with the four boxes, which are ticked before their handler is
        // attached. The box order must stay that of the fields in `Random`.
        tests().config = {true, true, true, true};
        auto& options = part<QECheckBoxGroup>("random");
        for (int option = 0; option < 4; ++option)
            options.setCheckedAt(option);
        options.onSelectChanged(*this, [this, &options](int, bool) {
            tests().config = {options.isCheckedAt(0), options.isCheckedAt(1), options.isCheckedAt(2),
                              options.isCheckedAt(3)};
        });
        refresh();
        if (isRunning())
            countDown(3);
    }

private:
    static constexpr int timer = 1;

    DebugMgr& tests() const { return game.get<DebugMgr>(); }
    bool& switchedOn() const { return game.get<UserBattleMgr>().direct_fight; }
    bool isRunning() const { return switchedOn() && tests().loop > 0; }

    void refresh()
    {
        part<Node>("options").visible(switchedOn());
        button("mode").setLabelString(tests().isPvp ? "test_battle_pvp" : "test_battle_pve");
        button("enemy").visible(tests().isPvp);
        part<Node>("range").visible(!tests().isPvp);
        label("left").tr("test_battle_left", tests().loop);
    }

    void edit(bool enemy) { game.scenes.getScene()->views.open(testFormationView, TestSide{tests().isPvp, enemy}); }

    void start()
    {
        tests().setBarrier(part<QETextInput>("range").getText());
        // An empty field keeps the present number. Text that starts with no number gives 0, and
        // then the panel doesn't count down when it is built again.
        if (const std::string& times = part<QETextInput>("loop").getText(); !times.empty())
            tests().loop = std::atoi(times.c_str());
        refresh();
        tests().startBattle();
    }

    // Calls itself once a second: from 3 it shows 3, 2 and 1, and starts the battle after three
    // seconds. The label's wait, growth and fade end after 0.8 seconds, before the next number is
    // due.
    void countDown(int seconds)
    {
        if (seconds == 0) {
            clearTimer();
            return tests().startBattle();
        }
        // Scale and opacity are set back because the number before has left the label large and
        // faded out.
        label("countdown").plain(std::to_string(seconds)).visible(true).setScale(1).opacity(255);
        label("countdown").run(sequence(wait(0.5), together(scaleTo(0.3, 15), fadeOut(0.3))), timer);
        performWithDelay([this, seconds] { countDown(seconds - 1); }, 1, timer);
    }

    void clearTimer()
    {
        // Drops the pending call by its tag; otherwise a battle would start although the switch
        // had been turned off.
        stop(timer);
        label("countdown").visible(false);
    }
};

}

void registerTestBattle(Features& features)
{
    features.manager<DebugMgr>();
    features.view<DebugMainView>(DebugMgr::panel);
    registerTestFormation(features);
    registerBattleRules(features);
    // The target can be named in any build, so the check is made when it is used.
    features.target("view_test_formation", [](Game& game, const Value&) {
        if (game.device.config.isDeveloperBuild())
            game.scenes.getScene()->views.open(testFormationView);
    });
}

}
