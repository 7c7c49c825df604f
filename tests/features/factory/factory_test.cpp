/*
 * Tests the factory that turns gifts into diamonds and the daily exchange of gifts between
 * friends. Orders go through the manager, and the checks read the factory it holds. Some orders
 * are also sent directly to the server, to see that it refuses them by itself. A wait follows the
 * manager's orders, so that their answers are in before the checks.
 */
#include "daily_task/model/daily_mgr.h"
#include "factory/model/factory_mgr.h"
#include "tour/unsteady_line.h"
#include "tour/visit.h"

#include <gtest/gtest.h>

namespace vq
{

namespace
{

struct FactoryTest : testing::Test {
    // Must stay the first member: the two references below are bound through it, in the order of
    // declaration.
    Visit visit{"manufacturer"};
    DiamondFactoryMgr& mgr = visit.get<DiamondFactoryMgr>();
    const Factory& factory = mgr.factory;
};

TEST_F(FactoryTest, makesOneThingAtATimeAndKeepsItsDiamonds)
{
    Books& me = visit.game().books;
    EXPECT_TRUE(canCombine(me, 2));
    EXPECT_FALSE(canCombine(me, 3));
    mgr.compositionDiamond({1});
    visit.wait();
    EXPECT_EQ(factory.my_gift.get("GIFT1"), 20);
    EXPECT_EQ(visit.ask("FriendAction.combineDiamond", {{"type", 1}})["msg"], "factory_busy");
    EXPECT_EQ(visit.ask("FriendAction.getCombineDiamond")["msg"], "claim_locked");
    // The work takes four hours, and one second more puts the claim safely past its end. Before
    // that the server answers "claim_locked".
    visit.pass(4 * 3600 + 1);
    const std::int64_t diamonds = visit.game().user.getItem("D");
    mgr.getCompositionDiamond();
    visit.wait(4);
    EXPECT_EQ(visit.game().user.getItem("D"), diamonds + 5);
    // Zero means that nothing is being made.
    EXPECT_EQ(factory.end_time, 0);
}

TEST_F(FactoryTest, whatAnotherServerMakesHasATimeAndNoRecipe)
{
    visit.game().books.change([](Ledger& me) {
        // Kind 77 stands for one that this client has no recipe for. It is written straight into
        // the local books, and the refusing line below keeps the server from replacing it.
        me.mine<Factory>().type = 77;
        me.mine<Factory>().end_time = me.now() + 600;
    });
    UnsteadyLine::of(visit.device()).mishap = [](auto&) { return UnsteadyLine::Mishap{.refused = true}; };
    mgr.openView(DiamondFactoryMgr::factoryView);
    visit.wait();
    EXPECT_TRUE(visit.find("working"));
    EXPECT_FALSE(visit.find("combine"));
    visit.tap("kind_1");
    EXPECT_TRUE(visit.find("needs/0"));
    // With the line restored, an update brings the server's own state back in place of the
    // invented one.
    UnsteadyLine::of(visit.device()).mishap = {};
    mgr.updateData();
    visit.wait();
}

TEST_F(FactoryTest, eachFriendIsSentOneGiftADayAndSendsOneBack)
{
    SendGifts order;
    // The order carries its friends as one text with commas between the ids and none in front.
    for (const auto& [id, one] : factory.friends_list)
        order.fid_arr += (order.fid_arr.empty() ? "" : ",") + id;
    const std::size_t friends = factory.friends_list.size(), waiting = factory.gift_list.size();
    ASSERT_GT(friends, 5u);
    mgr.sentGiftTo(order);
    visit.wait();
    EXPECT_EQ(visit.get<DailyTaskMgr>().stateOf("DQ_80"), DailyState::done);
    EXPECT_EQ(visit.ask("FriendAction.sendGift", {{"fid_arr", order.fid_arr}})["msg"], "factory_sent");
    visit.wait(900);
    EXPECT_EQ(factory.gift_list.size(), waiting + friends);

    // What a gift holds isn't fixed here, so the sum over all kinds is compared. One claim must
    // raise it, count once for today and take one gift off the list.
    std::int64_t parts = 0, after = 0;
    for (const auto& [id, count] : factory.my_gift)
        parts += count;
    mgr.getGift();
    visit.wait(5);
    for (const auto& [id, count] : factory.my_gift)
        after += count;
    EXPECT_GT(after, parts);
    EXPECT_EQ(factory.today_get, 1);
    EXPECT_EQ(factory.gift_list.size(), waiting + friends - 1);
    visit.checkBooks();
}

}

}
