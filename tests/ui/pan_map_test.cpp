/*
 * Checks how a map larger than its stage is dragged, flung, zoomed and moved by code. Touches are
 * fed straight to the stage, and time goes on only through stage.step(), here by 0.02 seconds a
 * call. At scale 1 the stage shows 1000 by 600 units of the map, so looking at x puts the map's
 * pos() at 500 - x.
 */
#include "ui/maps/pan_map.h"

#include "scene/sprite.h"
#include "scene/stage.h"

#include <gtest/gtest.h>

namespace vq
{

class PanMapTest : public testing::Test
{
protected:
    PanMapTest()
    {
        map.lookAt({1500, 1000});
        map.tapped.bind(map, [this](Vec2 point) { taps.push_back(point); });
    }

    void pass(double seconds)
    {
        for (; seconds > 0; seconds -= 0.02)
            stage.step(0.02);
    }
    // To the right in ten steps, then the finger rests so long and leaves.
    void drag(float by, double rest)
    {
        stage.touchBegan(0, {500, 300});
        for (int i = 1; i <= 10; ++i) {
            stage.touchMoved(0, {500 + by * static_cast<float>(i) / 10, 300});
            stage.step(0.02);
        }
        pass(rest);
        stage.touchEnded(0, {500 + by, 300});
    }

