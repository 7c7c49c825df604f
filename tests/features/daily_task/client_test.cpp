/*
 * Plays daily tasks, seven-day events and affairs from the client's side and holds the client's
 * counts against the server's answers. Apart from two tests of plain functions, the tests work
 * through a Visit: it enters a named account, is moved on by taps, routes, manager calls or
 * passing time, and can be asked for the server's own view. Where a test needs a bad line, it sets
 * a mishap on the device's UnsteadyLine and clears it again before it expects recovery. Managers
 * belong to the current stay, so after a comeBack the tests fetch them anew from the Visit.
 */
#include "campaign/model/campaign_mgr.h"
#include "city/model/city_mgr.h"
#include "core/days.h"
#include "daily_task/model/daily_mgr.h"
#include "daily_task/model/task_checks.h"
#include "hero/model/hero_mgr.h"
#include "hero/rules/growth.h"
#include "interior/model/interior_mgr.h"
#include "lord/model/equip_mgr.h"
#include "lord/model/lord_mgr.h"
#include "mount/model/mount_mgr.h"
#include "overlay/model/ui_mgr.h"
#include "seven_day/model/seven_day_mgr.h"
#include "tavern/model/summon_mgr.h"
#include "tour/campaign_steps.h"
#include "tour/city_visit.h"
#include "tour/unsteady_line.h"
#include "ui/widgets/tab_bar.h"

#include <gtest/gtest.h>

