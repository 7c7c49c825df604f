/*
 * Carries objects between boxes by raw touches on a QEDrag sheet, then checks where they lie and
 * what the owner was asked or told. open() builds the boxes and the sheet and registers a listener
 * that notes the steps and answers with allowed. lies() and events() turn the outcome into short
 * strings, and events() empties its record as it reads. The tests at the end check on which side
 * of a spot pointAt() puts its arrow, and which touches a QEMask lets through to what lies behind.
 */
#include "game/game_fixture.h"
#include "scene/clip.h"
#include "ui/widgets/drag.h"
#include "ui/windows/mask.h"

namespace vq
{
namespace
{

// Boxes of 50 by 50 in a row, 100 apart, with objects called "a", "b" ... on the first ones.
class DragTest : public GameTest
{
protected:
    DragTest() { start(); }

    template <class Sheet, class... Args>
    void open(int boxes, int objects, const Args&... options)
    {
        // A second open() points table and sheet at new nodes and leaves the old ones on the
        // stage, unless the test removes them.
        table = &game->stage.root().add<Node>();
        // Anchored at the corner, so that places in the table are places on the stage: box 2
        // stands at 250, 50 and reaches from 225 to 275.
        table->anchor(0, 0).size(900, 100);
        sheet = &game->stage.root().add<Sheet>(options...);
        for (int i = 0; i < boxes; ++i) {
            Node& box = table->add<Node>();
            box.size(50, 50).pos(50 + 100.0f * static_cast<float>(i), 50);
            auto& item = sheet->addDragItem(box);
            item.index = i;
            if (i < objects)
                item.setDragObj(thing(std::string(1, static_cast<char>('a' + i))));
        }
        sheet->registerStateChange([this](const QEDrag::Event& event) {
            // Looked up by the value of the step, so the order has to follow QEDrag::Step. A
            // question mark stands for a step that the owner may refuse.
            static constexpr const char* names[] = {"up?", "up", "leave", "move", "down?", "down", "tap"};
            if (event.step != QEDrag::Step::eDragMove) {
                heard += names[static_cast<int>(event.step)];
                heard += event.longpress ? "(long)" : "";
                // The number is the box under the finger: "down?2 " asks about box 2, "down? " has
                // no box.
                heard += event.tagItem ? std::to_string(event.tagItem->index) + " " : " ";
            }
            return allowed;
        });
    }
    static std::unique_ptr<Node> thing(const std::string& name)
    {
        auto node = std::make_unique<Node>();
        node->size(20, 20).name(name);
        return node;
    }
    void drag(Vec2 from, Vec2 to)
    {
        game->stage.touchBegan(1, from);
        game->stage.touchMoved(1, to);
        game->stage.touchEnded(1, to);
    }
    // What lies on the boxes, checked to stand in their middle.
    std::string lies()
    {
        std::string all;
        for (const auto& item : sheet->getDragItems()) {
            Node* object = item->getDragObj();
            all += object ? object->name() : "-";
            if (object) {
                // Objects are children of the table, not of their boxes, so the two places can be
                // compared only in stage coordinates.
                EXPECT_EQ(object->worldPos(), item->getDragBox()->worldPos());
                EXPECT_EQ(object->parent(), table);
            }
        }
        return all;
    }
    std::string events() { return std::exchange(heard, {}); }

