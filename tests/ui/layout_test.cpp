/*
 * Checks how a layout's text becomes nodes: wrong text is refused with its file, line and reason,
 * and right text gives places and sizes worked out from the parent's size. A Layout is made from
 * text, hung into a room by addTo() and worked out again by arrange() after the room has changed.
 */
#include "ui/layout.h"
#include "ui/screen_fixture.h"

#include <gmock/gmock.h>

namespace vq
{
namespace
{

using LayoutTest = ScreenTest;

TEST_F(LayoutTest, AWrongLayoutIsRefusedWithItsLineAndTheReason)
{
    const std::pair<std::string, std::string> cases[] = {
        {"{ \"children\": [\n { \"buton\": \"ok\" } ] }", "l.json:2: this part names no kind of widget"},
        {"{ \"children\": [\n { \"button\": \"ok\" },\n { \"button\": \"no\",\n \"stile\": \"red\" } ] }",
         "l.json:4: a button has no stile"},
        {"{ \"children\": [ { \"button\": \"ok\", \"at\": [\"middle\", 0] } ] }",
         "l.json:1: \"middle\" begins with no edge"},
        {"{ \"children\": [ { \"label\": \"a\", \"text\": 5 } ] }", "l.json:1: text: text, not number"},
        {"{ \"children\": [ { \"list\": \"a\", \"row\": { \"children\": [\n { \"label\": \"b\",\n \"colour\": 1 } ] } "
         "} ] }",
         "l.json:3: a label has no colour"},
        {"{\n \"children\": 5 }", "l.json:2: children are a list"},
        {"{\n \"size\": [400] }", "l.json:2: two lengths are needed"},
        {"[]", "l.json:1: a layout is a record"},
    };
    for (const auto& [text, reason] : cases) {
        Node& room = game->stage.root().add<Node>();
        try {
            Layout(text, "l.json").addTo(room);
            ADD_FAILURE() << text;
        } catch (const DataError& error) {
            EXPECT_EQ(error.what(), reason);
        }
    }
    EXPECT_THROW(Layout("{ \"children\": [", "l.json"), DataError);
}

TEST_F(LayoutTest, PartsFollowTheirRoom)
{
    Node& room = game->stage.root().add<Node>();
    room.size(1000, 600);
    Layout layout(R"({ "children": [
        { "picture": "back", "source": "plain", "cover": true, "at": ["centre", "centre"] },
        { "group": "bar", "at": ["right-10", "top-20"], "size": ["full-40", "half"], "anchor": "top-right" } ] })",
                  "l.json");
    layout.addTo(room);
    EXPECT_EQ(room.child("back")->size(), (Size{1000, 1000}));
    // The bar's upper right corner lies at 1000 - 10 and 600 - 20; less a width of 960 and a
    // height of 300 that gives 30 and 280.
    EXPECT_EQ(room.child("bar")->bounds(), (Rect{30, 280, 960, 300}));
    room.size(600, 800);
    layout.arrange();
    EXPECT_EQ(room.child("back")->size(), (Size{800, 800}));
    EXPECT_EQ(room.child("bar")->bounds(), (Rect{30, 380, 560, 400}));
}

TEST_F(LayoutTest, OnlyWhatFillsTheScreenReachesItsCoveredEdges)
{
    Node& room = game->stage.root().add<Node>();
    room.size(1200, 700);
    Layout layout(R"({ "children": [
        { "picture": "back", "source": "plain", "size": ["full", "full"], "at": ["centre", "centre"] },
        { "picture": "bar", "source": "plain", "size": ["full+20", 60], "at": ["centre", "top"], "anchor": "top", "children": [
            { "group": "close", "size": [40, 40], "at": ["right-30", "centre"] } ] },
        { "group": "news", "size": ["full-200", 30], "at": ["left+100", "bottom"], "anchor": "bottom-left" } ] })",
                  "l.json");
    // The covered edges leave x from 100 to 1100 and y from 40 to 700 for parts that don't fill
    // the room.
    layout.addTo(room, {.left = 100, .bottom = 40, .right = 100});
    EXPECT_EQ(room.child("back")->bounds(), (Rect{0, 0, 1200, 700}));
    EXPECT_EQ(room.child("bar")->bounds(), (Rect{-10, 640, 1220, 60}));
    // Counted inside the bar, which itself runs on under the covered edge: 1220 - 100 - 30 = 1090.
    EXPECT_EQ(room.child("close")->pos(), (Vec2{1090, 30}));
    // Here "full" means the 1000 between the covered edges, so the width is 800; x is 100 + 100.
    EXPECT_EQ(room.child("news")->bounds(), (Rect{200, 40, 800, 30}));
}
}
}
