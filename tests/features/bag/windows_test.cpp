/*
 * Plays the windows for rewards, items and spending in a hidden window: the tests let time pass,
 * tap the stage and look for widgets in its tree. Rewards wait in line, and what is to follow one
 * runs when it has gone, which the tests write down in a shared string. The waits are part of the
 * tests, since a window needs time to come and go and the same tap means different things before
 * and after. Where a server is needed, the test gives its answer by hand.
 */
#include "bag/model/item_mgr.h"
#include "bag/view/bag.h"
#include "game/game_fixture.h"
#include "hero/model/hero_mgr.h"
#include "hero/view/hero.h"
#include "lord/model/lord_mgr.h"
#include "lord/model/stamina_mgr.h"
#include "places.h"
#include "ui/icons/icon.h"
#include "ui/widgets/check_box.h"
#include "ui/widgets/progress_bar.h"
#include "ui/widgets/resource_num.h"
#include "ui/windows/mask.h"
#include "ui/windows/spend_diamonds.h"

namespace vq
{

namespace
{

class BagScreenTest : public GameTest
{
protected:
    // The options and features are set before start(), which makes the game from them. The token
    // and the scene belong to that game and can only follow.
    BagScreenTest()
    {
        options.window = Window::Options{.hidden = true};
        options.packs = {shippedPack()};
        features.manager<UserLordMgr>();
        features.manager<StaminaMgr>();
        registerBag(features);
        registerHeroes(features);
        start();
        game->network.setToken("token");
        game->scenes.replaceScene(std::make_unique<BaseScene>(*game, "Scene"));
        pass(0.1);
    }

    // Goes down the tree in drawing order and doesn't look inside a widget it has found, so one
    // nested in another of its kind is not counted. Invisible nodes are found too.
    template <class Widget>
    static void collect(const Node& node, std::vector<Widget*>& found)
    {
        for (const auto& child : node.children())
            if (auto* widget = dynamic_cast<Widget*>(child.get()))
                found.push_back(widget);
            else
                collect(*child, found);
    }
    // Searches afresh at each call. The pointers hold only as long as the widgets do, so they
    // should not be kept across a pass() that may close a window.
    template <class Widget>
    std::vector<Widget*> onScreen()
    {
        std::vector<Widget*> found;
        collect(game->stage.root(), found);
        return found;
    }
    // The ids in tree order with a space after each, so G and PW1 read "G PW1 " and an empty
    // screen reads "".
    std::string icons()
    {
        std::string all;
        for (const QEIcons* icon : onScreen<QEIcons>())
            all += icon->data().id + " ";
        return all;
    }