    Node* table = nullptr;
    QEDrag* sheet = nullptr;
    bool allowed = true;
    std::string heard;
};

TEST_F(DragTest, CarriesObjectsFromBoxToBox)
{
    open<QEDrag>(4, 2);
    drag({50, 50}, {250, 60});
    EXPECT_EQ(lies(), "-ba-");
    EXPECT_EQ(events(), "up? up leave down?2 down2 ");

    // Box 1 holds b, so the owner is asked but no "down" follows, and the object returns to box 2.
    drag({250, 50}, {150, 50});
    EXPECT_EQ(lies(), "-ba-") << "the box is taken";
    EXPECT_EQ(events(), "up? up leave down?1 ");

    // The boxes reach up to y = 75, so at 90 there is none under the finger.
    drag({250, 50}, {250, 90});
    EXPECT_EQ(lies(), "-ba-");
    EXPECT_EQ(events(), "up? up leave down? ");

    game->stage.tap({150, 50});
    EXPECT_EQ(events(), "up? up tap down? ");

    allowed = false;
    drag({150, 50}, {350, 50});
    EXPECT_EQ(lies(), "-ba-");
    EXPECT_EQ(events(), "up? ");
}

TEST_F(DragTest, SwapsWhereItIsTold)
{
    open<QEDrag>(2, 2, QEDrag::Options{.exchange = true});
    drag({50, 50}, {150, 50});
    EXPECT_EQ(lies(), "ba");
}

TEST_F(DragTest, ABoxMayKeepShowingACopy)
{
    open<QEDrag>(2, 1);
    sheet->getDragItems()[0]->copy = [] { return thing("copy"); };
    game->stage.touchBegan(1, {50, 50});
    game->stage.touchMoved(1, {150, 50});
    EXPECT_EQ(lies(), "copy-");
    game->stage.touchEnded(1, {150, 50});
    pass(0.1);
    EXPECT_EQ(lies(), "-a");
    // The function moves along with the object, and the copy that stood in the first box is gone
    // from the table.
    EXPECT_TRUE(sheet->getDragItems()[1]->copy);
    EXPECT_EQ(table->child("copy"), nullptr);
}

TEST_F(DragTest, ALostTouchOrBoxBringsTheObjectBack)
{
    open<QEDrag>(2, 1);
    game->stage.touchBegan(1, {50, 50});
    game->stage.touchMoved(1, {150, 50});
    game->stage.touchCancelled(1);
    EXPECT_EQ(lies(), "a-");

    game->stage.touchBegan(1, {50, 50});
    game->stage.touchMoved(1, {150, 50});
    // The box leaves the sheet while its object is under way. The object goes back to the table at
    // the old place, and the end of the touch finds nothing more to do.
    sheet->removeDragItem(*sheet->getDragItems()[0]);
    EXPECT_EQ(table->child("a")->pos(), Vec2(50, 50));
    game->stage.touchEnded(1, {150, 50});
    EXPECT_EQ(lies(), "-");

    open<QEDrag>(1, 1);
    game->stage.touchBegan(1, {50, 50});
    game->stage.touchMoved(1, {150, 50});
    // This time the node of the box itself is destroyed, so the carried object has to go as well
    // and may not stay on the sheet.
    sheet->getDragItems()[0]->getDragBox()->removeNow();
    game->stage.touchEnded(1, {150, 50});
    pass(0.1);
    EXPECT_TRUE(sheet->children().empty()) << "it has no place to go back to";
}

TEST_F(DragTest, WhatIsScrolledOutOfSightStaysWhereItIs)
{
    open<QEDrag>(2, 1);
    Node& window = game->stage.root().add<ClipRect>(Size{60, 100});
    // The window shows x from 40 to 100, and the row keeps its place on the stage. Box 0 reaches
    // from 25 to 75, so 30 hits only its hidden part; box 1 is hidden altogether and can't be a
    // goal.
    table->changeParent(window.anchor(0, 0).pos(40, 0));
    drag({30, 50}, {50, 50});
    EXPECT_EQ(events(), "");
    drag({50, 50}, {150, 50});
    EXPECT_EQ(events(), "up? up leave down? ");
    EXPECT_EQ(lies(), "a-");
}

TEST_F(DragTest, ARowThatAListHasPutAwayHoldsNothing)
{
    open<QEDrag>(2, 1);
    // spare keeps the boxes alive and the sheet still knows them, but off the stage they must not
    // answer to a touch at their old place.
    const auto spare = table->detach();
    drag({50, 50}, {150, 50});
    EXPECT_EQ(events(), "");
}

TEST_F(DragTest, OfTwoBoxesAtOnePlaceTheOtherIsAskedToo)
{
    open<QEDrag>(3, 2);
    // Box 1 now reaches from 35 to 85 and box 0 from 25 to 75, so x = 55 hits both. The refusal
    // for the first object must not end the search.
    sheet->getDragItems()[1]->getDragBox()->pos(60, 50);
    sheet->registerStateChange([](const QEDrag::Event& event) { return event.dragItem.index == 1; });
    drag({55, 50}, {250, 50});
    EXPECT_EQ(lies(), "a-b");
}

TEST_F(DragTest, TheOwnerMayTakeAwayTheBoxThatHeIsAskedAbout)
{
    open<QEDrag>(2, 1);
    sheet->registerStateChange([this](const QEDrag::Event& event) {
        // Removes the goal in the middle of the question about it. After a yes the sheet has to
        // notice that the box is gone and bring the object back.
        if (event.tagItem)
            sheet->removeDragItem(*event.tagItem);
        return true;
    });
    drag({50, 50}, {150, 50});
    EXPECT_EQ(lies(), "a");
}

TEST_F(DragTest, TheSheetMayGoWhileItCarriesSomething)
{
    open<QEDrag>(2, 1);
    game->stage.touchBegan(1, {50, 50});
    game->stage.touchMoved(1, {150, 50});
    sheet->removeNow();
    EXPECT_EQ(table->child("a")->pos(), Vec2(50, 50));
    game->stage.touchEnded(1, {150, 50});

    open<QEDrag>(1, 1);
    game->stage.touchBegan(1, {50, 50});
    sheet->getDragItems()[0]->getDragObj()->removeNow();
    game->stage.touchEnded(1, {50, 50});
    // Covers both sheets, as nothing was read in between: the first four steps end when the sheet
    // goes, the last three belong to the object removed under the finger.
    EXPECT_EQ(events(), "up? up leave down? up? up down? ") << "there is nothing to tap";
}

TEST_F(DragTest, AHeroLeavesHisListUpwardsOrAfterAWhile)
{
    struct Case {
        Vec2 way;
        double wait;
        const char* events;
        bool mayLeave = true;
    };
    // A finger that goes up 14 is still a tap, one that goes up 20 takes the hero out. Holding
    // still for 0.4 seconds does so too, unless the list has the finger already, as after 60
    // sideways. A refused hero can still be tapped.
    const Case cases[] = {
        {{0, 14}, 0, "tap "},
        {{0, 20}, 0, "up? up leave down? "},
        {{20, 10}, 0, "tap "}, // too level, and the list hasn't taken it
        {{60, 0}, 0.4, ""},    // the list's own
        {{10, 0}, 0.4, "up?(long) up(long) tap down? "},
        {{10, 0}, 0.4, "up?(long) tap ", false}, // he is placed already
    };
    for (const auto& [way, wait, expected, mayLeave] : cases) {
        open<QEDragForFormation>(1, 1);
        allowed = mayLeave;
        sheet->getDragItems()[0]->group = QEDragForFormation::LIST_HERO;
        int below = 0;
        table->onTouch([&](Touch& touch) {
            below += touch.began();
            return true;
        });
        game->stage.touchBegan(1, {50, 50});
        game->stage.touchMoved(1, Vec2{50, 50} + way);
        pass(wait);
        game->stage.touchEnded(1, Vec2{50, 50} + way);
        EXPECT_EQ(events(), expected) << way.x << ", " << way.y;
        EXPECT_EQ(below, 1) << "the list gets the finger too";
        sheet->removeNow();
        // The touch handler refers to below, which ends with this round, so the table must not
        // outlive it.
        table->removeNow();
    }
}

// ---- Masks

TEST(Pointing, FindsASideWithRoom)
{
    constexpr Size screen{960, 640}, arrow{70, 70};
    struct Case {
        Rect spot;
        Size text;
        std::optional<float> before;
        float rotation;
    };
    // Above comes first if the arrow's 70 fit there. At 10, 560 there are 40 above and 10 at the
    // left, so the right side is taken. In the last case 160 are free above, but arrow and text
    // need 70 + 150 = 220.
    const Case cases[] = {
        {{400, 300, 80, 80}, {}, {}, 0},   // above
        {{10, 560, 40, 40}, {}, {}, 90},   // in the left top corner: at its right
        {{900, 560, 40, 40}, {}, {}, -90}, // in the right one: at its left
        {{400, 300, 80, 80}, {}, 0, 90},   // not the same way twice
        {{0, 540, 960, 100}, {}, {}, 180}, // below a bar
        {{0, 0, 960, 100}, {}, 0.0f, 0},   // unless nothing else has room
        {{400, 400, 80, 80}, {100, 150}, {}, 90},
    };
    for (const auto& [spot, text, before, rotation] : cases)
        EXPECT_EQ(pointAt(spot, screen, arrow, text, before).rotation, rotation) << spot.x << ", " << spot.y;

    const Pointing edge = pointAt({880, 20, 60, 60}, screen, arrow, {300, 60});
    // text.x is the middle of the text, so half its width of 300 has to fit between there and the
    // edge.
    EXPECT_LE(edge.text.x + 150, 960) << "the text stays on the screen";
}

TEST_F(DragTest, AMaskLetsTouchesThroughItsHolesOnly)
{
    std::string got;
    Node& button = game->stage.root().add<Node>();
    button.anchor(0, 0).size(960, 640).onTouch([&](Touch& touch) {
        got += touch.began() ? "button " : "";
        return true;
    });
    // Makes a fresh mask over the button for each drag and returns what was heard, in order.
    auto play = [&](const QEMask::Options& options, Vec2 from, Vec2 to) {
        auto& mask = game->stage.root().add<QEMask>(options);
        mask.onClicked(*game, [&] { got += "tap "; });
        mask.onClipAreaTouch(*game, [&] { got += "hole "; });
        drag(from, to);
        mask.removeNow();
        return std::exchange(got, {});
    };
    using Passes = QEMask::Options::Passes;
    const Vec2 in{100, 100}, out{300, 300};
    QEMask::Options options{.alpha = 0, .holes = {{80, 80, 40, 40}}};
    // The hole reaches from 80 to 120, and its edge still belongs to it. A touch counts for the
    // hole when it begins and ends there; from inside to outside the button gets it, but neither
    // listener does.
    EXPECT_EQ(play(options, in, in + Vec2{0, 20}), "button hole tap ");
    EXPECT_EQ(play(options, out, out), "tap ");
    EXPECT_EQ(play(options, in, out), "button ");
    EXPECT_EQ(play(options, out, in), "");
    // The hole now keeps the touch from the button, yet the mask still tells of it.
    options.passes = Passes::nothing;
    EXPECT_EQ(play(options, in, in), "hole tap ");
    options.passes = Passes::all;
    EXPECT_EQ(play(options, out, out), "button tap ");
}

}
}
