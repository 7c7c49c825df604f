/*
 * Checks pieces that screens are put together from: the lookup of a layout's parts by name,
 * countdowns in list rows, tip cards and the sign of a slow line. Each test builds its nodes on
 * the hidden stage and reads them back, mostly after some game time has passed.
 */
#include "game/game_scene.h"
#include "ui/screen_fixture.h"
#include "ui/tips/tips_items.h"
#include "ui/view.h"
#include "ui/widgets/countdown.h"

namespace vq
{
namespace
{

using PartsTest = ScreenTest;

// A feature's widget with a name of its own inside.
struct Crest : Node {
    struct Options {
        static void fields(auto&) {}
    };
    explicit Crest(const Options&) { add<Node>().name("name"); }
};

TEST_F(PartsTest, AreThoseOfTheLayoutAndNotOfItsWidgetsOrRows)
{
    registerWidget<Crest>(features, "crest");
    Node& room = put<Node>({400, 400});
    // "name" occurs inside the crest, in the rows and on the button; only the button counts as a
    // part of the layout.
    Layout(R"({ "children": [
        { "crest": "crest", "children": [{ "label": "motto" }] },
        { "list": "list", "size": [99, 99], "row": { "size": [99, 30], "children": [{ "label": "name" }, { "label": "rank" }] } },
        { "group": "a", "children": [{ "group": "b", "children": [{ "button": "name" }] }] } ] })",
           "test")
        .addTo(room);
    const Parts parts(&room);
    // The rows must exist before the lookup, or finding no "rank" would prove nothing.
    parts.list("list").show(std::vector<int>(2), [](ListRow& row, int) { row.label("rank"); });
    EXPECT_NO_THROW(parts.button("name"));
    EXPECT_NO_THROW(parts.label("motto"));
    EXPECT_EQ(parts.findPart("rank"), nullptr);
}

TEST_F(PartsTest, ACountdownEndsWithTheEntryOfItsRow)
{
    auto& list = put<QEScrollList>({99, 99}, QEScrollList::Options{.row = Value::parse(R"({ "size": [99, 30],
        "children": [{ "countdown": "left" }] })")});
    int ends = 0;
    const auto show = [&](double seconds) {
        list.show(std::vector{seconds}, [&](ListRow& row, double left) {
            auto& time = row.part<QECountdown>("left");
            left > 0 ? time.until(game->serverTime, game->serverTime.now() + left, [&] { ++ends; })
                     : time.plain("free");
        });
    };
    show(1);
    pass(1.1);
    EXPECT_EQ(ends, 1);
    show(2);
    // The row goes from a countdown of 2 seconds to plain text; if the old countdown ran on, ends
    // would be 2 after the wait.
    show(0);
    pass(3);
    EXPECT_EQ(ends, 1);
    EXPECT_EQ(list.getItem("0")->label("left").text(), "free");
}

TEST_F(PartsTest, ACardMayStandWhereItIsToldAndOutlastTouches)
{
    game->scenes.replaceScene(std::make_unique<BaseScene>(*game, "CityScene"));
    Node& scene = *game->scenes.getScene();
    const Weak<QEIconTips> card = showTips(scene, ItemTips{"PW1"}, {.bolClick = true, .at = Vec2{-50, 600}});
    game->stage.tap({900, 10});
    pass(0.2);
    ASSERT_TRUE(card);
    // Asked for x -50, the card is pushed in to 0 and keeps its top at 600.
    EXPECT_NEAR(card->place().x, 0, 1);
    EXPECT_NEAR(card->place().top(), 600, 1);

    auto& button = scene.add<QEButton>().onLongPressedShowTips(ItemTips{"PW2"});
    game->stage.touchBegan(0, button.pos(800, 100).pos());
    // The finger stays down; the long press opens a new card, and the old one goes although it
    // outlasted a tap.
    pass(1.5);
    EXPECT_FALSE(card);
    EXPECT_TRUE(scene.child("tips"));
}

TEST_F(PartsTest, TheSignOfASlowLineBlinksAboveHalfASecond)
{
    auto& scene = game->stage.root().add<GameScene>(*game, "GuildWarScene");
    Observable<int> ping{500};
    scene.addNetStateIcon(ping);
    const Node& sign = *scene.getUILayer().children().back();
    for (const int milliseconds : {500, 501, 900, 500}) {
        ping = milliseconds;
        // A quarter of a second on, a blinking sign is caught partly faded.
        pass(0.25);
        EXPECT_EQ(sign.visible() && sign.opacity() < 255, milliseconds > 500) << milliseconds;
    }
}

}
}
