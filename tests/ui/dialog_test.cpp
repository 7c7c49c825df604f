/*
 * Puts questions to the player and opens views, windows and notices on a scene, then checks what
 * their owners hear and when each of them goes. The box tests collect answers as text; the view
 * tests open a view that writes each step of its life into a string, so one comparison covers both
 * the steps and their order. Opening and closing take time, so a test calls pass() before it looks
 * at the result. Weak pointers show whether a view still exists.
 */
#include "game/plot_event.h"
#include "ui/notices/float_msg.h"
#include "ui/screen_fixture.h"
#include "ui/widgets/tab_bar.h"
#include "ui/widgets/text_input.h"
#include "ui/windows/item_count_box.h"
#include "ui/windows/message_box.h"
#include "ui/windows/tabbed_window.h"
#include "ui/windows/verify_frame.h"

namespace vq
{
namespace
{

class BoxTest : public ScreenTest
{
protected:
    // Asks, and notes the answers.
    QEMsgBox* ask(const MsgBoxOptions& options)
    {
        // Null when an earlier tick has settled the question. The answer is then heard all the
        // same, without a box.
        QEMsgBox* box = createMsgBox(*game, options, *game, [this](const MsgBoxAnswer& answer) {
            // Gives "1 yes " for the confirming button, "2 " for the refusing one and "0 " when
            // the box closes without a button.
            answers += fmt::format("{}{} ", answer.btnTag, answer.confirmed ? " yes" : "");
        });
        pass(0.5);
        return box;
    }
    void tap(Vec2 at)
    {
        // The time after the tap lets a closing view go, so that a Weak pointer to it is null when
        // the test looks. Tests of two taps in one moment call the stage directly instead.
        game->stage.tap(at);
        pass(0.1);
    }
    void tap(Node& node) { tap(node.worldBounds().centre()); }

