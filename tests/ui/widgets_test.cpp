/*
 * Drives widgets and small window helpers as a player would, with touches on the stage, typed text
 * and time that passes, and then reads what they show. Callbacks write words or numbers into
 * heard, so one comparison checks how often and in what order they came; std::exchange empties it
 * where a test goes on. Time moves only through pass(), which is why the limits can be tested
 * closely from both sides. The last test checks the plain numbers behind the prize wheel.
 */
#include "ui/screen_fixture.h"
#include "ui/tips/tips.h"
#include "ui/widgets/button.h"
#include "ui/widgets/check_box.h"
#include "ui/widgets/countdown.h"
#include "ui/widgets/prize_wheel.h"
#include "ui/widgets/slider_bar.h"
#include "ui/widgets/text_input.h"
#include "ui/windows/idle_watch.h"
#include "ui/windows/screen_prompts.h"
#include "ui/windows/spend_diamonds.h"
#include "ui/windows/transition_view.h"

#include "game/plot_event.h"

namespace vq
{
namespace
{

class WidgetTest : public ScreenTest
{
protected:
    // Aims at the middle of the node in the stage's coordinates, so it also works for nested
    // nodes.
    void touch(const Node& node) { game->stage.tap(node.worldOf((node.size().vec()) * 0.5f)); }