    // The map is a reference to a node inside the stage, so the stage must be declared first.
    Stage stage{{1000, 600}};
    PanMap& map = stage.root().add<PanMap>(PanMap::Options{.size = {3000, 2000}, .least = 0.6f, .most = 1.5f});
    std::vector<Vec2> taps;
};

TEST_F(PanMapTest, aTouchIsATapADragOrAFling)
{
    drag(10, 0);
    EXPECT_EQ(map.getLookAt(), (Vec2{1500, 1000}));
    ASSERT_EQ(taps.size(), 1u);
    // Ten units are still a tap; it is told where the finger left, at 1500 + 10.
    EXPECT_EQ(taps[0], (Vec2{1510, 1000}));

    drag(200, 0.2);
    pass(2);
    EXPECT_NEAR(map.getLookAt().x, 1300, 1) << "a finger that rests flings nothing";
    drag(200, 0);
    pass(2);
    // The drag itself leads from 1300 to 1100, and the fling covers the other 300.
    EXPECT_NEAR(map.getLookAt().x, 800, 5);
    drag(400, 0);
    pass(2);
    // From 800 the drag alone would lead to 400, while the border allows no less than 500, half
    // the stage's width.
    EXPECT_EQ(map.pos().x, 0) << "the border stops it";
    EXPECT_EQ(taps.size(), 1u);
}

TEST_F(PanMapTest, aChildGetsItsTapButNoDrag)
{
    int clicks = 0;
    map.add<Node>().size(100, 100).pos(1500, 1000).onClick([&](const Touch&) { ++clicks; });
    drag(0, 0);
    drag(15, 0.2);
    EXPECT_EQ(clicks, 1);
    EXPECT_TRUE(taps.empty());
    EXPECT_LT(map.getLookAt().x, 1500);
}

TEST_F(PanMapTest, theWheelZoomsWithinLimitsAndBorders)
{
    map.lookAt({0, 0});
    for (int i = 0; i < 30; ++i)
        stage.wheel({900, 500}, -1);
    EXPECT_NEAR(map.scale().x, 0.6, 0.04);
    EXPECT_EQ(map.pos(), Vec2());
    EXPECT_TRUE(taps.empty());
}

TEST_F(PanMapTest, aMoveThatIsEndedGivesBackWhatItHeld)
{
    Holds overlay;
    int arrived = 0;
    map.lookAt({600, 600}, {.seconds = 1, .locksTouch = true, .meanwhile = overlay.take(), .then = [&] { ++arrived; }});
    pass(0.3);
    stage.tap({500, 300});
    EXPECT_TRUE(taps.empty());
    EXPECT_TRUE(overlay.held());
    // A new move ends the running one: its hold is given back at once and its "then" is not
    // called, so arrived becomes 10 and not 11.
    map.lookAt({2000, 1000}, {.seconds = 0.2, .then = [&] { arrived += 10; }});
    EXPECT_FALSE(overlay.held());
    pass(2);
    stage.tap({500, 300});
    EXPECT_EQ(arrived, 10);
    EXPECT_EQ(taps, (std::vector<Vec2>{{2000, 1000}}));
}

TEST_F(PanMapTest, aForcedLookPassesTheBorderAndTheOutermostCameraComesBack)
{
    map.presaveMovePoint();
    map.lookAt({0, 0}, {.scale = 1.5f, .force = true});
    EXPECT_EQ(map.pos(), (Vec2{500, 300}));
    // The first saved point stays, so the way back leads to the middle of the map and not to its
    // corner.
    map.presaveMovePoint();
    EXPECT_TRUE(map.undoLookAt());
    pass(0.3);
    EXPECT_EQ(map.getLookAt(), (Vec2{1500, 1000}));
    EXPECT_FALSE(map.undoLookAt());
}

TEST_F(PanMapTest, aBoxGoesTheShortestWayToWhereNothingElseStands)
{
    Node& overlay = stage.root().add<Node>().anchor(0, 0).size(1000, 600);
    overlay.add<Sprite>().anchor(0, 0).size(1000, 100);            // a row at the foot
    overlay.add<Sprite>().anchor(0, 0).size(200, 150).pos(0, 100); // somebody who calls, above it
    overlay.add<Sprite>().anchor(1, 1).size(300, 80).pos(1000, 600);
    overlay.add<Sprite>().anchor(0, 0).size(500, 500).pos(250, 50).visible(false);
    stage.resize({1000, 600}, {.left = 40});
    const Vec2 around{1500, 1000};
    const auto moved = [&](const std::vector<Rect>& boxes) {
        map.lookAt(around, {.scale = 1});
        const Vec2 before = map.worldOf(around);
        // makeRoom() takes boxes relative to the point, while the cases name them in stage units.
        std::vector<Rect> fromThere = boxes;
        for (Rect& box : fromThere)
            box.x -= before.x, box.y -= before.y;
        map.makeRoom(around, fromThere, 0);
        return map.worldOf(around) - before;
    };
    // An overlap of one unit is let pass: a foot at 60 rises by 39 to 99, though the row reaches
    // up to 100. A left edge at -100 goes to 40, where the covered strip ends.
    const std::tuple<Rect, Vec2> cases[] = {
        {{400, 200, 200, 200}, {0, 0}},  {{400, 60, 200, 200}, {0, 39}},      {{-100, 300, 200, 200}, {140, 0}},
        {{100, 220, 200, 200}, {0, 29}}, {{900, 380, 200, 200}, {-100, -59}}, {{150, 90, 200, 200}, {49, 9}},
    };
    for (const auto& [box, shift] : cases)
        EXPECT_EQ(moved({box}), shift) << box.x << " " << box.y;
    EXPECT_EQ(moved({{180, 160, 100, 100}, {260, 60, 100, 100}}), (Vec2{19, 39})) << "each by itself";
    EXPECT_EQ(moved({{150, 90, 100, 510}}), (Vec2{49, 0})) << "too high, so a little of its foot is covered";
    EXPECT_EQ(moved({{0, 0, 1500, 200}}), (Vec2{40, 0})) << "there is no such place";
}

TEST_F(PanMapTest, nearABorderANearerLookMakesRoom)
{
    stage.root().add<Sprite>().anchor(0, 0).size(1000, 100);
    const Vec2 around{1500, 150};
    map.lookAt(around, {.scale = 0.7f});
    // At 0.7 the lower border holds the point at y 105 and so the box's foot at 55, below the
    // row's top. Moving further up would pass the border, so the scale has to grow: at about 0.993
    // the point is at 149 and the foot at 99.
    const float scale = map.makeRoom(around, {{-50, -50, 100, 100}}, 0);
    EXPECT_EQ(map.scale().x, scale);
    EXPECT_NEAR(scale, 1, 0.05) << "and no nearer than it must";
    EXPECT_GE(map.worldOf(around).y, 149);
    EXPECT_EQ(map.makeRoom(around, {{-50, -50, 100, 100}}, 0), scale) << "there it stays";
}

}
