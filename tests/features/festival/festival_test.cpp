/*
 * Follows a festival from its tables to its end. The first cases work out its times and check that
 * each theme is complete; the server cases then let days pass on one account and see what is
 * earned, spent, ranked and paid. A festival's tasks close after 14 days, its rewards stay open
 * for three more, and then the next one begins with another coin, which is why the amounts of time
 * passed are chosen as they are. The two play cases rewrite the server's answers to bring an end
 * close and watch what the screen does at that moment.
 */
#include "core/days.h"
#include "core/table_files.h"
#include "festival/view/pages.h"
#include "overlay/model/ui_mgr.h"
#include "serverlib/test_server.h"
#include "tour/unsteady_line.h"
#include "tour/visit.h"

#include <gtest/gtest.h>

namespace vq
{

namespace
{

constexpr auto done = "success";

struct Fairgoer : TestPlayer {
    using TestPlayer::TestPlayer;

    Value look() { return call("FeedAction.themeActivity")["info"]; }
    // Works for the first festival, whose coin is S_HAMMER. The next one has another coin and no
    // such entry.
    std::int64_t coins() { return look()["state"]["coins"]["S_HAMMER"]; }
    void pass(std::int64_t seconds) { call("TestAction.pass", {{"seconds", std::to_string(seconds)}}); }
};

TEST(Festival, ItsGiftsAreCountedDownOneAfterTheOther)
{
    constexpr std::int64_t hour = 3600;
    // The start of a day, so that the hours in the cases can simply be added to it.
    const std::int64_t midnight = dayStart(1'800'000'000);
    ThemeActivity festival;
    festival.king_s_1 = "12:00", festival.king_s_2 = "20:00", festival.king_end = midnight + 3 * secondsADay;
    // A gift stays for a quarter of an hour: at 12:05 it is here until 12:15, one second later
    // than that the count runs to 20:00, and at 21:00 to noon of the next day. From king_end on
    // there is none, which is told as 0.
    const struct {
        std::int64_t at, until;
        bool isHere;
    } cases[] = {{11 * hour, 12 * hour, false},
                 {12 * hour + 300, 12 * hour + 900, true},
                 {12 * hour + 901, 20 * hour, false},
                 {21 * hour, secondsADay + 12 * hour, false}};
    for (const auto& it : cases) {
        const NextGift next = nextKingGift(festival, midnight + it.at);
        EXPECT_EQ(next.until - midnight, it.until) << it.at;
        EXPECT_EQ(next.isHere, it.isHere) << it.at;
    }
    EXPECT_EQ(nextKingGift(festival, midnight + 3 * secondsADay).until, 0);
}

TEST(Festival, ItLastsAsLongAsAnyPartOfIt)
{
    ThemeActivity festival;
    festival.time_arr = ThemePeriod{{0, 100, 200}, "WINTER"};
    festival.task_time_arr = {{2, {0, 100, 200}}, {collection, {0, 150, 400}}};
    festival.rank_time = {0, 100, 300};
    // Starts at 0 and asks for the next turn after the last one found until the answer is 0.
    // Moments shared by several parts, such as 100 and 200, come once, and the list goes on to
    // 400, where the collection ends.
    std::vector<std::int64_t> turns{0};
    while (const std::int64_t next = festival.turnsAfter(turns.back()))
        turns.push_back(next);
    EXPECT_EQ(turns, (std::vector<std::int64_t>{0, 100, 150, 200, 300, 400}));
    EXPECT_EQ(festival.timesOf(collection).reward_time, 400);
    EXPECT_EQ(festival.timesOf(2).reward_time, 200);
}

TEST(Festival, EachThemeIsWhole)
{
    Packs packs;
    packs.open(inSource("content"));
    Tables tables(packs);
    const auto& items = tables.get<ItemKind>();
    int themes = 0;
    for (const auto& [id, theme] : tables.get<Theme>()) {
        SCOPED_TRACE(id);
        ++themes;
        EXPECT_EQ(items.at(theme.coin).pack, festivePack);
        EXPECT_LE(theme.lottery.size(), 8u);
        EXPECT_EQ(std::ssize(theme.rank), rankedPlaces);
        // The steps of a task must ask for more and more, in the order in which they are listed.
        for (const auto& [kind, steps] : theme.task)
            EXPECT_TRUE(std::ranges::is_sorted(steps, {}, &ThemeStep::condition)) << kind;
        for (const MountBox& box : theme.mount_box_price)
            for (const auto& [good, count] : box.item_receive)
                EXPECT_TRUE(good.starts_with("MTIT") || good == "MT3" || good == "MT4") << good << " is for no mount";
    }
    // With fewer than two, no other festival could follow the first, as the last test expects.
    EXPECT_GE(themes, 2);
}

TEST(Festival, CoinsComeFromItsTasksAndAreSpentThere)
{
    TestServer server;
    Fairgoer lord(server, "fairgoer");
    const Value step{{"type", "2"}, {"index", "1"}};
    const std::int64_t before = lord.coins();
    EXPECT_EQ(lord.call("FeedAction.getThemeReward", step)["msg"], done);
    EXPECT_EQ(lord.call("FeedAction.getThemeReward", step)["msg"], "claim_taken");
    EXPECT_EQ(lord.call("FeedAction.getThemeReward", {{"type", "2"}, {"index", "3"}})["msg"], "claim_locked");
    // The reward is 15 hammers, paid once in spite of three requests. The egg then costs 5 and the
    // lottery 10, which brings the count back to where it began.
    EXPECT_EQ(lord.coins(), before + 15);

    EXPECT_EQ(lord.call("FeedAction.themeEgg", {{"type", "1"}})["info"]["reward"].size(), 1);
    EXPECT_EQ(lord.coins(), before + 10);
    EXPECT_EQ(lord.call("FeedAction.eggLog")["info"]["log"].size(), 1);
    const Value stop = lord.call("FeedAction.themeLottery")["info"];
    EXPECT_GE(stop["index"], 1);
    EXPECT_EQ(lord.coins(), before);

    // The count is passed as text, as the server receives it, so that 0 can be tried too. This
    // good may be bought twice, and the third time it is sold out.
    const auto buy = [&](const char* type, const char* id, const char* num) {
        return lord.call("FeedAction.themeShopping", {{"type", type}, {"id", id}, {"num", num}})["msg"];
    };
    EXPECT_EQ(buy("1", "3", "1"), done);
    EXPECT_EQ(buy("1", "3", "1"), done);
    EXPECT_EQ(buy("1", "3", "1"), "shop_sold_out");
    EXPECT_EQ(buy("2", "1", "3"), "activity_alreadyEnd") << "boxes come in the second week";
    // Eight days lead into the second week, where the boxes are on sale.
    lord.pass(8 * secondsADay);
    EXPECT_EQ(buy("2", "1", "3"), done);
    EXPECT_EQ(buy("2", "1", "0"), "msg_code_1");
}

// Each kind of task has something that the server counts, and the last evening counts too, whoever looks when.
TEST(Festival, WhatIsDoneUntilItsLastHourCounts)
{
    TestServer server;
    Fairgoer lord(server, "fairgoer");
    const auto progress = [&](const char* kind) { return lord.look()["state"]["task"][kind]["num"]; };
    // Two rounds, so that counting is also shown to begin anew for the festival that follows.
    for (int festivals = 0; festivals < 2; ++festivals) {
        // Leads to the last day, on which deeds still count.
        lord.pass(13 * secondsADay);
        const Value festival = lord.look();
        // The prepared account has done 25 of each kind of deed, which holds for the first
        // festival alone. The collection is left out here.
        for (const auto& [kind, task] : festival["state"]["task"].items())
            if (kind != std::to_string(collection) && festivals == 0)
                EXPECT_EQ(task["num"], 25) << kind;
        const std::int64_t before = festival["state"]["task"]["2"]["num"];
        const std::int64_t ranked = festival["base_data"]["num"];
        // Read from the answer, since the second festival has a different coin.
        const std::string coin = festival["state"]["coins"].items().begin().key();
        const auto fight = [&] {
            lord.call("TestAction.note", {{"deed", "stage_battle"}, {"what", ""}, {"times", "3"}});
        };
        fight();
        lord.call("TestAction.grant", {{"items", server::writeJson({{coin, 7}})}});
        // The tasks are closed now. The same deeds and coins are given once more but must not
        // count, so the results are 3 and 7 more, not 6 and 14.
        lord.pass(secondsADay);
        fight();
        lord.call("TestAction.grant", {{"items", server::writeJson({{coin, 7}})}});
        EXPECT_EQ(progress("2"), before + 3);
        EXPECT_EQ(lord.look()["base_data"]["num"], ranked + 7);
        // With the 14 days before, this makes 17, and the next round starts in a new festival.
        lord.pass(3 * secondsADay);
    }
}

TEST(Festival, ItsCoinsComeWithTheDaysTasksToo)
{
    TestServer server;
    Fairgoer lord(server, "fairgoer");
    const std::int64_t before = lord.coins();
    EXPECT_EQ(lord.call("DailyTaskAction.getDailyTaskReward", {{"index", "DQ_5"}})["msg"], done);
    EXPECT_EQ(lord.coins(), before + 3);
    lord.pass(100);
    const Value stay = lord.call("FeedAction.getAccumulateReward", {{"type", "1"}, {"index", "1"}})["info"];
    EXPECT_EQ(stay["item_list"]["S_HAMMER"], 3);
    EXPECT_EQ(lord.coins(), before + 6);
    // One day after the tasks have closed the daily reward itself is still paid, but without the
    // coins.
    lord.pass(15 * secondsADay);
    EXPECT_EQ(lord.call("DailyTaskAction.getDailyTaskReward", {{"index", "DQ_5"}})["msg"], done);
    EXPECT_EQ(lord.coins(), before + 6) << "it is over";
}

TEST(FestivalPlay, WhoIsThereAtItsEndSeesWhatHoldsThen)
{
    Visit visit("fairgoer_week2");
    const std::int64_t end = visit.get<ThemeActivityMgr>().festival.time_arr->end_time;
    // The time to pass is the difference to the clock, less a minute, so the visit goes on 60
    // seconds before the end.
    visit.comeBack(double(end) - visit.game().serverTime.now() - 60);
    // Here the eggs close with the festival, and its tasks an hour later, long before the ranking. None of them is
    // about the expedition.
    double late = 0;
    // The delay is captured by reference, so the test can slow the line further down without
    // setting a new handler.
    UnsteadyLine::of(visit.device()).mishap = [end, &late](const HttpRequest& request) {
        UnsteadyLine::Mishap earlier{.late = late};
        if (request.url.ends_with("themeActivity"))
            earlier.retold = [end](const std::string& body) {
                Value reply = Value::parse(body);
                Value& info = reply["info"];
                info["eggs_end"] = end;
                info["time_arr"]["reward_time"] = info["task_time_arr"]["8"]["reward_time"] = end + 3600;
                info["task_time_arr"].erase("5");
                // A large sum, so that the common goal has a step to be claimed.
                info["sum"] = 1'000'000;
                return reply.dump();
            };
        return earlier;
    };
    visit.game().routes.goTo("theme_activity");
    visit.wait(2);
    visit.tapTab("eggs_name_1");
    // Reads the dot's state anew at each call, so the same question can be asked before and after
    // the end.
    const auto waits = [&](const std::string& what) { return visit.game().redDots.state(placeDot.id, what).get(); };
    const auto placeWaits = [&] { return waits(placeDot.extId); };
    EXPECT_TRUE(visit.part<QEButton>("silver_break").getIsEnabled());
    EXPECT_FALSE(placeWaits());
    // Five seconds past the end: the eggs are closed, while the rewards of the tasks stay open for
    // another hour.
    visit.pass(65);
    visit.wait();
    EXPECT_FALSE(visit.part<QEButton>("silver_break").getIsEnabled());
    EXPECT_TRUE(visit.findText("activity_alreadyEnd", "page"));
    EXPECT_TRUE(placeWaits());
    EXPECT_TRUE(waits("theme_task_2") && waits("theme_task_8"));
    // This kind was taken out of the answer, so it may not call for attention.
    EXPECT_FALSE(waits("theme_task_5"));
    visit.tapTab("theme_task_8");
    EXPECT_TRUE(visit.find("step_1/claim"));
    // Answers take 20 seconds from here on, so the end of the claims is met on a slow line. The
    // dots of both tasks and the claim button must go, while the place itself still has something
    // waiting.
    late = 20;
    visit.pass(3600);
    visit.wait();
    EXPECT_TRUE(placeWaits());
    EXPECT_FALSE(waits("theme_task_2") || waits("theme_task_8"));
    EXPECT_FALSE(visit.find("step_1/claim"));
}

TEST(FestivalPlay, ItsIconGoesWithItAlsoWhereNoneFollows)
{
    Visit visit("fairgoer_late");
    const std::int64_t end = visit.game().books.now() + 600;
    // Here the last part of it ends in ten minutes, and then the server has no festival to tell of.
    UnsteadyLine::of(visit.device()).mishap = [&visit, end](const HttpRequest& request) {
        UnsteadyLine::Mishap earlier;
        if (!request.url.ends_with("themeActivity"))
            return earlier;
        // Decided at each request by the clock, so the same handler answers before the end and
        // refuses from then on.
        earlier.refused = visit.game().books.now() >= end;
        earlier.retold = [end](const std::string& body) {
            Value reply = Value::parse(body);
            Value& info = reply["info"];
            // All parts end at one moment, so nothing is left to keep the icon there.
            info["time_arr"]["reward_time"] = info["rank_time"]["end_time"] = info["eggs_end"] = end;
            info["task_time_arr"][std::to_string(collection)]["reward_time"] = end;
            info["sum"] = 1'000'000;
            return reply.dump();
        };
        return earlier;
    };
    visit.game().routes.goTo("theme_activity");
    visit.wait(2);
    visit.tapTab("theme_task_8");
    const auto& icons = visit.get<CommunicateUIMgr>().offers;
    EXPECT_TRUE(icons.contains("THEME_ACTIVITY"));
    EXPECT_TRUE(visit.find("step_1/claim"));
    // Ten seconds past the end. The open page stays, but without its claim, and the icon is gone.
    visit.pass(610);
    visit.wait();
    EXPECT_FALSE(icons.contains("THEME_ACTIVITY"));
    EXPECT_TRUE(visit.find("step_1")) << "he still looks at the common goal";
    EXPECT_FALSE(visit.find("step_1/claim"));
}

TEST(Festival, WhenItIsOverItsPlacesArePaidAndTheNextBegins)
{
    TestServer server;
    Fairgoer lord(server, "fairgoer");
    const Value first = lord.look();
    const Value me{{"uid_w", lord.account["uid"]}};
    EXPECT_EQ(lord.call("FeedAction.getThemeRankReward", me)["msg"], "claim_locked");
    const Value leader{{"uid_w", first["base_data"]["rank"][0]["uid_w"]}};
    EXPECT_EQ(lord.call("FeedAction.getLikeReward", leader)["msg"], "RL_activity_tips5");
    // The ranking is closed now, so its rewards and the likes that were refused above are open.
    lord.pass(14 * secondsADay);
    const Value ranked = lord.look()["base_data"];
    EXPECT_EQ(ranked["rank"].size(), 20);
    EXPECT_EQ(lord.call("FeedAction.themeEgg", {{"type", "1"}})["msg"], done) << "hammers can still be won";
    // Where the player ends isn't fixed, so the expected answer follows from his rank: 1 to 20 are
    // paid, anything else is locked.
    EXPECT_EQ(lord.call("FeedAction.getThemeRankReward", me)["msg"],
              ranked["my_rank"] > 0 && ranked["my_rank"] <= 20 ? done : "claim_locked");
    // Taken from the final ranking, as the leader may have changed since the first look. Five
    // likes are counted and the sixth is refused.
    const Value best{{"uid_w", ranked["rank"][0]["uid_w"]}};
    for (int like = 1; like <= 5; ++like)
        EXPECT_EQ(lord.call("FeedAction.getLikeReward", best)["info"]["like_num"], like);
    EXPECT_EQ(lord.call("FeedAction.getLikeReward", best)["msg"], "theme_no_likes");
    // Seventeen days in all: a new theme has begun and the old hammers are gone.
    lord.pass(3 * secondsADay);
    const Value next = lord.look();
    EXPECT_NE(next["theme_id"], first["theme_id"]);
    EXPECT_FALSE(next["state"]["coins"].contains("S_HAMMER"));
}

}

}