    std::string heard;
};

TEST_F(WidgetTest, AButtonRestsAfterAClickOnlyWhenItIsAskedTo)
{
    auto& free = put<QEButton>({100, 50}, QEButton::Options());
    free.onClicked([&] { heard += "free "; });
    touch(free);
    touch(free);
    EXPECT_EQ(std::exchange(heard, {}), "free free ");
    free.removeNow();

    // The second touch falls into the half second of rest and is lost; 0.6 seconds later the third
    // one counts.
    auto& limited = put<QEButton>({100, 50}, QEButton::Options{.limit = 0.5f});
    limited.onClicked([&] { heard += "limited "; });
    touch(limited);
    touch(limited);
    pass(0.6);
    touch(limited);
    EXPECT_EQ(heard, "limited limited ");
}

TEST_F(WidgetTest, APressCountsOnlyWhereItBeganAndEnds)
{
    Node& scene = put<Node>({960, 640});
    auto& button = scene.add<QEButton>();
    button.anchor(0, 0).size(100, 50);
    button.onClicked([&] { heard += "click "; });
    button.onLongPressed([&] { heard += "held "; });
    Stage& stage = game->stage;
    stage.touchBegan(1, {50, 25});
    stage.touchMoved(1, {300, 300});
    stage.touchEnded(1, {300, 300});
    EXPECT_EQ(heard, "");
    // The finger strays but is back before time passes, so a second on the button gives three
    // holds, and lifting it still clicks.
    stage.touchBegan(1, {50, 25});
    stage.touchMoved(1, {300, 300});
    stage.touchMoved(1, {50, 25});
    pass(1);
    stage.touchEnded(1, {50, 25});
    EXPECT_EQ(std::exchange(heard, {}), "held held held click ");
    // Even with 0.1 given, holds don't begin at once: 0.2 seconds are a plain click, 0.55 bring
    // three holds before it.
    button.onLongPressed([&] { heard += "held "; }, 0.1);
    for (const double seconds : {0.2, 0.55}) {
        stage.touchBegan(1, {50, 25});
        pass(seconds);
        stage.touchEnded(1, {50, 25});
    }
    EXPECT_EQ(std::exchange(heard, {}), "click held held held click ") << "a tap counts once";
    stage.touchBegan(1, {50, 25});
    stage.touchCancelled(1);
    EXPECT_EQ(heard, "");

    // A tap a little beside a button still presses it, but not where another button is.
    auto& neighbour = scene.add<QEButton>();
    neighbour.anchor(0, 0).size(100, 50).pos(102, 0);
    neighbour.onClicked([&] { heard += "neighbour "; });
    // The buttons cover 0 to 100 and 102 to 202. 99 is on the first; 101 is in the gap, as near to
    // one as to the other, and goes to the later one; 103 is on the neighbour and 210 is 8 past
    // its edge.
    for (const float x : {99, 101, 103, 210})
        stage.tap({x, 25});
    EXPECT_EQ(std::exchange(heard, {}), "click neighbour neighbour neighbour ");
    // 103 is only 3 beside the first button, nearer than the 8 that still counted above, so it is
    // the disabled neighbour that keeps the tap from it.
    neighbour.setIsEnabled(false);
    stage.tap({103, 25});
    EXPECT_EQ(heard, "") << "nor where that one is disabled";
    neighbour.removeNow();

    // Reading about a button doesn't press it.
    button.onLongPressed({});
    button.onLongPressedShowTips("word_ok");
    stage.touchBegan(1, {50, 25});
    pass(1.5);
    // The finger trembles before it lifts, which must not turn the reading into a click.
    stage.touchMoved(1, {51, 25});
    stage.touchEnded(1, {51, 25});
    EXPECT_EQ(heard, "");
    EXPECT_TRUE(dynamic_cast<QEIconTips*>(scene.children().back().get()));
}

TEST_F(WidgetTest, AButtonThatIsDisabledUnderTheFingerStaysSilent)
{
    auto& button = put<QEButton>({100, 50}, QEButton::Options());
    button.onClicked([&] { heard += "click "; });
    Hold rest;
    // The button is disabled between the beginning of the touch and its end, and the move gives it
    // one more chance to react.
    const auto pressWhile = [&](const auto& disable) {
        game->stage.touchBegan(1, {50, 25});
        disable();
        game->stage.touchMoved(1, {51, 25});
        game->stage.touchEnded(1, {51, 25});
    };
    pressWhile([&] { rest = button.rest(); });
    // Given back before the second round, so that only setIsEnabled() can silence the button
    // there.
    rest.release();
    pressWhile([&] { button.setIsEnabled(false); });
    EXPECT_EQ(heard, "");
}

TEST_F(WidgetTest, ACountdownEndsOnceOnTheServersClock)
{
    game->serverTime.reset(5000);
    auto& left = put<QECountdown>({100, 20});
    left.until(game->serverTime, 5002, [&] { heard += "done "; });
    EXPECT_EQ(left.text(), "00:00:02");
    // Half a second is left of the two, and it is rounded up to 00:00:01, so zero is shown only
    // when the time is really over.
    pass(1.5);
    EXPECT_EQ(left.text(), "00:00:01");
    EXPECT_EQ(heard, "");
    pass(1);
    EXPECT_EQ(left.text(), "00:00:00");
    EXPECT_EQ(heard, "done ");
    // What is over already ends at once, and an end may begin the next.
    left.until(game->serverTime, 10, [&] {
        heard += "again ";
        // Called from within the end of the same countdown, so the new time must not be wiped out
        // when the callback returns. A little under 59 seconds are left at the check, shown as 59.
        left.until(game->serverTime, game->serverTime.now() + 60);
    });
    pass(1.1);
    EXPECT_EQ(heard, "done again ");
    EXPECT_EQ(left.text(), "00:00:59");
}

TEST_F(WidgetTest, ALabelCountsUntilItSaysSomethingElse)
{
    auto& label = put<QELabel>({100, 20});
    label.setNum(100);
    pass(0.3, 0.025);
    EXPECT_EQ(label.text(), "100");
    // plain() comes a tenth of a second into the count down from 100. A count that still ran would
    // write over the words in the time after it.
    label.setNum(0);
    pass(0.1, 0.025);
    label.plain("sold out");
    pass(0.3, 0.025);
    EXPECT_EQ(label.text(), "sold out");
}

TEST_F(WidgetTest, ATextFieldKeepsToItsLimits)
{
    struct Case {
        QETextInput::Options options;
        std::string typed, kept;
    };
    // A limit cuts between whole characters. The joined family is one character, so x would be the
    // third; ä and ö take two bytes each in UTF-8, so four bytes have no room for ü.
    const Case cases[] = {
        {{.maxLength = 3}, "abcd", "abc"},
        {{.maxLength = 2}, "é👨‍👩‍👧x", "é👨‍👩‍👧"}, // characters as people count them
        {{.maxBytes = 4}, "äöü", "äö"},
        {{}, "two\nlines", "two lines"},
        {{.lines = true}, "two\nlines", "two\nlines"},
    };
    for (const Case& each : cases) {
        auto& input = put<QETextInput>({200, 40}, each.options);
        input.typed(each.typed);
        EXPECT_EQ(input.getText(), each.kept);
        input.removeNow();
    }
}

TEST_F(WidgetTest, TypingBeginsWithATapAndEndsElsewhere)
{
    auto& input = put<QETextInput>({200, 40}, QETextInput::Options{.text = "ab"});
    input.onEdit(*game, [&](QETextInput::Edit edit) { heard += std::to_string(static_cast<int>(edit)); });
    // The tap near the right end puts the caret behind "ab". After "c" and one step left it stands
    // before the c, so backspace takes the b.
    game->stage.tap({190, 20});
    input.typed("c");
    input.editKey("left");
    input.editKey("backspace");
    EXPECT_EQ(input.getText(), "ac");
    game->stage.tap({600, 400});
    EXPECT_FALSE(input.editing());
    // 0 for the beginning, 1 for each of the two changes, 2 for the end; moving the caret is no
    // edit.
    EXPECT_EQ(heard, "0112");
    // Taken away in the middle, it leaves nothing behind that could be typed into.
    input.startEditing();
    input.removeNow();
    pass(0.1);
    game->stage.tap({600, 400});
}

TEST_F(WidgetTest, TheCaretGoesWhereALongTextIsTapped)
{
    auto& input = put<QETextInput>({200, 40}, QETextInput::Options{.text = std::string(60, 'a')});
    // A tap near the left edge puts the caret before the first of sixty letters, so b lands at 0
    // and not at 60.
    game->stage.tap({12, 20});
    input.typed("b");
    EXPECT_EQ(input.getText().find('b'), 0u);
}

TEST_F(WidgetTest, ASliderOffersWhatThereIs)
{
    // The 200 asked for are cut to the 95 there are, though 95 is no multiple of the interval. The
    // lower end of the bar gives 10, not 0.
    auto& slider = put<QESliderBar>({400, 44}, QESliderBar::Options{.num = 200, .maxNum = 95, .interval = 10});
    EXPECT_EQ(slider.getNum(), 95);
    slider.onChanged(*game, [&](int num) { heard += std::to_string(num) + " "; });
    EXPECT_EQ(slider.setBarValue(0).getNum(), 10);
    // A range that ends below its beginning has nothing to offer and gives 0, and the listener
    // hears of that too.
    EXPECT_EQ(slider.setRange(1, 0).getNum(), 0);
    EXPECT_EQ(std::exchange(heard, {}), "10 0 ");

    slider.setRange(0, 100);
    game->stage.wheel({200, 22}, 1);
    EXPECT_EQ(heard, "") << "the wheel points at no place of it";
    // Finger 1 stays down to the end of the test, so the touch and the move of finger 2 add no
    // number.
    game->stage.touchBegan(1, {180, 22});
    game->stage.touchBegan(2, {100, 22});
    game->stage.touchMoved(2, {110, 22});
    EXPECT_EQ(std::ranges::count(heard, ' '), 1) << "it follows one finger";

    // A float can't hold 50'000'002 and would make it 50'000'000, so the far end has to give the
    // exact top.
    slider.setRange(1, 50'000'002);
    game->stage.touchMoved(1, {400, 22});
    EXPECT_EQ(slider.getNum(), 50'000'002);
}

TEST_F(WidgetTest, TheLoadingScreenKnowsWhereThePlayerGoesAndWhatHeHasToLearn)
{
    // Opens a new view for every question, so each answer rests on the facts known at that moment.
    auto teaches = [this](const std::string& scene) {
        auto& view = openAbove(std::make_unique<TransitionView>(*game));
        view.show(scene);
        return view.child("lesson")->visible();
    };
    EXPECT_FALSE(teaches("CityScene")) << "no task is known";
    std::string task = "MQ_39";
    // The fact holds task by reference, so a new value is enough to move the player on. MQ_80
    // brings the lesson for the city but not for the guild war, and MQ_39 brings none.
    features.facts[Fact::mainTask] = [&](Game&, const std::string& of) { return of == task; };
    EXPECT_FALSE(teaches("CityScene"));
    task = "MQ_80";
    EXPECT_TRUE(teaches("CityScene"));
    EXPECT_FALSE(teaches("GuildWarScene"));
}

TEST_F(WidgetTest, OneOfSeveralOrEachForItself)
{
    auto& one = put<QECheckBoxGroup>({400, 40}, QECheckBoxGroup::Options{.texts = {"a", "b", "c"}, .radio = true});
    one.onSelectChanged(*game, [&](int index, bool) { heard += std::to_string(index) + " "; });
    const auto tap = [&](QECheckBoxGroup& group, std::size_t box) {
        touch(*group.children().front()->children().at(box));
    };
    tap(one, 1);
    // Tapping the chosen box again neither clears it nor tells the listener, hence "1 2 " and not
    // "1 1 2 ".
    tap(one, 1);
    tap(one, 2);
    EXPECT_EQ(heard, "1 2 ");
    EXPECT_EQ(one.getSelectedInfo(), std::vector{2});
    one.removeNow();

    auto& any = put<QECheckBoxGroup>({400, 40}, QECheckBoxGroup::Options{.texts = {"a", "b", "c"}});
    // Box 0 is checked from code and box 1 takes no taps, so only the tap on box 2 adds to the
    // selection.
    any.setCheckedAt(0).setEnabledAt(1, false);
    tap(any, 1);
    tap(any, 2);
    EXPECT_EQ(any.getSelectedInfo(), (std::vector{0, 2}));
}

TEST_F(WidgetTest, DiamondsAreAskedForAndCounted)
{
    auto& button = put<QEUseDiamondBtn>({160, 50}, QEUseDiamondBtn::Options{.num = 20, .tips = "Sure?"});
    button.onBought(*game, [&] { heard += "bought "; });
    // Takes the last child of the root for the question, so the box must be on top when this
    // looks; the first wait gives it time to open.
    const auto press = [&](int tag) {
        pass(0.5);
        auto* box = dynamic_cast<QEMsgBox*>(game->stage.root().children().back().get());
        ASSERT_TRUE(box);
        touch(*box->getButtonByIndex(tag));
        pass(0.5);
    };
    // One short of the price of 20, so the yes buys nothing and leads to word_diamondsIn instead.
    game->user.score().set("D", 19);
    touch(button);
    press(1);
    EXPECT_EQ(heard, "");
    EXPECT_EQ(took(), "ask word_diamondsIn; ");
    game->user.score().set("D", 20); // the question waits while he gets more
    press(1);
    EXPECT_EQ(heard, "bought ");
}

TEST_F(WidgetTest, TheGuideHearsOfAnIdlePlayer)
{
    game->scenes.replaceScene(std::make_unique<BaseScene>(*game, "Scene"));
    game->events.addTaskListener(*game, PlotEvent::UserLongStandby, [&](const TaskEvent&) { heard += "idle "; });
    watchForIdle(*game);
    // After the tap and the second call the count starts over: 299 more seconds are silent, and
    // 301 bring the word once although the watch was set twice.
    pass(299, 1);
    game->stage.tap({10, 10});
    watchForIdle(*game);
    pass(299, 1);
    EXPECT_EQ(heard, "");
    pass(2, 1);
    EXPECT_EQ(heard, "idle ");
}

TEST_F(WidgetTest, TheWaitingMaskTakesTouchesAtOnceAndOneToastIsShown)
{
    const auto prompts = makeScreenPrompts(*game);
    auto& button = put<QEButton>({100, 50}, QEButton::Options());
    button.onClicked([&] { heard += "click "; });
    // Counted before the mask and the toasts, so before + 1 later means one toast and nothing left
    // of the mask.
    const std::size_t before = game->stage.root().children().size();
    prompts->showLoading(true);
    touch(button);
    prompts->showLoading(false);
    EXPECT_EQ(heard, "");
    touch(button);
    EXPECT_EQ(heard, "click ");

    prompts->showMsg("word_ok");
    pass(1);
    prompts->showMsg("word_cancel");
    EXPECT_EQ(game->stage.root().children().size(), before + 1);
    pass(2.3);
    // The same words once more, while they fade: they come back and stay as long as new ones.
    prompts->showMsg("word_cancel");
    // Counted from its return, the toast is still there after 2.3 seconds and gone after 2.8. By
    // its first start it would be 4.6 seconds old here and long gone.
    pass(2.3);
    EXPECT_EQ(game->stage.root().children().size(), before + 1);
    pass(0.5);
    EXPECT_EQ(game->stage.root().children().size(), before);
}

TEST(PrizeWheel, goesRoundSevenTimesAndSlowsDownAtTheEnd)
{
    // Seven rounds of 8 are 56 steps, and 3 more lead to the prize: 59. Index 51 is the first of
    // the last eight, where the pauses have begun to grow towards the final 1.
    const std::vector<double> pace = wheelPace(8, 3);
    ASSERT_EQ(pace.size(), 59u);
    EXPECT_NEAR(pace[0], 0.667, 0.001);
    EXPECT_EQ(pace[20], 0.05);
    EXPECT_NEAR(pace[51], 0.075, 0.001);
    EXPECT_EQ(pace.back(), 1);
}

}
}
