/*
 * Plays touches, wheel turns and keys on a stage and checks which nodes hear them, in what order
 * and how it ends for them. Handlers append words to told, and took() hands over what has gathered
 * since it was last called, so an expectation on it covers only the steps just before. A touch is
 * a touchBegan, perhaps some touchMoved, and a touchEnded under one finger number. pass() lets the
 * stage's time go by, which decides the tests of hurried tapping: there one node lies over another
 * at the same place, and a longer pass between cases keeps the last tap of one from counting in
 * the next.
 */
#include "scene/pinch.h"
#include "scene_fixture.h"

namespace vq
{

class TouchTest : public SceneTest
{
protected:
    // The handler tells of a touch before it returns claims, so a button that claims nothing still
    // leaves its "began" in told.
    Node& button(std::string name, Vec2 at, int z = 0, bool claims = true)
    {
        Node& node = root.add<Node>().size(100, 100).pos(at).z(z);
        node.onTouch([this, name, claims](Touch& touch) {
            // The phase's value is the index here, so the words have to stand in the order of the
            // enum.
            const char* phases[] = {"began", "moved", "ended", "cancelled"};
            told += name + " " + phases[static_cast<int>(touch.phase)] + "; ";
            return claims;
        });
        return node;
    }
};

// "top" hears the beginning first because of its z of 5, but claims nothing and so hears no more.
// "middle" claims the touch without swallowing it, which lets "low" claim it too. Both go on
// hearing it at x = 500, far outside their 100 units: after the beginning it is the claim that
// counts, not the place.
TEST_F(TouchTest, whoClaimsTheBeginGetsTheRest)
{
    button("low", {50, 50}, -1);
    button("middle", {50, 50}).swallowTouch(false);
    button("top", {50, 50}, 5, false);
    stage.touchBegan(0, {50, 50});
    EXPECT_EQ(took(), "top began; middle began; low began; ");
    stage.touchMoved(0, {500, 50});
    stage.touchEnded(0, {500, 50});
    EXPECT_EQ(took(), "middle moved; low moved; middle ended; low ended; ");
}

// Three ways to lose a touch that is still down: the node is removed, the stage is locked, or the
// node no longer takes touches. Each tells "cancelled" at once, and the touchEnded that comes
// later is not told as well.
TEST_F(TouchTest, cancelledAlwaysArrives)
{
    Node& a = button("a", {50, 50});
    Node& b = button("b", {250, 50});
    stage.touchBegan(0, {50, 50});
    stage.touchBegan(1, {250, 50});
    a.removeNow();
    EXPECT_EQ(took(), "a began; b began; a cancelled; ");
    {
        // The lock lasts as long as this Hold. It cancels b's touch when it is taken, and the tap
        // inside the block reaches nobody; after the block b hears touches again.
        const Hold lock = stage.lockTouch();
        EXPECT_EQ(took(), "b cancelled; ");
        stage.tap({250, 50});
        EXPECT_EQ(took(), "");
    }
    stage.touchBegan(0, {250, 50});
    b.enableTouch(false);
    stage.touchEnded(0, {250, 50});
    EXPECT_EQ(took(), "b began; b cancelled; ");
}

TEST_F(TouchTest, aTouchMayEndWhileItBegins)
{
    // Declared outside the handler, so that the lock taken during the beginning still holds when
    // the handler returns and when the tap ends.
    Hold lock;
    button("low", {50, 50}, -1);
    root.add<Node>().size(100, 100).pos(50, 50).onTouch([&](Touch& touch) {
        told += touch.began() ? "began; " : touch.cancelled() ? "cancelled; " : "more; ";
        // The lock cancels the very touch whose beginning is being handled. The node hears
        // "cancelled", and although it then passes the touch on and claims it, "low" hears nothing
        // of it.
        lock = stage.lockTouch();
        touch.passOn();
        return true;
    });
    stage.tap({50, 50});
    EXPECT_EQ(took(), "began; cancelled; ");
}

TEST_F(TouchTest, aDraggedNodeMayLeaveWhenItsTouchIsCancelled)
{
    Node& icon = button("icon", {50, 50});
    // This handler joins the one from button() and does not replace it, since "icon began" and
    // "icon cancelled" are still told. Removing the icon cancels its touch, and in that moment the
    // handler removes the icon once more, so removeNow() has to bear being called from within
    // itself.
    icon.onTouch([&](Touch& touch) {
        if (touch.cancelled())
            icon.removeNow();
        return true;
    });
    stage.touchBegan(0, {50, 50});
    icon.removeNow();
    EXPECT_EQ(took(), "icon began; icon cancelled; ");
    EXPECT_TRUE(root.children().empty());
}

// A button, and another below it that appears when the first one goes with the tap.
TEST_F(TouchTest, aSecondTapMeansWhatThePlayerSawThere)
{
    // What a click does besides telling decides how soon the next tap counts. In the cases below,
    // a second tap after opens or asks is lost at 0.2 seconds and counts at 0.3 if the same button
    // is still there. After repeats it counts at 0.1 already, but only on the same button.
    const auto opens = [this] { stage.loseDoubleTap(); };
    const auto asks = [this] { stage.asksServer(); };
    const auto repeats = [this] { stage.asksServer(), stage.keepDoubleTap(); };
    // If opens takes the button away and another name lies below, the wait is longer: 0.4 seconds
    // is still too soon, 0.55 is enough. Where the one below is also called "it", 0.3 is enough,
    // as if the button had stayed. A click that calls nothing on the stage holds back no tap at
    // all, not even one 0.1 seconds later on another button.
    const struct {
        std::function<void()> step;
        bool goes;
        double apart;
        const char* expected;
        const char* below = "other"; // the second one's name
    } cases[] = {
        {opens, true, 0.1, "first "},
        {opens, true, 0.4, "first "},
        {opens, true, 0.55, "first second "},
        {opens, false, 0.2, "first "},
        {opens, false, 0.3, "first first "},
        {asks, true, 0.2, "first "},
        {asks, true, 0.3, "first second "},
        {asks, false, 0.2, "first "},
        {repeats, false, 0.1, "first first "},
        {repeats, true, 0.1, "first "},
        {[] {}, true, 0.1, "first second "},
        {opens, true, 0.2, "first ", "it"},
        {opens, true, 0.3, "first second ", "it"},
    };
    for (const auto& [step, goes, apart, expected, below] : cases) {
        Node& second = root.add<Node>().size(100, 100).pos(50, 50).name(below);
        second.onClick([this](const Touch&) { told += "second "; });
        // Added after the second at the same place, so it lies in front and takes the first tap.
        Node& first = root.add<Node>().size(100, 100).pos(50, 50).name("it");
        first.onClick([&, goes = goes, step = step](const Touch&) {
            told += "first ";
            step();
            if (goes)
                first.removeSelf();
        });
        for (int tap = 0; tap < 2; ++tap) {
            stage.touchBegan(0, {50, 50});
            // The finger lifts 5 units from where it came down, which still makes a click.
            stage.touchEnded(0, {55, 50});
            pass(apart);
        }
        EXPECT_EQ(took(), expected) << apart << " seconds apart";
        root.removeAllChildren();
        pass(1);
    }
}

// He collects, and what comes to lie there next may be another such button or something that leads away.
TEST_F(TouchTest, whoTapsOnPressesOnlyTheSameUntilHisFingerHasRested)
{
    // Time goes by after the tap, so thenPass is the distance to the next tap and says nothing
    // about the one before.
    const auto tap = [&](double thenPass) {
        stage.touchBegan(0, {50, 50});
        stage.touchEnded(0, {50, 50});
        pass(thenPass);
        return took();
    };
    for (const double apart : {0.1, 0.2, 0.3, 0.45}) {
        // The last one added lies in front, so both "collect" come before "go".
        for (const char* name : {"go", "collect", "collect"}) {
            Node& button = root.add<Node>().size(100, 100).pos(50, 50).name(name);
            button.onClick([&, name](const Touch&) {
                told += name;
                button.removeSelf();
                // Keeps the following taps to buttons of the same name within root until the
                // finger has rested. The second "collect" may therefore be pressed in a hurry, but
                // "go" may not.
                stage.asksServer(), stage.keepToThis(root);
            });
        }
        std::string pressed;
        // Ends as soon as "collectcollect", 14 letters, is reached, or after nine taps. A "go"
        // pressed too early would show up in the text.
        for (int taps = 0; taps < 9 && pressed.size() < 14; ++taps)
            pressed += tap(apart);
        EXPECT_EQ(pressed, "collectcollect") << apart << " seconds apart";
        {
            // A touch on the locked screen presses nothing, but it counts as tapping on. The tap
            // after the lock comes only 0.4 seconds after that touch ended and is lost; the next,
            // after 0.55 seconds of rest, presses "go".
            const Hold answering = stage.lockTouch();
            stage.touchBegan(0, {50, 50});
            pass(0.15);
            stage.touchEnded(0, {50, 50});
            pass(0.4);
        }
        EXPECT_EQ(tap(0.55), "") << "he has gone on while the screen was locked, " << apart << " seconds apart";
        EXPECT_EQ(tap(1), "go") << "now he has seen it";
    }

    Node& list = root.add<Node>();
    list.add<Node>().size(100, 100).pos(50, 50).name("collect").onClick([&](const Touch&) {
        told += "collect";
        stage.asksServer(), stage.keepToThis(list);
    });
    // Counted from this tap, the next comes at 0.2 seconds and is lost, loseDoubleTap() follows at
    // 0.3, and the tap at 0.4 counts. So loseDoubleTap() does not start the wait again for the
    // button he was already tapping.
    EXPECT_EQ(tap(0.2), "collect");
    EXPECT_EQ(tap(0.1), "");
    stage.loseDoubleTap();
    pass(0.1);
    EXPECT_EQ(tap(1), "collect") << "the reward that has opened meanwhile costs him no further tap";

    tap(0.1);
    // This node lies outside the list that taps are kept to. The tap 0.3 seconds after the
    // collecting one is lost, but the one 0.3 seconds later counts without the longer rest that
    // "go" needed above.
    root.add<Node>().size(100, 100).pos(50, 50).onClick([this](const Touch&) { told += "new level"; });
    stage.loseDoubleTap();
    pass(0.2);
    EXPECT_EQ(tap(0.3), "");
    EXPECT_EQ(tap(0.3), "new level") << "in front of the list he may go on";
}

// While he collects, a reward opens that he looks at for a while, or a new level that he taps away in passing.
TEST_F(TouchTest, whatOpensMeanwhileNeitherEndsHisHurryNorBeginsItAnew)
{
    for (const double apart : {0.3, 0.45}) {
        const auto tapOn = [&](int taps) {
            for (; taps > 0; --taps) {
                stage.touchBegan(0, {50, 50});
                stage.touchEnded(0, {50, 50});
                pass(apart);
            }
            return took();
        };
        Node& list = root.add<Node>();
        for (const char* name : {"go ", "collect ", "collect "}) {
            Node& button = list.add<Node>().size(100, 100).pos(50, 50).name(name);
            button.onClick([&, name](const Touch&) {
                told += name;
                // Taps are kept to the list and not to the root, so a window opened beside it is
                // not bound by this.
                stage.keepToThis(list);
                button.removeSelf();
            });
        }
        // Puts a window over the list that goes away at the first touch it hears. keepsTouch is
        // copied into the handler, which lives on after open() has returned; its result decides
        // whether the window claims that touch.
        const auto open = [&](std::function<bool()> keepsTouch) {
            Node& window = root.add<Node>().size(300, 300).pos(50, 50);
            window.onTouch([&, keepsTouch](Touch& touch) {
                if (touch.began())
                    window.removeSelf();
                return keepsTouch();
            });
            stage.loseDoubleTap();
        };

        EXPECT_EQ(tapOn(1), "collect ");
        open([] { return true; });
        // Four taps get through the window and the second "collect", and still do not press "go":
        // the window has not ended the hurry that the first "collect" began.
        EXPECT_EQ(tapOn(4), "collect ") << apart << " seconds apart";
        pass(1);
        // The window claims the touch only if narrowToLastTap() returns false. Either way the tap
        // that removes it must not press "go" as well. After the second of rest before it, the tap
        // that follows may.
        open([this] { return !stage.narrowToLastTap({50, 50}); });
        EXPECT_EQ(tapOn(1), "") << "this was for the reward";
        EXPECT_EQ(tapOn(1), "go ");
        pass(1);
        root.removeAllChildren();
    }
}

// What comes up under a tapping finger, and costs something, has to be seen first. But no button is dead for long.
TEST_F(TouchTest, aFingerThatTapsOnIsKeptOffUntilItHasRestedOrInsists)
{
    Node& shop = root.add<Node>();
    shop.add<Node>().size(100, 100).pos(50, 50).name("buy").onClick([&](const Touch&) {
        told += "bought ";
        stage.keepOff(shop);
    });
    // Seconds from one tap's beginning to the next, and how many taps are lost between two
    // purchases. At 0.3 apart, if tap 0 buys, taps 1 to 4 are lost and tap 5 buys after 1.5
    // seconds: 5 - 0 - 1 = 4. At 0.45 it is tap 3, after 1.35 seconds. A finger that rests as long
    // as 0.7 loses none.
    const std::pair<double, int> lost[] = {{0.3, 4}, {0.35, 3}, {0.45, 2}, {0.7, 0}};
    for (const auto& [apart, between] : lost) {
        std::vector<int> bought;
        for (int taps = 0; taps < 12; ++taps) {
            stage.touchBegan(0, {50, 50});
            pass(0.1);
            stage.touchEnded(0, {50, 50});
            pass(apart - 0.1);
            if (!took().empty())
                bought.push_back(taps);
        }
        // Without a second purchase there is no distance to measure, and bought[1] would not
        // exist.
        ASSERT_GT(bought.size(), 1u) << apart << " seconds apart";
        EXPECT_EQ(bought[1] - bought[0] - 1, between) << apart << " seconds apart";
        pass(1);
    }

    const auto tap = [this] {
        stage.touchBegan(0, {50, 50});
        stage.touchEnded(0, {50, 50});
        pass(0.4);
        return took();
    };
    // The order in which the three calls run is left open by the language, but with a single
    // "bought " among them the joined text is the same.
    EXPECT_EQ(tap() + tap() + tap(), "bought ");
    stage.loseDoubleTap(); // only now the window in front of it has gone
    // loseDoubleTap() makes the wait begin again. With the first of the six taps at 0 seconds, it
    // comes at 1.2; the taps at 1.2, 1.6 and 2.0 are lost, and the one at 2.4 buys.
    EXPECT_EQ(tap() + tap() + tap(), "");
    EXPECT_EQ(tap(), "bought ");
}

TEST_F(TouchTest, whoIsSurprisedByWhatLiesThereNowMayDragItOrTapOnceMore)
{
    Node& map = root.add<Node>().size(300, 300).anchor(0, 0);
    map.onTouch([this](Touch& touch) {
        if (touch.moved() && distance(touch.at(), touch.finger.start) > 10)
            touch.takeOver();
        told += touch.ended() ? "ended; " : touch.cancelled() ? "cancelled; " : "";
        return true;
    });
    // Taps a window away and puts the finger down again 0.3 seconds later, now on the map. It
    // returns with the finger still down, so the caller decides whether this becomes a drag or a
    // tap.
    const auto closeWindow = [&] {
        Node& window = root.add<Node>().size(100, 100).pos(50, 50);
        window.onClick([&](const Touch&) { window.removeSelf(), stage.loseDoubleTap(); });
        stage.touchBegan(0, {50, 50});
        stage.touchEnded(0, {50, 50});
        pass(0.3);
        stage.touchBegan(0, {50, 50});
    };
    closeWindow();
    // 30 units are more than the 10 from which the map takes the touch over, so it is a drag and
    // ends as one. In the second round the finger does not move: its tap is cancelled, and the
    // next counts even though no time has passed.
    stage.touchMoved(0, {80, 50});
    stage.touchEnded(0, {80, 50});
    EXPECT_EQ(took(), "ended; ");
    pass(1);
    closeWindow();
    stage.touchEnded(0, {50, 50});
    stage.touchBegan(0, {50, 50});
    stage.touchEnded(0, {50, 50});
    EXPECT_EQ(took(), "cancelled; ended; ");
}

TEST_F(TouchTest, aListTakesTheTouchFromItsRowsOnceItIsDragged)
{
    Node& list = root.add<Node>().size(300, 300).anchor(0, 0);
    bool open = true;
    // The list hears the touch before its rows do. While it returns true and does not take over,
    // the row still gets its click, told after "list ended".
    list.onTouchFirst([&](Touch& touch) {
        if (touch.moved() && distance(touch.at(), touch.finger.start) > 10)
            touch.takeOver();
        told += touch.ended() ? "list ended; " : "";
        return open;
    });
    Node& row = list.add<Node>().size(100, 40).pos(60, 60);
    row.onClick([this](const Touch&) { told += "row; "; });
    stage.tap({60, 60});
    EXPECT_EQ(took(), "list ended; row; ");
    stage.touchBegan(0, {60, 60});
    stage.touchMoved(0, {60, 75});
    // At y = 75 the finger was 15 units away and the list took over. Coming back to the start does
    // not return the touch to the row.
    stage.touchMoved(0, {60, 60});
    stage.touchEnded(0, {60, 60});
    EXPECT_EQ(took(), "list ended; ");
    // A list that refuses the beginning hears no end and keeps the touch from its rows too.
    open = false;
    stage.tap({60, 60});
    EXPECT_EQ(took(), "");
}

TEST_F(TouchTest, aClickMayStrayALittleButNotComeBack)
{
    Node& node = root.add<Node>().size(100, 100).pos(50, 50);
    node.onClick([this](const Touch&) { told += "click"; });
    // The finger is back at its start before it lifts, so the farthest point on the way must
    // decide: 20 units still click, 21 do not.
    const std::pair<float, const char*> cases[] = {{20, "click"}, {21, ""}};
    for (const auto& [stray, expected] : cases) {
        stage.touchBegan(0, {50, 50});
        stage.touchMoved(0, {50 + stray, 50});
        stage.touchMoved(0, {50, 50});
        stage.touchEnded(0, {50, 50});
        EXPECT_EQ(took(), expected) << stray;
    }
}

TEST_F(TouchTest, aLongPressStepsEveryHalfSecond)
{
    Node& node = root.add<Node>().size(100, 100).pos(50, 50);
    // The first function is called for each step, the second once at the end with the number of
    // steps.
    node.onLongClick([this] { told += "step "; }, [this](int steps) { told += "end " + std::to_string(steps); });
    // Let go after 0.3 seconds, the press makes its one step on release. Held for 1.2, it steps at
    // 0.5 and 1.0, and the release adds none. Straying by 11 keeps the steps made but withholds
    // the end. The second that passes after the release would show a step coming too late.
    const std::tuple<double, float, const char*> cases[] = {
        {0.3, 0, "step end 1"}, {1.2, 0, "step step end 2"}, {1.2, 11, "step step "}};
    for (const auto& [seconds, stray, expected] : cases) {
        stage.touchBegan(0, {50, 50});
        pass(seconds);
        stage.touchMoved(0, {50 + stray, 50});
        stage.touchEnded(0, {50 + stray, 50});
        pass(1);
        EXPECT_EQ(took(), expected);
    }
}

TEST_F(TouchTest, allFingersComeInOneEventAndTheWheelStandsInForTwo)
{
    Node& map = root.add<Node>().size(300, 300).anchor(0, 0);
    float spread = 1;
    map.onTouch([&](Touch& touch) {
        // Each move multiplies in the new distance over the one before, so several moves add up to
        // one total. Here 200 / 100 makes 2.
        if (touch.moved() && touch.fingers.size() == 2)
            spread *= distance(touch.fingers[0].at, touch.fingers[1].at) /
                      distance(touch.fingers[0].before, touch.fingers[1].before);
        return true;
    });
    stage.touchBegan(0, {100, 100});
    stage.touchBegan(1, {200, 100});
    stage.touchMoved(1, {300, 100});
    EXPECT_NEAR(spread, 2, 1e-4);
    stage.touchEnded(0, {100, 100});
    stage.touchEnded(1, {300, 100});
    spread = 1;
    stage.wheel({100, 100}, 1);
    EXPECT_GT(spread, 1.05f);
    spread = 1;
    stage.wheel({100, 100}, 0);
    EXPECT_EQ(spread, 1) << "pushed sideways";
}

TEST_F(TouchTest, aPinchZoomsAroundItsMiddleWithinLimits)
{
    Node& map = root.add<Node>().size(1000, 1000).anchor(0, 0).pos(-100, -100);
    Pinch pinch;
    map.onTouch([&](Touch& touch) { return pinch.scaleNode(map, touch, 0.5f, 2), true; });
    const Vec2 middle = map.fromWorld({300, 200});
    stage.touchBegan(0, {250, 200});
    stage.touchBegan(1, {350, 200});
    // Each round moves either finger 3 units outwards, up to 122 from the middle. The fingers go
    // from 100 to 244 apart, yet the scale expected is about 1.32 and not the 2.44 of that ratio.
    for (float apart = 50; apart < 125; apart += 3) {
        stage.touchMoved(0, {300 - apart, 200});
        stage.touchMoved(1, {300 + apart, 200});
    }
    EXPECT_NEAR(map.scale().x, std::pow(1.02, 14), 1e-3) << "slow fingers zoom as far as fast ones";
    // The point of the map that lay between the fingers before the zoom must still lie there.
    EXPECT_NEAR(distance(map.worldOf(middle), {300, 200}), 0, 0.1);
    // Just below the limit of 2. Spreading the fingers further leaves the scale exactly as it was;
    // it is not filled up to 2.
    map.setScale(1.99f);
    stage.touchMoved(1, {440, 200});
    EXPECT_EQ(map.scale().x, 1.99f);
    stage.touchEnded(0, {});
    stage.touchEnded(1, {});
}

TEST_F(TouchTest, keysGoFromTheFrontToWhoeverAnswers)
{
    root.onKey([this](const std::string& key) { return told += "root " + key, true; });
    Node& view = root.add<Node>();
    // The view tells of each key but answers only "back", so "menu" goes on to the root.
    view.onKey([this](const std::string& key) { return told += "view ", key == "back"; });
    EXPECT_TRUE(stage.key("back"));
    EXPECT_EQ(took(), "view ");
    stage.key("menu");
    EXPECT_EQ(took(), "view root menu");
    // Added last but with a z below the view's, so it must not be asked first, although it would
    // answer any key.
    root.add<Node>().z(-1).onKey([this](const std::string&) { return told += "behind", true; });
    stage.key("back");
    EXPECT_EQ(took(), "view ") << "also before the next frame has put them in order";
}

}