    std::string answers;
};

TEST_F(BoxTest, GivesOneAnswerHoweverItIsClosed)
{
    const MsgBoxOptions query{.text = "Sure?", .type = MsgBoxType::eQuery};
    Weak<QEMsgBox> box = ask(query);
    tap(*box->getButtonByIndex(1));
    EXPECT_FALSE(box);
    // closeView(), a touch beside the box and the back key all end in the same answer, tag 0 and
    // not confirmed.
    tap(*ask(query)->getButtonByIndex(2));
    ask(query)->closeView();
    ask(query);
    game->stage.tap({5, 5}); // beside it
    ask(query);
    game->stage.key("back");
    EXPECT_EQ(answers, "1 yes 2 0 0 0 ");

    answers.clear();
    box = ask(query);
    // No time passes between the taps, so the box is still there for the second one. It has given
    // its answer by then and must not give another.
    for (const int button : {1, 2}) // two fingers at once
        game->stage.tap(box->getButtonByIndex(button)->worldBounds().centre());
    EXPECT_EQ(answers, "1 yes ");
}

TEST_F(BoxTest, AQuestionGoesWithWhoeverAskedIt)
{
    Owner view;
    const Weak<View> box = createMsgBox(*game, {.text = "Sure?"}, view, [](const MsgBoxAnswer&) { FAIL(); });
    const Weak<View> count = askItemCount(*game, {.id = "PW1"}, view, [](int) { FAIL(); });
    pass(0.5);
    EXPECT_TRUE(box && count);
    // The end of the owner closes both boxes without calling back, unlike closeView(), which
    // answers 0. A callback into an owner that has ended would reach something that is no longer
    // there.
    view.end();
    pass(0.1);
    EXPECT_FALSE(box || count);
}

TEST_F(BoxTest, StaysForAPurchaseThatMayBeRefused)
{
    // stay() has to be called inside the callback, as the box closes after a button unless told
    // otherwise. It doesn't hold against a later closeView().
    Weak<QEMsgBox> box = createMsgBox(*game, {.needItem = ItemCount{"D", 5}}, *game,
                                      [](const MsgBoxAnswer& answer) { answer.instance->stay(); });
    pass(0.5);
    tap(*box->getButtonByIndex(1));
    ASSERT_TRUE(box);
    box->closeView();
    pass(0.1);
    EXPECT_FALSE(box);
}

// A tick counts when the player confirms.
TEST_F(BoxTest, AsksNoMoreWhatWasTickedAndConfirmed)
{
    const MsgBoxOptions query{.type = MsgBoxType::eQuery, .promptKey = "raid"};
    auto tickAndPress = [&](int button) {
        QEMsgBox* box = ask(query);
        ASSERT_TRUE(box);
        tap(*box->child("tick"));
        tap(*box->getButtonByIndex(button));
    };
    // A tick that comes with a refusal isn't kept, so the next call still gets a box. After the
    // tick with button 1, ask() returns null and adds the third answer, "1 yes ", by itself.
    tickAndPress(2);
    tickAndPress(1);
    EXPECT_EQ(ask(query), nullptr);
    EXPECT_EQ(answers, "2 1 yes 1 yes ");

    MsgBoxOptions preset{.promptKey = "heroes", .ticked = true};
    tap(*ask(preset)->getButtonByIndex(1));
    EXPECT_EQ(ask(preset), nullptr);
    // Each key is remembered separately: the confirmed "heroes" doesn't silence "soldiers". Here
    // the tap on the preset tick removes it, so confirming leaves the question alive.
    preset.promptKey = "soldiers";
    QEMsgBox* box = ask(preset);
    tap(*box->child("tick"));
    tap(*box->getButtonByIndex(1));
    EXPECT_NE(ask(preset), nullptr) << "he took the tick away";
}

TEST_F(BoxTest, ConfirmsOnlyWhatWasAgreedTo)
{
    QEMsgBox* box = ask({.type = MsgBoxType::eQuery, .mustAgree = "I know"});
    // Without the tick this button neither answers nor closes the box, which is why box can be
    // used again below.
    tap(*box->getButtonByIndex(1));
    EXPECT_EQ(answers, "");
    tap(*box->child("tick"));
    tap(*box->getButtonByIndex(1));
    EXPECT_EQ(answers, "1 yes ");
}

TEST_F(BoxTest, TellsWhetherTheWordWasTyped)
{
    struct Case {
        VerifyOptions options;
        std::string typed, heard;
    };
    const Case cases[] = {
        {{}, "YeS", "true "},
        {{}, "yes ", "true "},
        {{.word = "s\u00ed"}, "Si", "true "},
        {{}, "yet", "open false "},
        {{.caseInsensitive = false}, "Yes", "open false "},
        {{.keepOpenUntilMatch = false}, "no", "false "},
    };
    const auto hear = [this](bool matches) { answers += fmt::format("{} ", matches); };
    for (const Case& each : cases) {
        const Weak<View> frame = askForWord(*game, each.options, *game, hear);
        pass(0.5);
        frame->part<QETextInput>("input").setText(each.typed);
        tap(frame->button("btn_OK"));
        if (frame) {
            answers += "open ";
            frame->closeView();
            pass(0.1);
        }
        // Empties the answers as it compares them, so that the next case starts afresh.
        EXPECT_EQ(std::exchange(answers, {}), each.heard) << each.typed;
    }
    const Weak<View> frame = askForWord(*game, {}, *game, hear);
    pass(0.5);
    tap({5, 5});
    pass(0.1);
    EXPECT_FALSE(frame);
    EXPECT_EQ(answers, "") << "a touch beside it";
}

TEST_F(BoxTest, QuestionsAreAmongTheOpenViews)
{
    // Boxes are listed in the views of the current scene, so the scene has to be replaced before
    // views is fetched and the first box is asked.
    game->scenes.replaceScene(std::make_unique<BaseScene>(*game, "CityScene"));
    Views& views = game->scenes.getScene()->views;
    const Weak<View> first = ask({.type = MsgBoxType::eQuery}), second = ask({.onTop = true});
    EXPECT_EQ(views.top(), second.get());
    const Weak<View> count = askItemCount(*game, {.id = "PW1"}, *game, [](int) { FAIL(); });
    EXPECT_EQ(views.top(), count.get());
    // Both message boxes answer 0 as they are closed, while the count box goes without calling
    // back; its callback would fail the test.
    views.closeAll();
    pass(0.1);
    EXPECT_FALSE(first || second || count);
    EXPECT_EQ(answers, "0 0 ") << "whoever asked hears that nothing was confirmed";
}

TEST_F(BoxTest, HandsOverWhatWasWritten)
{
    std::string code;
    QEMsgBox* box = createMsgBox(*game, {.input = true}, *game,
                                 [&](const MsgBoxAnswer& answer) { code = answer.instance->getInputLabel(); });
    pass(0.5);
    // Forty characters are typed and thirty arrive, the most that the box takes. The text is read
    // inside the callback, while the box is sure to exist.
    dynamic_cast<QETextInput&>(*box->child("input")).typed(std::string(40, '7'));
    tap(*box->getButtonByIndex(1));
    EXPECT_EQ(code, std::string(30, '7'));
}

TEST_F(BoxTest, ALongMessageFillsItsRoomAndNoMore)
{
    std::string text;
    // A sentence has 33 characters, so this stops after 28 of them, at 924.
    while (text.size() < 900)
        text += "The harvest has been brought in. ";
    QEMsgBox* box = ask({.text = text});
    const Rect message = box->message().bounds();
    const Size room = box->part<Node>("words").size();
    // The message must not escape its room by shrinking to a narrow column: it has to use more
    // than 80 percent of the width. The edges may be off by less than one.
    EXPECT_GT(message.width, room.width * 0.8f);
    EXPECT_TRUE(message.x > -1 && message.y > -1 && message.right() < room.width + 1 &&
                message.top() < room.height + 1);
}

TEST_F(BoxTest, CountsItems)
{
    std::vector<int> counts;
    // Hides the ask() of the fixture for this test and hands back the box, so that its parts can
    // be reached.
    auto ask = [&](ItemCountOptions options) -> View& {
        View& box = askItemCount(*game, std::move(options), *game, [&](int count) { counts.push_back(count); });
        pass(0.5);
        return box;
    };
    // The place is taken before the first tap, so that the second one strikes the same spot
    // whatever the box is doing by then. The two together count 12 only once.
    const Vec2 ok = ask({.id = "PW1", .most = 12, .num = 12}).button("ok").worldBounds().centre();
    game->stage.tap(ok);
    tap(ok); // in the same moment
    // Without a num the count starts at one interval, here 5.
    tap(ask({.id = "PW1", .most = 99, .interval = 5}).button("ok"));
    View& written = ask({.id = "PW1", .most = 12});
    Node& slider = *written.part<Node>("slider").children().front();
    game->stage.tap(slider.worldOf({slider.size().width - 20, slider.size().height / 2}));
    // The typed 50 is cut down to the most, 12.
    dynamic_cast<QETextInput&>(*slider.child("written")).typed("50");
    tap(written.button("ok"));
    View& none = ask({.id = "PW1", .most = 0});
    // With nothing to choose, ok gives no count and leaves the box open, and closing it gives none
    // either. That is why counts ends with three entries.
    tap(none.button("ok"));
    none.closeView();
    EXPECT_EQ(counts, (std::vector{12, 5, 12}));
}

TEST_F(BoxTest, HoldsUpWhoCannotPay)
{
    game->scenes.replaceScene(std::make_unique<BaseScene>(*game, "Test"));
    game->user.score().set("D", 10);
    int bought = 0;
    auto offer = [&] {
        // Three cost 15 and the purse holds 10, so ok brings up the question about diamonds and
        // leaves the box standing. At two the price is 10, which just fits.
        View& box = askItemCount(
            *game, {.id = "SPDB2", .most = 9, .num = 3, .coin = "D", .price = [](int count) { return 5 * count; }},
            *game, [&](int count) { bought = count; });
        pass(0.5);
        tap(box.button("ok"));
        EXPECT_EQ(took(), "ask word_diamondsIn; ");
        return Weak<View>(box);
    };
    Weak<View> box = offer();
    ASSERT_TRUE(box);
    const Node& slider = *box->part<Node>("slider").children().front();
    game->stage.tap(slider.worldOf({20, slider.size().height / 2})); // one less
    tap(box->button("ok"));
    EXPECT_EQ(bought, 2) << "for all that he has";

    // The callback takes nothing from the purse, so 10 are still there: three cost 9 and a fourth
    // would make 12. The typed 50 therefore ends at 3, far below the most of 99.
    View& rich =
        askItemCount(*game, {.id = "SPDB2", .most = 99, .coin = "D", .price = [](int count) { return 3 * count; }},
                     *game, [&](int count) { bought = count; });
    pass(0.5);
    Node& bar = *rich.part<Node>("slider").children().front();
    game->stage.tap(bar.worldOf({bar.size().width - 20, bar.size().height / 2}));
    dynamic_cast<QETextInput&>(*bar.child("written")).typed("50");
    tap(rich.button("ok"));
    EXPECT_EQ(bought, 3) << "the slider ends where his purse does";

    box = offer();
    // Answers the question about diamonds that offer() has left open, and the count box goes with
    // it.
    press();
    pass(0.1);
    EXPECT_FALSE(box) << "he went for more diamonds";
}

// ---- Views

// Notes what happens to it.
class Noted final : public View
{
public:
    Noted(Game& its, std::string& notes) : View(its, "empty"), notes_(notes) { notes_ += "built "; }
    ~Noted() override { notes_ += "gone "; }
    void show(const ViewArgs& args) override { notes_ += args.as<std::string>() + " "; }
    void onScaleOver() override { notes_ += "arrived "; }

private:
    std::string& notes_;
};

class ViewTest : public ScreenTest
{
protected:
    ViewTest()
    {
        // The pack has to be written and opened before a view is built, since Noted asks for the
        // layout "empty" by name.
        folder.write("pack/layouts/empty.json", R"({ "frame": "MIN" })");
        device->packs.open(folder.path() / "pack");
        features.views["noted"] = [this](Game& its) { return std::make_unique<Noted>(its, notes); };
        game->scenes.replaceScene(std::make_unique<BaseScene>(*game, "Test"));
    }
    // The members of this class are destroyed before those of its base. Left to the base, game
    // would go after notes, and the views would write into a string that no longer exists.
    ~ViewTest() override { game.reset(); } // its views still note that they go
    Views& views() { return game->scenes.getScene()->views; }