    std::string heard;
};

}

TEST_F(BagScreenTest, rewardsComeOneAfterTheOtherAndNeverEmpty)
{
    showRewards(*game, {{{"G", 5}, {"PW1", 1}}}, *game, [&] { heard += "first "; });
    showRewards(*game, {}, *game, [&] { heard += "nothing "; });
    showRewards(*game, {.items = {{"H5", 1}}, .style = IconType::HERO});
    showRewards(*game, {{{"H5S", 10}}});
    // An empty reward opens no window and does not wait in line: its callback has run while the
    // first reward is still to be seen.
    EXPECT_EQ(heard, "nothing ");
    for (const char* shown : {"G PW1 ", "H5 ", "H5S "}) {
        EXPECT_EQ(icons(), shown);
        // Longer than a reward needs to appear, to show that it doesn't leave by itself in that
        // time.
        pass(1.1);
        EXPECT_EQ(icons(), shown) << "it can be read";
        game->stage.tap({1, 1}); // and a tap sends it on its way
        pass(0.7);
    }
    EXPECT_EQ(icons(), "");
    // The first callback had to wait until its reward was sent away, so it comes after the one of
    // the empty reward.
    EXPECT_EQ(heard, "nothing first ");
}

TEST_F(BagScreenTest, theTapThatSendsARewardAwayTapsNothingElse)
{
    BaseScene& scene = *game->scenes.getScene();
    int collected = 0;
    // Covers the whole scene beneath the rewards and counts the taps that get through to it.
    scene.add<Node>().size(scene.size()).anchor(0, 0).onClick([&](const Touch&) { ++collected; });
    const Vec2 there{100, 600}, elsewhere{500, 600};
    // A press held for a tenth of a second, then time for a window to go. It returns what has been
    // counted since the last call and sets the count back to 0.
    const auto tap = [&](Vec2 at) {
        game->stage.touchBegan(0, at);
        pass(0.1);
        game->stage.touchEnded(0, at);
        pass(0.7);
        return std::exchange(collected, 0);
    };
    const auto reward = [&] {
        showRewards(*game, {{{"G", 5}}});
        pass(0.5);
    };
    // Taps the open scene first. That makes this the place where he last collected something,
    // which the later taps at the same place rely on.
    EXPECT_EQ(tap(there), 1);
    // Two rewards in line, one for each of the two taps that follow.
    reward(), reward();
    EXPECT_EQ(tap(elsewhere), 0);
    EXPECT_EQ(icons(), "G ");
    EXPECT_EQ(tap(elsewhere), 0) << "a tap that only sends a reward away was for nothing there";
    EXPECT_EQ(icons(), "");
    // Now the tap falls where he collected before, so it does both: it sends the reward away and
    // reaches the scene.
    reward(), reward();
    EXPECT_EQ(tap(there), 1) << "he collects one thing after another";
    EXPECT_EQ(tap(there), 1);
    EXPECT_EQ(tap(elsewhere), 1);

    // A button that hides itself when tapped. The next tap at its place would meet the node
    // beneath it, so it must not get through.
    Node& claim = scene.add<Node>().size(200, 100).pos(there);
    claim.onClick([&](const Touch&) { claim.visible(false); });
    tap(there);
    reward();
    EXPECT_EQ(tap(there), 0) << "what lies there now is something else";
    reward();
    // Like tap(), but with a shorter wait and without taking the count. The 1 expected below is
    // therefore the sum of both taps: the first gave nothing and the second counted.
    game->stage.touchBegan(0, elsewhere);
    pass(0.1);
    game->stage.touchEnded(0, elsewhere);
    pass(0.45);
    EXPECT_EQ(tap(elsewhere), 1) << "what he goes on with needs no third tap";

    const Vec2 besides{700, 500};
    reward();
    // The second tap comes 0.2 seconds after the first at the same place and still belongs to
    // waving the reward away.
    for (const double after : {0.2, 0.1}) {
        game->stage.touchBegan(0, besides);
        game->stage.touchEnded(0, besides);
        pass(after);
    }
    EXPECT_EQ(collected, 0) << "two taps that wave it away";
    EXPECT_EQ(tap(there), 1) << "elsewhere the dark is open already";

    // The hole reaches from 650 to 750 across and from 450 to 550 up, with the point besides, 700
    // and 500, in its middle.
    QEMask& hint =
        scene.add<QEMask>(QEMask::Options{.holes = {{650, 450, 100, 100}}, .passes = QEMask::Options::Passes::all});
    hint.z(SceneManager::GUIDE_LEVEL).name("guide_hint");
    reward(), reward();
    EXPECT_EQ(tap(elsewhere), 0) << "a hint points at something else";
    EXPECT_EQ(tap(besides), 1) << "and this is it";
    // Taken away at once, so that the hint has no say in the part with the guide.
    hint.removeNow();

    game->promptKeys.confirmed("hurry", true);
    reward();
    // The tick has been given, but it doesn't count while the reward is open. After the tap below
    // it does.
    EXPECT_FALSE(game->promptKeys.isDoNotPrompt("hurry"));
    scene.createGuideMask();
    // The guide points at the whole scene, so a tap anywhere is one it has asked for.
    scene.setGuideRect(scene.bounds());
    EXPECT_EQ(tap(there), 1) << "the guide has shown him this";
    EXPECT_TRUE(game->promptKeys.isDoNotPrompt("hurry"));
}

TEST_F(BagScreenTest, aHerosBarShowsHowFarHeHasCome)
{
    auto& heroes = game->get<HeroMgr>().heroes.had;
    heroes.set("H1", {.id = "H1"});
    // The lord stands well above the hero, which leaves the hero room to rise.
    game->get<UserLordMgr>().lord.lv = 9;
    game->get<UserItemMgr>().bag.item_list.set("EXPH1", 1);
    game->get<UserItemMgr>().useItem("EXPH1", 1);
    pass(1);
    ASSERT_EQ(onScreen<QEProgressBar>().size(), 1u);
    // One hero, one bar, and nothing learnt yet, so its length is 0.
    EXPECT_EQ(onScreen<QEProgressBar>()[0]->getScale(), 0);
    game->get<HeroMgr>().lvUp({"H1", "EXPH1", 1});
    // The request waits until the test answers it. The pause after it gives the bar time to grow.
    http->answer(success());
    pass(1);
    EXPECT_GT(onScreen<QEProgressBar>()[0]->getScale(), 0);
}

TEST_F(BagScreenTest, aPriceIsRedUntilThePlayerHasEnough)
{
    // The same check for money and for an item: the caller hands over the list in which the amount
    // is held.
    const auto test = [this](const char* id, BindableArray<std::int64_t>& held) {
        auto& price = game->stage.root().add<QEResourceNumBtn>(QEResourceNumBtn::Options());
        const Node& more = *price.children().back();
        held.set(id, 499);
        // Set once at 499 of 500. When the amount becomes 500 the mark must vanish without a
        // second call, and having exactly the price is enough.
        price.setNeed(*game, id, 500);
        EXPECT_TRUE(more.visible());
        held.set(id, 500);
        EXPECT_FALSE(more.visible());
    };
    test("G", game->user.score());
    test("BS1", game->get<UserItemMgr>().bag.item_list);
    EXPECT_TRUE(device->pictures->missing().empty());
}

TEST_F(BagScreenTest, whatFollowsARewardOutlivesTheSceneButNotItsOwner)
{
    Owner leaving;
    showRewards(*game, {{{"G", 5}}}, *game, [&] { heard += "first "; });
    showRewards(*game, {{{"W", 5}}}, leaving, [&] { heard += "second "; });
    pass(0.3);
    // The scene goes while the first reward is open. Its callback belongs to the game and still
    // runs; the second belongs to an owner that is ended before its turn.
    game->scenes.replaceScene(std::make_unique<BaseScene>(*game, "Other"));
    pass(0.3);
    EXPECT_EQ(heard, "first ");
    leaving.end();
    // Long enough for the second callback to come, if it were still going to.
    pass(3);
    EXPECT_EQ(heard, "first ");
}

TEST_F(BagScreenTest, whoLacksTheDiamondsKeepsHisTickOnlyOnTheWayToMore)
{
    for (const bool goes : {false, true}) {
        spendDiamonds(
            *game, [] { return Spending{.num = 5, .promptKey = "hurry"}; }, *game, [] {});
        pass(0.5);
        // The box is still there after the tap on its button, so the reference may be used to
        // close it below.
        QEMsgBox& box = *onScreen<QEMsgBox>().at(0);
        onScreen<QECheckBoxGroup>().at(0)->setCheckedAt(0);
        game->stage.tap(box.getButtonByIndex(1)->worldBounds().centre());
        goes ? press() : box.closeView();
        pass(0.5);
        EXPECT_EQ(game->promptKeys.isDoNotPrompt("hurry"), goes);
    }
}

// A lower price is shown; before a higher one, or for another thing, the question ends.
TEST_F(BagScreenTest, nobodyPaysMoreThanHeHasReadNorForSomethingElse)
{
    // What the offer turns into while the question is open, then the price on the button, the
    // outcome and the message. An empty price means that the box is gone.
    struct Case {
        Spending meanwhile;
        const char *price, *bought, *told;
    };
    // The question was asked at 40. At 30 it goes on with the new price, at 41 it ends, and at 30
    // for another thing it ends as well.
    const Case cases[] = {{{.num = 30, .tips = "Now?", .about = 1}, "30", "bought", ""},
                          {{.num = 41, .about = 1}, "", "", "msg price_rose; "},
                          {{.num = 30, .about = 2}, "", "", "msg sale_over; "}};
    game->user.score().set("D", 30); // enough for the lower price only
    for (const auto& [meanwhile, price, bought, told] : cases)
        for (const bool inTheSameMoment : {false, true}) {
            Owner asking;
            Spending now{.num = 40, .tips = "Buy?", .promptKey = "thing", .about = 1};
            // The offer is a function that reads a local by reference, so changing that local
            // changes what the open question learns.
            spendDiamonds(
                *game, [&now] { return now; }, asking, [&] { heard = "bought"; });
            pass(0.5);
            // Remembered before the offer changes, because the box may be gone when the tap comes.
            const Vec2 yes = onScreen<QEMsgBox>().at(0)->getButtonByIndex(1)->worldBounds().centre();
            onScreen<QECheckBoxGroup>().at(0)->setCheckedAt(0);
            now = meanwhile;
            now.promptKey = "thing";
            // Either the box has half a second to notice the change, or the tap comes while it
            // still shows the old offer. Both must end alike, so the offer has to be compared at
            // the tap too.
            if (!inTheSameMoment) {
                pass(0.5);
                ASSERT_EQ(onScreen<QEMsgBox>().size(), *price ? 1u : 0u);
                if (*price)
                    EXPECT_EQ(onScreen<QEMsgBox>()[0]->getButtonByIndex(1)->label().text(), price);
            }
            game->stage.tap(yes);
            EXPECT_EQ(std::exchange(heard, {}), bought);
            EXPECT_EQ(took(), told);
            EXPECT_EQ(game->promptKeys.isDoNotPrompt("thing"), *bought != 0);
            // Clears the tick, or the next round would be asked nothing and find no box.
            game->promptKeys.confirmed("thing", false);
            pass(0.5);
        }
}

TEST_F(BagScreenTest, onlyAPriceInDiamondsIsComparedWithThem)
{
    // He has no diamonds in any of these. Five of another coin are not held against that, while a
    // price told in the text still counts as diamonds.
    const std::pair<Spending, const char*> cases[] = {
        {{.num = 5, .coin = "SF"}, "bought"}, {{.num = 5, .priceInTips = true}, ""}, {{.num = 5}, ""}};
    for (const auto& [spending, outcome] : cases) {
        Owner asking;
        spendDiamonds(
            *game, [spending] { return spending; }, asking, [&] { heard = "bought"; });
        pass(0.5);
        ASSERT_EQ(onScreen<QEMsgBox>().size(), 1u);
        game->stage.tap(onScreen<QEMsgBox>()[0]->getButtonByIndex(1)->worldBounds().centre());
        EXPECT_EQ(std::exchange(heard, {}), outcome);
        // Either the purchase goes through in silence or he is asked about diamonds, never both.
        EXPECT_EQ(took(), *outcome ? "" : "ask word_diamondsIn; ");
        // Ends this question, so that the next round finds a single box again.
        asking.end();
        pass(0.5);
    }
    EXPECT_TRUE(device->pictures->missing().empty());
}

}
