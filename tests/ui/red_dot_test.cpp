/*
 * Checks the marks that call attention to a node: which conditions they follow, how a layout makes
 * one, and how the guide arrow stands and flies. Two observables, news and gifts, play the
 * conditions; set() writes one and lets a little game time pass, so that the marks have caught up
 * before they are read.
 */
#include "ui/widgets/red_dot.h"

#include "game/plot_event.h"
#include "places.h"
#include "ui/layout.h"
#include "ui/screen_fixture.h"
#include "ui/widgets/button.h"

namespace vq
{
namespace
{

class RedDotTest : public GameTest
{
protected:
    RedDotTest()
    {
        options.window = Window::Options{.hidden = true};
        options.packs = {shippedPack()};
        // Both conditions have the kind MAIL and differ by name. The first function reads the
        // value, the second says what to watch for changes; the pointers lead to members of this
        // fixture.
        for (const auto& [name, letters] : {std::pair{"mail_msg_1", &news}, std::pair{"mail_msg_2", &gifts}})
            features.redDots.push_back({RedDot::MAIL, name, [letters](Game&) { return letters->get(); },
                                        [letters](Game&, RedDotWatch& watch) { watch.on(*letters); }});
        start();
        auto made = std::make_unique<BaseScene>(*game, "CityScene");
        scene = made.get();
        game->scenes.replaceScene(std::move(made));
        game->events.dispatchEvent({PlotEvent::EnterCity});
        pass(0.05);
    }
    template <class T>
    void set(Observable<T>& value, T now)
    {
        value = now;
        pass(0.05);
    }

    Observable<bool> news{false}, gifts{false};
    BaseScene* scene = nullptr;
};

TEST_F(RedDotTest, aMarkFollowsAllThatItIsBoundTo)
{
    Node& all = scene->add<Node>().size(100, 40);
    Node& one = scene->add<Node>().size(100, 40);
    // An id without a name follows both conditions of its kind. The offset counts from the node's
    // upper right corner: 100 - 10 and 40 - 10.
    QERedDot& any = bindRedDot(all, {.ids = {{RedDot::MAIL}}, .offset = {-10, -10}});
    QERedDot& gift = bindRedDot(one, {.ids = {{RedDot::MAIL, "mail_msg_2"}}});
    EXPECT_EQ(any.pos(), (Vec2{90, 30}));
    EXPECT_FALSE(any.visible());

    set(news, true);
    EXPECT_TRUE(any.visible());
    EXPECT_FALSE(gift.visible());
    // Binding the node again adds an id to the mark it has, which then shows because news is set.
    EXPECT_EQ(&bindRedDot(one, {.ids = {{RedDot::MAIL, "mail_msg_1"}}}), &gift) << "a node has one mark";
    EXPECT_TRUE(gift.visible());
    gift.unbindRdId({RedDot::MAIL, "mail_msg_1"});
    EXPECT_FALSE(gift.visible()) << "what it no longer follows doesn't count";

    set(gifts, true);
    set(news, false);
    EXPECT_TRUE(any.visible());
    EXPECT_TRUE(gift.visible());
    // Although gifts is still set, reSet() hides the mark; setShow() then shows it by hand.
    gift.reSet();
    EXPECT_FALSE(gift.visible());
    gift.setShow(true);
    EXPECT_TRUE(gift.visible());
    removeBindRedDot(one);
    EXPECT_EQ(getBindRedDot(one), nullptr);
    set(gifts, false);
    EXPECT_FALSE(any.visible());
}

TEST_F(RedDotTest, aLayoutNeedsNoCode)
{
    Node& room = scene->add<Node>().size(200, 100);
    Layout layout(R"({ "children": [ { "button": "mail", "at": ["centre", "centre"], "children": [
        { "red_dot": "dot", "ids": [{ "id": "rd_mail" }], "at": ["right-8", "top-8"] } ] } ] })",
                  "test");
    layout.addTo(room);
    EXPECT_FALSE(room.child("dot")->visible());
    set(news, true);
    EXPECT_TRUE(room.child("dot")->visible());
    dynamic_cast<QEButton&>(*room.child("mail")).setIsEnabled(false);
    EXPECT_EQ(room.child("dot")->opacity(), 0) << "a grey button calls nobody";
}

TEST_F(RedDotTest, theArrowPointsFromItsSideAndFliesToTheNextTarget)
{
    Node& target = scene->add<Node>().size(100, 40);
    QERedDot& below = bindRedDot(target, {.arrow = GuideArrow::Side::below});
    below.setShow(true);
    // Unturned the arrow points down, so below its target it has to stand upside down.
    EXPECT_EQ(below.rotation(), 180);
    EXPECT_LT(below.worldBounds().top(), target.bounds().y);

    auto& arrow = scene->add<GuideArrow>(GuideArrow::Options{});
    arrow.setShow(true);
    // The first flight sets the arrow down at once; the second takes time and turns it on the way.
    arrow.flyTo({100, 100});
    EXPECT_EQ(arrow.pos(), (Vec2{100, 100}));
    arrow.flyTo({300, 100});
    pass(0.3);
    EXPECT_NEAR(arrow.rotation(), -90, 0.1) << "it points to the right";
    EXPECT_LT(arrow.pos().x, 300);
    pass(1);
    EXPECT_NEAR(arrow.pos().x, 300, 0.1);
    EXPECT_NEAR(arrow.rotation(), 0, 0.1);
}

}
}