    std::string notes;
};

TEST_F(ViewTest, TheGuideHearsOnceThatADialogHasArrived)
{
    game->events.addTaskListener(*game, PlotEvent::EnterView, [this](const TaskEvent&) { notes += "entered "; });
    BaseView& view = *views().open("noted", std::string("first"));
    // The arrival ends between 0.2 and 0.4 seconds. Until then the stage is locked, and the guide
    // isn't told of a view that is still moving.
    pass(0.2);
    EXPECT_EQ(notes, "built first ");
    EXPECT_TRUE(game->stage.touchLocked());
    pass(0.2);
    EXPECT_EQ(notes, "built first arrived entered ");
    EXPECT_FALSE(game->stage.touchLocked());

    notes.clear();
    // The view is open already, so it gets the new arguments and isn't built again. It is taken
    // off the stage before it has arrived and put back later, and its arrival is still told just
    // once.
    views().open("noted", std::string("second"));
    auto away = view.detach();
    pass(0.5);
    game->scenes.getScene()->getUILayer().addChild(std::move(away));
    pass(0.5);
    EXPECT_EQ(notes, "second arrived entered ");
}

TEST_F(ViewTest, NothingStaysLockedWhenADialogLeavesTooSoon)
{
    views().open("noted");
    // Stops halfway through the arrival, while the view still holds the lock on touches. Closing
    // it has to give the lock back.
    pass(0.1);
    views().closeAll();
    pass(0.1);
    EXPECT_FALSE(game->stage.touchLocked());
}

// The way out of the window behind stands in the same place.
TEST_F(ViewTest, ADoubleTapClosesOneWindow)
{
    // A second name for the same kind of view, because opening one name twice would bring back the
    // same view. The shared layout puts both close buttons in one place.
    features.views["behind"] = features.views["noted"];
    views().open("behind");
    Node& window = *views().open("noted");
    pass(0.5);
    const Vec2 close = window.child("frame_close")->worldBounds().centre();
    // Waits, presses for 0.05 seconds and returns how many views are left. The second release
    // comes 0.15 seconds after the first and is ignored; the third, after 0.3, counts.
    const auto tap = [&](double after) {
        pass(after, 0.01);
        game->stage.touchBegan(0, close);
        pass(0.05, 0.01);
        game->stage.touchEnded(0, close);
        return views().all().size();
    };
    EXPECT_EQ(tap(0), 1u);
    EXPECT_EQ(tap(0.1), 1u) << "the second half of a double tap";
    EXPECT_EQ(tap(0.1), 0u) << "but the player is quick and means it";

    views().open("behind");
    views().open("noted");
    pass(0.5);
    // Lies over the close button and takes the first tap, which brings the older window to the
    // front. The next tap must not close that one, so both remain.
    Node& way = game->stage.root().add<Node>().size(20, 20).pos(close);
    way.onClick([&](const Touch&) { way.removeSelf(), views().open("behind"); });
    tap(0);
    EXPECT_EQ(tap(0.1), 2u) << "nor what has come to the front again";
}

// Four tabs: one isn't shown, one is locked.
class Tabbed final : public TabbedWindow
{
public:
    using TabbedWindow::TabbedWindow;
    void build() override
    {
        // The bar leaves out b, so its places 0, 1 and 2 stand for tabs 0, 2 and 3. AtTab and the
        // event to the guide use the number in this list, not the place.
        setTabs({{.text = "a", .page = "noted", .args = std::string("apples")},
                 {.text = "b", .page = "noted", .shown = [] { return false; }},
                 {.text = "c", .page = "noted", .unlock = "no such feature"},
                 {.text = "d", .page = "noted", .args = std::string("dates")}});
    }
};

TEST_F(ViewTest, AWindowHasOnlyTheChosenPage)
{
    features.view<Tabbed>("window");
    std::string tabs;
    game->events.addTaskListener(*game, PlotEvent::ViewTabBarChange, [&tabs](const TaskEvent& change) {
        tabs += fmt::format("{} {} ", change.event.get<std::string>("view"), change.event.get<int>("index"));
    });
    auto& window = dynamic_cast<Tabbed&>(*views().open("window"));
    EXPECT_EQ(tabs, "") << "not before it stands still";
    pass(0.5);
    // A page has arrived before it gets its arguments, while a view opened by itself gets them
    // first.
    EXPECT_EQ(notes, "built arrived apples ");
    auto tap = [&](int place) {
        notes.clear();
        game->stage.tap(window.part<QETabBar>("tabs").getBtnByIndex(place)->worldBounds().centre());
        pass(0.1);
        return notes;
    };
    // The new page is built and shown before the old one goes, so "gone " comes last.
    EXPECT_EQ(tap(2), "built arrived dates gone ");
    EXPECT_EQ(tap(1), "");
    EXPECT_EQ(took().substr(0, 4), "msg ") << "it says why it is locked";
    EXPECT_EQ(window.part<QETabBar>("tabs").getSelectIndex(), 2);

    notes.clear();
    // The window is open at this tab already, so its page gets the new arguments and isn't built
    // again.
    views().open("window", AtTab{3, std::string("figs")});
    EXPECT_EQ(notes, "figs ");
    views().open("window", AtTab{2});
    pass(0.1);
    EXPECT_EQ(notes, "figs built arrived apples gone ") << "a locked tab gives way to the first open one";
    EXPECT_EQ(tabs, "window 0 window 3 window 3 window 0 ") << "the guide hears of it";
}

TEST_F(ViewTest, APageThatClosesTakesItsWindowAlong)
{
    features.view<Tabbed>("window");
    dynamic_cast<Tabbed&>(*views().open("window")).page()->closeView();
    EXPECT_EQ(views().top(), nullptr);
}

TEST_F(ViewTest, NewsOfOneKindTakeThePlaceOfTheOlder)
{
    game->events.addTaskListener(*game, PlotEvent::FloatMsgShow, [this](const TaskEvent& news) {
        notes += fmt::format("{} {} ", news.event.get<std::string>("id"), news.event.get<bool>("bShow") ? "in" : "out");
    });
    showFloatMsg(*game, {.id = "mount", .text1 = "A horse!"}, *game);
    showFloatMsg(*game, {.id = "sword", .btntext = "word_ok"}, *game, [this] { notes += "wear "; });
    pass(1.1);
    // The older notice of the same id has to leave first, so "mount out" comes before the second
    // "mount in"; the sword stays.
    showFloatMsg(*game, {.id = "mount", .text1 = "A lion!"}, *game);
    pass(1.1);
    EXPECT_EQ(notes, "mount in sword in mount out mount in ");
    notes.clear();
    Node& card = *game->scenes.getScene()->getUILayer().child("card sword ");
    for (int taps = 0; taps < 2; ++taps) { // the second one while the card slides away
        game->stage.tap(card.child("go")->worldBounds().centre());
        pass(0.6);
    }
    // The second tap finds the card sliding away and must not call back again.
    EXPECT_EQ(notes, "wear sword out ");

    // A reference to the live children, so that the count below is taken after the replaced cards
    // have gone.
    const auto& cards = game->scenes.getScene()->getUILayer().children();
    for (const char* id : {"mount", "mount", "", ""}) // in the same moment
        showFloatMsg(*game, {.id = id}, *game);
    pass(1.1);
    EXPECT_EQ(cards.size(), 3u) << "the last mount, and both news of no kind";
}

}
}