namespace vq
{

namespace
{

// The short wait comes before the reading, so that a dot which is only refreshed as the game runs
// on isn't read in its old state.
bool isLit(Visit& visit, RedDot id, const std::string& extId = {})
{
    visit.wait(0.1);
    return visit.game().redDots.state(id, extId);
}

// Half a minute before it, so many days from now.
void comeBackBeforeMidnight(Visit& visit, int daysAway)
{
    // comeBack takes a length of absence and not a moment, hence the subtraction of now. At noon
    // with daysAway 1 that is 43200 + 86400 - 30 = 129570 seconds, which ends at 23:59:30 of the
    // next day. A following pass(30) then crosses midnight while the game is running.
    const double now = visit.game().serverTime.now();
    visit.comeBack(static_cast<double>(nextDayStart(now) + daysAway * secondsADay) - now - 30);
}

// The books' check leaves the counts out, since a screen may tell of a deed later than the server hears of it.
void expectSameCounts(Visit& visit, int flag = 1)
{
    // The server is asked afresh at each call, so both sides must have heard of the last deed by
    // then. Today's record has to be equal as a whole, but of the week only task_info is compared:
    // an empty diff means that no count differs, whatever the other fields hold.
    const Value today = visit.ask("DailyTaskAction.TaskView")["info"];
    EXPECT_EQ(writeRecord(visit.get<DailyTaskMgr>().today), today);
    const Value week = visit.ask("SevenTaskAction.sevenTaskView", {{"flag", flag}})["info"];
    EXPECT_EQ(Value::diff(writeRecord(visit.get<SevenDayTaskMgr>().event(flag))["task_info"], week["task_info"]),
              Value::array());
}

TEST(SevenDays, TheDayFollowsTheSecondsThatAreLeft)
{
    // The day is 7 less the whole days left, kept within 1 and 7. With 86400 seconds one whole day
    // is left, so it is day 6, and one second less makes it day 7. Nine days would give -2 and are
    // held at 1, while a negative rest stays at 7. The second event counts on from there, from 8
    // to 14.
    const std::pair<std::int64_t, int> days[] = {
        {9 * secondsADay, 1}, {6 * secondsADay + 1, 1}, {86400, 6}, {86399, 7}, {0, 7}, {-90000, 7}};
    for (const auto& [left, day] : days) {
        EXPECT_EQ(getAtvDay(1, left), day) << left;
        EXPECT_EQ(getAtvDay(2, left), day + 7) << left;
    }
    // 777600 seconds are exactly nine days, the longest rest an event can have. The upper end
    // belongs to it, but nothing left means that it is over.
    EXPECT_TRUE(bolAtvExist(777600));
    EXPECT_FALSE(bolAtvExist(777601));
    EXPECT_FALSE(bolAtvExist(0));
}

TEST(SevenDays, ARankIsBetterWhenItIsSmallerButNoneIsNoRank)
{
    SevenDayTask task{{.day = 3, .task_type = 4, .task_idx = 1}};
    task.condition = 20, task.progress_bar = true;
    // Each call builds an event that holds just this one state, so no case leans on the one
    // before. The task is altered before it is put in, and the same altered task is then matched,
    // so both see the same panel.
    const auto matches = [&](int panel, int state, int today) {
        SevenDayEvent event;
        task.panel_sort = panel;
        event.task_info.put(task, state);
        return checkTaskMatch(event, task, today);
    };
    EXPECT_TRUE(matches(SevenDayPanel::ARENA_RANK, 15, 3));
    EXPECT_FALSE(matches(SevenDayPanel::ARENA_RANK, 21, 3));
    EXPECT_FALSE(matches(SevenDayPanel::ARENA_RANK, 0, 3));
    // With the same condition of 20, any other panel wants at least that much: 15 was good enough
    // as a rank but is too little as a count.
    EXPECT_FALSE(matches(2, 15, 3));
    EXPECT_TRUE(matches(2, 20, 3));
    // The count is reached, but the task belongs to day 3 and today is day 2, so the day alone
    // holds it back.
    EXPECT_FALSE(matches(2, 20, 2));
}

// Their events stand in the table of battles.
TEST(TaskTypes, HearOfEachBattleThatCounts)
{
    Visit visit(Visit::Options{});
    // The sums are kept by type, and a type that was not heard of reads as 0. A lost event
    // therefore fails its own line below, and an event that is heard twice shows as 2.
    std::map<CheckType, std::int64_t> counted;
    visit.get<TaskCheckMgr>().checked.bind(visit.game(),
                                           [&](const auto& record) { counted[record.type] += record.num; });
    for (const char* event :
         {"CHALLENGE_TERRITORY", "CHALLENGE_DUNGEON", "CHALLENGE_ARENA", "CHALLENGE_GUILDBOSS", "CHALLENGE_EXPEDITION"})
        visit.game().events.dispatchEvent({event});
    using enum CheckType;
    for (const CheckType type : {islandBattle, towerBattle, arenaBattle, guildBoss, expedition})
        EXPECT_EQ(counted[type], 1) << int(type);
}

// One game for all that needs its tables and texts.
TEST(RecurringTables, HoldTogether)
{
    Visit visit(Visit::Options{});
    Game& game = visit.game();
    Books& me = game.books;
    const auto hasText = [](const std::string& key) {
        // A text counts as missing when the key itself comes back. Three arguments are handed over
        // so that texts with places to fill can be looked up in the same way as plain ones.
        EXPECT_NE(LangManager::current().tryGet(key, {TextArg(1), TextArg(2), TextArg(3)}), key);
    };
    const auto hasRoute = [&](const std::string& key) { EXPECT_TRUE(me.table<Route>().find(key)) << key; };
    const auto areItems = [&](const Items& things) {
        for (const auto& [id, num] : things)
            hasText("item_name_" + id);
    };

    EXPECT_EQ(getAllScore(me.table<DailyTask>()), 120);
    for (const auto& [id, task] : me.table<DailyTask>()) {
        hasText("daily_" + id), areItems(task.reward);
        if (!task.route.empty())
            hasRoute(task.route);
    }

    // Both sums are kept for each event by its flag and compared after the loop, since the
    // promises concern an event as a whole: its points must be just what the last box needs,
    // neither fewer nor more.
    std::map<int, int> points, stones;
    for (const auto& [id, task] : me.table<SevenDayTask>()) {
        // A row's id has to be the key that is built from its own day, type and index. If they
        // drifted apart, a lookup by the built key would miss the row or find another.
        EXPECT_EQ(id, SevenDayOrder::of(task).rowKey());
        hasText(task.task_key), hasText(fmt::format("seven_panel_{}", task.panel_sort)), areItems(task.reward);
        if (task.task_ck_type != CheckType::login)
            hasRoute(fmt::format("seven_{}", task.skip_sort));
        // Conditions may hold other things than stages, so only what begins with "BR" must be
        // found among them. This takes in the "BRE" stages as well.
        for (const std::string& stage : {task.conditionText(), task.pre_condition})
            EXPECT_TRUE(!stage.starts_with("BR") || findStage(me.tables(), stage)) << stage;
        points[task.flag()] += task.point;
        stones[task.flag()] += task.reward.contains("H3S") ? task.reward.at("H3S") : 0;
    }
    for (const int flag : sevenDayFlags) {
        EXPECT_EQ(points[flag], me.table<SevenDayBoxes>().at(std::to_string(flag)).max_point);
        EXPECT_EQ(stones[flag], soulStonesFor(me.tables(), "H3", 3, flag)) << "as the window promises";
    }
    for (const auto& [id, sale] : me.table<SevenDaySale>()) {
        EXPECT_EQ(id, SevenDayOrder::of(sale).rowKey());
        areItems(sale.item);
    }

    for (const auto& [id, kind] : me.table<InteriorKind>())
        areItems(kind.items);
    for (int name = 1; name <= interiorRule(me).names; ++name)
        hasText(fmt::format("IATASK_name_{}", name)), hasText(fmt::format("IATASK_name_{}_desc", name));
    // The price starts at 64 seconds, and less than that, or a negative rest, is free. It grows
    // more slowly than the time: an hour costs 51, but a day costs 1003 and not 24 * 51 = 1224.
    const std::pair<int, int> prices[] = {{-5, 0},    {63, 0},      {64, 1},      {1800, 28},
                                          {3600, 51}, {14400, 189}, {43200, 523}, {86400, 1003}};
    for (const auto& [seconds, diamonds] : prices)
        EXPECT_EQ(interiorDiamonds(me, seconds), diamonds) << seconds;
}

TEST(DailyTasks, AreCountedAlongsideTheServerAndBeginAnewAtMidnight)
{
    Visit visit("day3");
    DailyTaskMgr& daily = visit.get<DailyTaskMgr>();
    const auto dot = [&] { return isLit(visit, RedDot::REWARD_TASK, "task_rwd_daily"); };
    EXPECT_TRUE(dot());
    // All that is ready is claimed here, two tasks and a box. The dot must go out by this, or its
    // return after the harvest below would prove nothing.
    daily.getDailyTaskReward({"DQ_5"}), daily.getDailyTaskReward({"DQ_15"}), daily.getDailyTaskBox({1});
    visit.wait(12);
    EXPECT_FALSE(dot());

    EXPECT_EQ(daily.stateOf("DQ_10"), DailyState::open);
    tapBubble(visit, "B6", "harvest");
    visit.get<SummonMgr>().requestSummon({SummonType::ONE_TOP});
    visit.wait(2);
    EXPECT_EQ(daily.stateOf("DQ_10"), DailyState::done);
    // Points come when a task is done and don't wait for its claim: DQ_10 is only done here, yet
    // its 10 points are added to the 15 from before.
    EXPECT_EQ(daily.today.score.get(), 25);
    EXPECT_TRUE(dot());
    expectSameCounts(visit);

    comeBackBeforeMidnight(visit, 0);
    DailyTaskMgr& next = visit.get<DailyTaskMgr>();
    // Thirty seconds before midnight the claim of the old day must still be known. Only then does
    // the change after pass(30) show that midnight itself has cleared it, and not the coming back.
    EXPECT_EQ(next.stateOf("DQ_5"), DailyState::claimed);
    visit.pass(30);
    visit.wait(2);
    EXPECT_EQ(next.stateOf("DQ_10"), DailyState::open);
    // DQ_5 is done again as soon as the day begins, without any deed in between, whereas DQ_10 has
    // to start over.
    EXPECT_EQ(next.stateOf("DQ_5"), DailyState::done);
    EXPECT_TRUE(next.today.box.empty());
    EXPECT_EQ(visit.get<SevenDayTaskMgr>().course(1).day.get(), 4);
    expectSameCounts(visit);

    // A task that stands in no list brings its points, but doesn't call for the player.
    next.getDailyTaskReward({"DQ_5"}), next.getDailyTaskBox({1});
    visit.wait();
    visit.game().events.dispatchEvent({"USE_ALTAR"});
    EXPECT_EQ(next.today.score.get(), 15);
    EXPECT_FALSE(dot());
}

// A server whose day hasn't turned yet is asked every few seconds. One that doesn't answer isn't.
TEST(DailyTasks, ADayThatEndsWithoutANetworkIsAskedForAfterEverLongerPauses)
{
    Visit visit("day3");
    comeBackBeforeMidnight(visit, 0);
    int asked = 0;
    // Every request is lost, whatever it asks for, but only those for the daily tasks are counted.
    // The comparison gives 1 or 0, which is added to the sum.
    UnsteadyLine::of(visit.device()).mishap = [&](const HttpRequest& request) {
        asked += request.url.ends_with(action::viewDailyTasks.name);
        return UnsteadyLine::Mishap{.lost = true};
    };
    visit.wait(120);
    EXPECT_GT(asked, 0);
    // Midnight comes after the first 30 of the 120 seconds, so about 90 remain for asking. The
    // bound allows seven rounds with the network's full number of tries in each; asking every few
    // seconds would break it.
    EXPECT_LE(asked, 7 * GameNetworkEx::tries);
    UnsteadyLine::of(visit.device()).mishap = nullptr;
    // The line works again, but the request may still be in a pause. The counts can be compared
    // only when nothing is waiting any longer.
    visit.waitFor(
        "the new day", [&] { return visit.game().network.waiting() == 0; }, 120);
    expectSameCounts(visit);
}

TEST(DailyTasks, ABattleCountsOnBothSides)
{
    Visit visit("recruit");
    // The fight is played through the windows instead of being reported by a bare event, so that
    // client and server each count it in their own way.
    visit.game().routes.goTo("dungeon", {{"bAutoOpen", true}});
    visit.wait(1.5);
    for (const char* control : {"btn_battlefield_BR1_1", "btn_enter_dungeon"})
        visit.tap(control);
    startFight(visit);
    watchResult(visit);
    EXPECT_EQ(visit.get<DailyTaskMgr>().today.index_arr.get("DQ_25"), 1);
    expectSameCounts(visit);
}

TEST(DailyTasks, SweepsSoldiersAndSummonsCountOnBothSides)
{
    Visit visit("day8_campaigner");
    DailyTaskMgr& daily = visit.get<DailyTaskMgr>();
    // Each reading also compares both sides, so a step that only one of them counts fails at once
    // and not at the end of the test. Flag 2 is the event that runs on this account's day.
    const auto counted = [&](const char* id) {
        visit.wait();
        expectSameCounts(visit, 2);
        return daily.today.index_arr.get(id);
    };
    visit.get<CampaignDungeonMgr>().rushDungeon({"BR1_1", DungeonType::NOR, 1});
    EXPECT_EQ(counted("DQ_25"), 1);
    visit.get<CampaignDungeonMgr>().rushDungeon({"BRE1_1", DungeonType::ELITE, 3});
    // The count stood at 1, and ten more would make 11, so it stops at 10.
    EXPECT_EQ(counted("DQ_25"), 10) << "any long sweep counts ten";
    EXPECT_EQ(visit.get<SevenDayTaskMgr>().event(2).task_info.get(11).at("T4_1"), 3) << "but these are three wins";

    CityMgr& city = visit.get<CityMgr>();
    // With true the soldiers count at once. With false, as below, they count only when the time
    // has passed and the bubble is tapped: 7 stays 7, then becomes 7 + 2 = 9.
    city.train(slotAt(visit, "B7"), "S1", 7, true, city);
    EXPECT_EQ(counted("DQ_35"), 7);
    city.train(slotAt(visit, "B7"), "S1", 2, false, city);
    EXPECT_EQ(counted("DQ_35"), 7) << "not before they are collected";
    visit.pass(600);
    tapBubble(visit, "B7", "collect");
    EXPECT_EQ(counted("DQ_35"), 9);

    visit.get<SummonMgr>().requestSummon({SummonType::TEN_TOP});
    EXPECT_EQ(counted("DQ_15"), 5);

    // Should they ever differ, a refused claim brings the server's counts.
    visit.game().events.dispatchEvent({CityEvent::TRAIN_SOLDIER, {{"num", 100}}});
    // Only the client has heard of the 100 soldiers. The server still holds 9, and that number has
    // to replace the client's.
    daily.getDailyTaskReward({"DQ_35"});
    EXPECT_EQ(counted("DQ_35"), 9);
}

// Where he has collected, the next "Collect" comes, and in the end a "Go" or a "Top Up", which closes the window.
TEST(ClaimableRows, WhoCollectsInAHurryIsNotLedAway)
{
    struct List {
        const char *account, *window;
        std::string tab;
    };
    Visit visit(Visit::Options{});
    for (const auto& [account, window, tab] : {List{"day3", "activity_gather", "TASK_DAILY"},
                                               {"day3", "btn_seven_day_1", tr("Artword_tips3", 3)},
                                               {"story_busy", "btn_task", "word_growUp"}})
        for (const double apart : {0.15, 0.3, 0.4}) {
            SCOPED_TRACE(fmt::format("{}, a tap each {} seconds", window, apart));
            // The account is entered anew for each pace, since the round before has used up its
            // rewards.
            visit.enter(account);
            visit.tap(window, 1.5);
            // The tab is given either by the name of its control or by the text it shows, so the
            // name is tried first.
            visit.find(tab) ? visit.tap(tab) : visit.tapText(tab);
            // The window may be closed by one of the taps. A weak pointer turns empty then, where
            // a plain one would dangle.
            const Weak<BaseView> open(visit.views().top());
            // The place is taken once and kept. What stands there changes from row to row, and
            // that is just what a hurried finger meets.
            const Vec2 collect = visit.part("claim").worldBounds().centre();
            double since = 0; // the last reward has gone
            for (int taps = 0; taps < 100 && open && since < 1; ++taps) {
                visit.tapAt(collect, apart);
                // Counts how long the window has been on top without a break; a reward that covers
                // it sets this back to 0. At 0.3 seconds apart it takes four taps in a row on the
                // bare window to end the loop, and these are the taps that must not lead away. The
                // limit of 100 keeps a failure from looping on.
                since = visit.views().top() == open.get() ? since + apart : 0;
            }
            EXPECT_TRUE(open);
            visit.wait(3);
            visit.tapAt(collect);
            EXPECT_FALSE(open) << "now he has read it";
        }
}

TEST(SevenDays, CountWhatEachTaskAsksAndTakeTurns)
{
    Visit visit("day8");
    SevenDayTaskMgr& seven = visit.get<SevenDayTaskMgr>();
    const auto state = [&](const char* id) {
        return seven.event(2).task_info.of(visit.game().books.table<SevenDayTask>().at(id));
    };
    // The events carry their data one level down, under "data". A win of 1 is a victory and 2 is
    // not, so the first fight below adds nothing: the normal wins are 1 + 10 = 11 and those of the
    // one stage are 10, where counting it would give 12 and 11.
    const auto fought = [&](const char* event, int win, const char* stage, int mode, int num) {
        const Value data{{"win", win}, {"stage_id", stage}, {"dungeon_type", mode}, {"num", num}};
        visit.game().events.dispatchEvent({event, {{"data", data}}});
    };
    fought("CHALLENGE_FB", 2, "BR4_4", 1, 1);
    fought("CHALLENGE_FB", 1, "BR4_3", 1, 1);
    fought("CHALLENGE_TENFB", 1, "BR4_4", 1, 10);
    fought("CHALLENGE_FB", 1, "BRE4_4", 2, 3);
    EXPECT_EQ(state("8_T4_1"), 11) << "normal wins";
    EXPECT_EQ(state("9_T4_1"), 10) << "of one stage";
    EXPECT_EQ(state("11_T4_1"), 3) << "elite wins";
    EXPECT_FALSE(isLit(visit, RedDot::SEVEN_DAY_TASK_2, "7_day_9_32")) << "its day hasn't come";
    EXPECT_TRUE(isLit(visit, RedDot::SEVEN_DAY_TASK_2, "7_day_8_1"));

    visit.tap("btn_seven_day_2");
    EXPECT_TRUE(visit.findText("Sdaytask_tips3")) << "as many stars as she has already";
    visit.tapTab("Day 4", "days");
    EXPECT_TRUE(visit.find("not_yet"));
    // The notice must go by itself, and the choice must stay on the first tab, because the fourth
    // day of this event is still to come.
    visit.wait(5);
    EXPECT_FALSE(visit.find("not_yet"));
    EXPECT_EQ(visit.part<QETabBar>("days").getSelectIndex(), 0);
    visit.tap("frame_close");

    EXPECT_TRUE(seven.course(1).tasksOver);
    // From day 8 this leads to the last half minute of day 9, the last on which the first event's
    // window can be opened. It is opened before midnight so that its end finds it open.
    comeBackBeforeMidnight(visit, 1);
    visit.waitFor("the day's greeting", [&] { return visit.find("glass") != nullptr; });
    visit.tap("glass", 1);
    visit.tidy(); // what else the day brings
    const auto& offers = visit.get<CommunicateUIMgr>().offers;
    visit.tap("btn_seven_day_1");
    EXPECT_TRUE(visit.find("days"));
    visit.pass(30);
    visit.wait(2);
    EXPECT_FALSE(visit.find("days")) << "the window goes with its event";
    EXPECT_FALSE(offers.contains("SEVENDAY"));
    EXPECT_FALSE(isLit(visit, RedDot::SEVEN_DAY_TASK));
    EXPECT_TRUE(offers.contains("SEVENDAY2"));
    EXPECT_EQ(visit.get<SevenDayTaskMgr>().course(2).day.get(), 10);
}

TEST(SevenDays, ShowALittleLaterWhenTheServerRefusesToTellOfThem)
{
    Visit visit("day3");
    // Only this one request is refused. The rest of the sign-in works, so the missing button is
    // due to the missing answer alone.
    UnsteadyLine::of(visit.device()).mishap = [](const HttpRequest& request) {
        return UnsteadyLine::Mishap{.refused = request.url.ends_with("SevenTaskAction.sevenTaskView")};
    };
    visit.comeBack();
    EXPECT_FALSE(visit.find("btn_seven_day_1"));
    UnsteadyLine::of(visit.device()).mishap = {};
    // He does nothing in this time, so the button can only come from the game asking again by
    // itself.
    visit.pass(90);
    EXPECT_TRUE(visit.find("btn_seven_day_1"));
}

TEST(Affairs, CallWhenTheyAreSettledAndTheWindowOpensThere)
{
    Visit visit("lord60");
    visit.get<DailyTaskMgr>().getDailyTaskReward({"DQ_5"}), visit.get<DailyTaskMgr>().getDailyTaskBox({1});
    visit.wait(8);
    visit.game().routes.goTo("activity_gather", {{"tabIndex", "IATASK"}});
    visit.wait();
    const BaseView* window = visit.views().top();
    const Vec2 begin = visit.part("go").worldBounds().centre();
    // The first tap begins the affair, and the second, a tenth of a second later, falls where the
    // button has changed its meaning. A window asking about haste would now be on top.
    visit.tapAt(begin, 0.1), visit.tapAt(begin);
    EXPECT_EQ(visit.views().top(), window) << "the second half of a double tap offers no haste";
    visit.tap("frame_close");

    const Interior& info = visit.get<IaTaskMgr>().info;
    // The next line looks up the running affair by this key, so going on without one would make no
    // sense.
    ASSERT_FALSE(info.running().empty());
    visit.comeBack(static_cast<double>(info.interior.get(info.running()).l_t) - 30);
    visit.get<IaTaskMgr>().enterView();
    EXPECT_FALSE(isLit(visit, RedDot::REWARD_COM, "reward_com_iatask"));
    // The view isn't entered a second time: the dot has to light up when the last 30 seconds run
    // out, without any help.
    visit.pass(30);
    EXPECT_TRUE(isLit(visit, RedDot::REWARD_COM, "reward_com_iatask"));

    visit.comeBack();
    visit.game().routes.goTo("activity_gather", {{"tabIndex", "IATASK"}}); // others may call at this hour, too
    visit.wait();
    ASSERT_TRUE(visit.find("redraw"));
    visit.tap("claim");
    EXPECT_FALSE(isLit(visit, RedDot::REWARD_COM, "reward_com_iatask"));
}

TEST(Affairs, WhoHasLookedAtHisRewardMayBeginTheNextWithQuickTaps)
{
    Visit visit("lord60");
    visit.game().routes.goTo("activity_gather", {{"tabIndex", "IATASK"}});
    visit.wait();
    const Interior& info = visit.get<IaTaskMgr>().info;
    for (const double apart : {0.3, 0.45}) {
        visit.tap("go");
        visit.pass(static_cast<double>(info.interior.get(info.running()).l_t));
        visit.wait();
        const Vec2 collect = visit.part("claim").worldBounds().centre();
        visit.tapAt(collect, 1);
        // The first tap collected the reward, and the full second after it gives time to look.
        // From then on one of five quick taps at the same place must begin the next affair.
        for (int taps = 0; taps < 5 && info.running().empty(); ++taps)
            visit.tapAt(collect, apart);
        EXPECT_FALSE(info.running().empty()) << apart << " seconds apart";
        // This affair is brought to its end and collected as well, so that the second pace starts
        // with none running.
        visit.pass(static_cast<double>(info.interior.get(info.running()).l_t));
        visit.wait();
        visit.tap("claim", 4);
    }
}

// Where he has begun, "Speed Up" comes, and he has asked not to be asked again.
TEST(Affairs, WhoTapsOnAfterBeginningPaysForNoHasteThatHeHasNotSeen)
{
    Visit visit(Visit::Options{});
    for (const double apart : {0.3, 0.45}) {
        visit.enter("lord60");
        visit.game().promptKeys.confirmed("IaTask_speedUp_promt_key", true);
        visit.game().routes.goTo("activity_gather", {{"tabIndex", "IATASK"}});
        visit.wait();
        const std::string best = visit.part<QEScrollList>("tasks").getFirstKey(); // stays in its place
        const Vec2 begin = visit.part(fmt::format("tasks/{}/go", best)).worldBounds().centre();
        const auto diamonds = visit.game().user.getItem("D");
        // The taps fall within the first second after beginning: four at 0.3 seconds apart, three
        // at 0.45. None may cost diamonds, but after the further wait a single tap at the same
        // place does.
        for (double since = 0; since < 1; since += apart)
            visit.tapAt(begin, apart);
        EXPECT_FALSE(visit.get<IaTaskMgr>().info.running().empty());
        EXPECT_EQ(visit.game().user.getItem("D"), diamonds) << apart << " seconds apart";
        visit.wait(0.6);
        visit.tapAt(begin);
        EXPECT_LT(visit.game().user.getItem("D"), diamonds) << "now he has seen it";
    }
}

TEST(Affairs, NewOnesComeEvenWhenTheServerRefusesThemAtFirst)
{
    Visit visit("lord60");
    IaTaskMgr& affairs = visit.get<IaTaskMgr>();
    affairs.enterView();
    visit.wait();
    // The key is copied, since the list it comes from is replaced later on.
    const std::string old = affairs.info.interior.begin()->first;
    UnsteadyLine& line = UnsteadyLine::of(visit.device());
    line.mishap = [](const HttpRequest& request) {
        return UnsteadyLine::Mishap{.refused = request.url.ends_with("TaskAction.refreshInterior")};
    };
    // Half a minute past the time of the redraw the request has been refused, and the old affairs
    // must stay instead of leaving an empty list. Once the line is clear, the game has 300 seconds
    // to ask again by itself.
    visit.pass(affairs.redrawAt - visit.game().serverTime.now() + 30);
    EXPECT_TRUE(affairs.info.interior.contains(old));
    line.mishap = {};
    visit.pass(300);
    EXPECT_FALSE(affairs.info.interior.contains(old));
}

}

}
