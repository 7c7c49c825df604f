/*
 * Checks the tasks as the client sees them, from the tables and texts up to the dots, the people
 * in the hub and the banner in a battle. Some tests play against the test server, others feed
 * states straight into the client as if a reply had brought them, and then compare the events, the
 * record and the views. States fed in this way are unknown to the server, so several tests keep a
 * copy of the record and put it back at the end.
 */
#include "bag/rules/items.h"
#include "battle/model/battle_mgr.h"
#include "city/model/city_mgr.h"
#include "game/plot_event.h"
#include "hub/model/hub_mgr.h"
#include "overlay/model/ui_mgr.h"
#include "server/engine/server.h"
#include "server/features/tasks/tasks.h"
#include "task/model/task_ways.h"
#include "task/rules/actions.h"
#include "task/rules/measures.h"
#include "tour/formation_steps.h"
#include "tour/unsteady_line.h"

#include <gtest/gtest.h>

namespace vq
{
namespace
{

// Writes down what the guide hears of tasks.
struct Heard : Owner {
    // The listeners keep a pointer to this object, so it has to stay where it was made. The first
    // four characters of an event's name are cut off, which leaves lines such as "Accept MQ_10; ".
    explicit Heard(Game& game)
    {
        using namespace PlotEvent;
        for (const char* name : {TaskStart, TaskAccept, TaskComplete, TaskOver})
            game.events.addTaskListener(*this, name, [this](const TaskEvent& it) {
                lines += fmt::format("{} {}; ", it.event.name.substr(4), it.event.get<std::string>("task"));
            });
    }
    // Hands out the lines and empties them, so that each check sees only what was heard since the
    // one before.
    std::string take() { return std::exchange(lines, {}); }
    std::string lines;
};

// As if a reply of some other server had brought these.
void tell(Visit& visit, const char* states)
{
    // Goes in where replies are taken apart, without any request; the server's own record doesn't
    // change.
    visit.game().network.applyBlocks({.msg = "success", .info = {{"task", Value::parse(states)}}});
}

bool lit(Visit& visit, const char* dot)
{
    return visit.game().redDots.state(RedDot::REWARD_TASK, dot).get();
}

TEST(Tasks, theTablesHangTogether)
{
    Visit visit("lord60");
    Game& game = visit.game();
    Tables& tables = game.device.tables;
    const auto says = [&](const std::string& key) { return game.device.language.hasKey(key); };
    const auto checkStory = [&](const std::string& id, const StoryRow& row) {
        EXPECT_TRUE(says("task_name_" + id) && says("task_desc_" + id)) << id;
        EXPECT_TRUE(row.task_id.empty() || storyRow(tables, row.task_id)) << id;
        const auto line = [&](int number) { return says(fmt::format("task_dialog_{}_{}", id, number)); };
        // The first line may be absent for early talk tasks, those numbered below firstEquipment,
        // and for tasks in which the guide is both giver and receiver.
        const bool isErrand = row.asks() == StoryType::talk && taskNumber(id) < MainTask::firstEquipment;
        EXPECT_TRUE(line(1) || isErrand || (row.npc_a == guideNpc && row.npc_b == guideNpc)) << id;
        EXPECT_TRUE(line(11) || row.npc_b == guideNpc) << id;
        // Someone other than the giver waits for the lord, and neither of the two is the guide.
        // Unless the task is mere talk, the receiver then needs words of his own for the time of
        // waiting.
        const bool isAwaited = row.npc_a != row.npc_b && row.npc_a != guideNpc && row.npc_b != guideNpc;
        EXPECT_TRUE(!isAwaited || row.asks() == StoryType::talk || says(fmt::format("npc_waits_{}_1", row.npc_b)))
            << id;
        // Lines come in pairs, 1 with 2 up to 19 with 20. Both may be absent, but one without the
        // other fails.
        for (int said = 1; said < 20; said += 2)
            EXPECT_EQ(line(said), line(said + 1)) << id << ": each line has its answer";
        for (const auto& [item, count] : row.rewards())
            EXPECT_TRUE(tables.get<ItemKind>().find(item)) << id << ' ' << item;
    };
    std::string next = "MQ_10";
    for (const auto& [id, row] : tables.get<MainRow>()) {
        // The rows must stand in the order of the story. The exchange compares this id with the
        // one the previous row announced and stores the next in its place: after a row whose
        // next_id is MQ_20, only MQ_20 may follow. The last row has to announce nothing, which is
        // checked behind the loop.
        EXPECT_EQ(id, std::exchange(next, row.next_id));
        checkStory(id, row);
    }
    EXPECT_EQ(next, "");
    for (const auto& [id, row] : tables.get<BranchRow>())
        checkStory(id, row);

    const CityTables city = cityTables(tables);
    for (const auto& [id, row] : tables.get<GrowthRow>()) {
        const Task task{.id = id, .type = int(row.asks())};
        // Text keys are written with underscores, so one that is left in the title or the
        // description betrays a key without a text.
        EXPECT_EQ((titleOf(task) + descriptionOf(game, task)).find('_'), std::string::npos) << id;
        const auto [key, level, num] = row.goal();
        // The key "build" stands for no single building and is left out. For the others the wanted
        // level must exist, and the number may not exceed what a city of level 30 allows, where at
        // least one is taken as allowed.
        if (row.asks() == GrowthType::buildings && key != "build")
            EXPECT_TRUE(city.building(key, level) && num <= std::max(1, city.getBuildingLimitNum(30, key))) << id;
        if (row.asks() == GrowthType::soldierLevel)
            EXPECT_TRUE(city.recruit(key, level)) << id;
    }
}

TEST(Tasks, growthIsMeasuredAsALevelOrAsACount)
{
    Visit visit("collector");
    Books& books = visit.game().books;
    const auto measure = [&](GrowthType type, const char* key, int level, int num) {
        GrowthRow row;
        // One object holds both parts of the goal: the key with its level, and num with the count.
        row.type = {int(type)}, row.params = {{{key, level}, {"num", num}}};
        const GrowthState it = getGrowthTaskState(books, row);
        return fmt::format("{}/{}{}", it.progress, it.needed, it.met ? " met" : "");
    };
    using enum GrowthType;
    // One building is measured by its level, so level 1 of 2 gives "1/2".
    EXPECT_EQ(measure(buildings, "B1", 2, 1), "1/2");
    EXPECT_EQ(measure(buildings, "B3", 1, 1), "0/1");
    EXPECT_EQ(measure(buildings, "build", 1, 10), "8/10");
    EXPECT_EQ(measure(heroLevel, "hero", 1, 4), "4/4 met");
    // Heroes are counted instead: two of them have reached level 31 where three are asked for. For
    // the lord below, the count of 7 plays no part and only the level is compared.
    EXPECT_EQ(measure(heroLevel, "hero", 31, 3), "2/3");
    EXPECT_EQ(measure(lordLevel, "lord", 50, 7), "45/50");
    EXPECT_EQ(measure(soldierLevel, "S1", 2, 1), "1/2");
    EXPECT_EQ(measure(equipQuality, "EQ", 1, 2), "1/2");
    EXPECT_EQ(measure(research, "technology", 1, 1), "0/1");
    // A type outside the enum must give an unmet goal instead of an error.
    EXPECT_EQ(measure(GrowthType(99), "what", 1, 1), "0/1");
}

TEST(Tasks, aBuildingThatIsFinishedCompletesItsTaskByItself)
{
    Visit visit;
    Game& game = visit.game();
    TaskMgr& tasks = visit.get<TaskMgr>();
    Heard heard(game);
    EXPECT_TRUE(game.unlocks.reaches(Fact::mainTask, 1, "MQ_10"));
    EXPECT_FALSE(game.unlocks.reaches(Fact::taskDone, 1, "MQ_10"));
    tasks.acceptTaskRequest("MQ_10", tasks);
    visit.wait();
    visit.get<CityMgr>().build(73, "B11", false, tasks);
    visit.wait();
    // The order to build is given, but the task stays open until the building is finished. The
    // Complete below comes after mere waiting, without another deed of the test.
    EXPECT_EQ(heard.take(), "Accept MQ_10; ");
    EXPECT_FALSE(lit(visit, "task_rwd_plot"));
    visit.wait(6);
    EXPECT_EQ(heard.take(), "Complete MQ_10; ");
    EXPECT_TRUE(lit(visit, "task_rwd_plot"));

    const auto gold = game.user.getItem("G");
    // The second request leaves before the first is answered. The gold may rise by 100 only once,
    // and only one Over may be heard.
    for (int taps = 0; taps < 2; ++taps)
        tasks.getTaskRewardRequest("MQ_10", tasks);
    visit.wait();
    EXPECT_EQ(heard.take(), "Over MQ_10; Start MQ_20; ");
    EXPECT_EQ(game.user.getItem("G"), gold + 100);
    EXPECT_EQ(game.books.count("H1S"), 20);
    EXPECT_FALSE(lit(visit, "task_rwd_plot"));
    EXPECT_TRUE(game.unlocks.reaches(Fact::taskDone, 1, "MQ_10"));
}

// Our server sees to it that there is something to harvest; another one may not.
TEST(Tasks, whoIsSentToHarvestFindsWhatTheServerHasThere)
{
    for (const bool isKind : {true, false}) {
        Visit visit;
        visit.server().extend([&](server::Actions& actions) {
            actions.prepared("reaper", [](server::Call& call) {
                // The building starts at this very moment, so nothing can have ripened by itself
                // when the task is accepted.
                call.mine<City>().building_list.set(73, {.build_id = "B11", .start_time = call.now()});
                server::holdTask(call, "MQ_72");
            });
            // Takes the place of the server's own answer: the task is accepted, but nothing is
            // made ripe for it. The client must show the slot as the server has it, ripe in the
            // first round and not in the second.
            if (!isKind)
                actions.on(action::acceptTask, [](server::Call& call, const OfTask& task) {
                    acceptTask(call, task.id);
                    return TaskAnswer{*call.mine<Tasks>().find(task.id), task.id, int(task.type)};
                });
        });
        visit.enter("reaper");
        visit.get<TaskMgr>().acceptTaskRequest("MQ_72", visit.get<TaskMgr>());
        visit.wait();
        EXPECT_EQ(visit.get<CityMgr>().productionAt(73)->ripe, isKind);
    }
}

// Another server tells that an errand is done only with the answer after his acceptance.
TEST(Tasks, anErrandCanBeHandedInWithoutAnyOtherDeed)
{
    Visit visit;
    visit.server().extend([](server::Actions& actions) {
        actions.prepared("messenger", [](server::Call& call) { server::holdTask(call, "MQ_201"); });
    });
    visit.enter("messenger");
    Value late = Value::object();
    // Each answer is rewritten on its way to the client: it carries the task states of the answer
    // before it, and the first one carries none. The reply to the acceptance moreover says
    // accepted, so the client can't learn from it that the errand is already complete.
    UnsteadyLine::of(visit.device()).mishap = [&](const HttpRequest& request) {
        const bool isAcceptance = request.url.ends_with("acceptTask");
        return UnsteadyLine::Mishap{.retold = [&late, isAcceptance](const std::string& body) {
            Value answer = Value::parse(body);
            Value& info = answer["info"];
            info["task"] = std::exchange(late, info.value("task", Value::object()));
            if (isAcceptance)
                info["fn"] = int(TaskStep::accepted);
            return answer.dump();
        }};
    };
    TaskMgr& tasks = visit.get<TaskMgr>();
    tasks.acceptTaskRequest("MQ_201", tasks);
    visit.wait(1);
    // The test itself asks for nothing after the acceptance, yet the errand must have become
    // complete.
    EXPECT_TRUE(tasks.getNowMQTask()->isComplete());
}

TEST(Tasks, theStoryOpensTheGameStepByStep)
{
    Visit visit("story_novice");
    TaskMgr& tasks = visit.get<TaskMgr>();
    const Tasks real = tasks.record;
    // Sets the main task directly and writes the five answers as digits, in the order of the calls
    // below. "11100" means that Camelot is unlocked, the map opens and the guide's task is
    // finished, but not over, and the novice's guide isn't finished.
    const auto openAt = [&](const std::string& id, TaskStep step) {
        tasks.record.main_task = id.empty() ? TaskStates() : TaskStates{{id, {step}}};
        return fmt::format("{:d}{:d}{:d}{:d}{:d}", tasks.isUnLockCamelot(), tasks.isAutoOpenMap(),
                           tasks.isGuideTaskFinish(), tasks.isGuideTaskOver(), tasks.isFinishNoviceGuide());
    };
    using enum TaskStep;
    EXPECT_EQ(openAt("MQ_80", complete), "00000");
    EXPECT_EQ(openAt("MQ_171", complete), "10000");
    EXPECT_EQ(openAt("MQ_172", accepted), "11100");
    EXPECT_EQ(openAt("MQ_172", complete), "11110");
    EXPECT_EQ(openAt("MQ_180", complete), "11111");
    EXPECT_EQ(openAt("MQ_1010", offered), "11111");
    // No main task at all counts as the end of the story, so everything is open.
    EXPECT_EQ(openAt("", offered), "11111");

    // GD_30 is no longer held while the higher GD_50 is, so it counts as finished. GD_20 is still
    // held, and GD_100 lies above all that are held, so neither of them does.
    tasks.record.grow_task = {{"GD_20", 1}, {"GD_50", 1}};
    EXPECT_TRUE(tasks.bolFinishTask("GD_30"));
    EXPECT_FALSE(tasks.bolFinishTask("GD_20") || tasks.bolFinishTask("GD_100") || tasks.bolFinishTask("BQ_30"));
    // The true record has to be back before the request below, which is about the task that the
    // server really holds.
    tasks.record = real;

    // The novice's gift is his at the reply, whatever becomes of its window.
    const auto food = visit.game().books.count("PW1");
    tasks.getTaskRewardRequest("MQ_171", tasks);
    visit.wait(0.2);
    EXPECT_EQ(visit.game().books.count("PW1"), food + 10);
}

TEST(Tasks, whatRepliesTellIsTakenInTheOrderOfTheNumbers)
{
    Visit visit("story_busy");
    TaskMgr& tasks = visit.get<TaskMgr>();
    const Tasks real = tasks.record;
    Heard heard(visit.game());
    // The events must come by number, 40 before 100 before 200, which is neither the order of this
    // text nor that of the letters. A step written as "3" counts like the number. The entries with
    // 4 and 9 and those for MQ_10 and GD_10 raise no event here.
    tell(visit, R"({"BQ_200": {"fn": "3"}, "BQ_40": {"fn": 3}, "BQ_100": {"fn": 1, "params": [{"BR1_3": 2}]},
                    "BQ_160": {"fn": 4}, "BQ_170": {"fn": 9}, "MQ_10": {"fn": 2}, "GD_10": {"fn": 3}})");
    EXPECT_EQ(heard.take(), "Complete BQ_40; Start BQ_100; Complete BQ_200; ");
    // A task that is only offered shows no progress, although the reply speaks of 2.
    EXPECT_EQ(tasks.find("BQ_100")->done, 0);
    EXPECT_EQ(tasks.find("BQ_200")->done, 2);
    EXPECT_EQ(tasks.getNowBranchTask(), "BQ_40");
    EXPECT_EQ(visit.get<HubMgr>().tasks->at(10014).size(), 4);
    // The same state once more is no news and must raise no event.
    tell(visit, R"({"BQ_40": {"fn": 3}})");
    EXPECT_EQ(heard.take(), "");
    tasks.record = real;
}

TEST(Tasks, whoWaitsForAnothersErrandDoesNotRepeatHisWords)
{
    Visit visit("story_castle");
    const Tasks real = visit.get<TaskMgr>().record;
    // Asked anew each time, because his list is made from the record, which changes between the
    // checks.
    const auto anselm = [&] { return visit.get<HubMgr>().tasksOf(10007).at(0); };
    tell(visit, R"({"MQ_520": {"fn": 2}})"); // the King's
    EXPECT_EQ(anselm().lines, "npc_waits_10007");
    tell(visit, R"({"MQ_520": {"fn": 3}})");
    EXPECT_EQ(anselm().lines, "") << "his thanks are his own";
    visit.get<TaskMgr>().record = real;
}

TEST(Tasks, aGiverSaysFromWhichLevelOnTheStoryGoesOn)
{
    Visit visit("story_busy");
    const std::vector<NpcTask> listed = visit.get<HubMgr>().tasksOf(10004);
    ASSERT_FALSE(listed.empty());
    // The server refuses this same task to the same account as too early, so the client has to
    // name the level.
    EXPECT_EQ(listed[0].id, "MQ_710");
    EXPECT_EQ(listed[0].opensAt, 23);
}

TEST(Tasks, aRewardThatComesInABattleIsShownBeforeItsResult)
{
    Visit visit("lord60");
    TaskMgr& tasks = visit.get<TaskMgr>();
    tell(visit, R"({"BQ_40": {"fn": 2}})");
    openSparring(visit, 1);
    visit.tap("duel", 4);
    ASSERT_EQ(visit.game().scenes.getScene()->getSceneId(), "BattleScene");

    Heard heard(visit.game());
    // The state jumps from accepted to rewarded while the battle runs. Both events must still be
    // heard, and the task leaves the record at once; only the banner is held back.
    tell(visit, R"({"BQ_40": {"fn": 4}})");
    visit.ask("TestAction.grant", {{"items", {{"BS1", 2}, {"PW1", 2}}}});
    EXPECT_EQ(heard.take(), "Complete BQ_40; Over BQ_40; ");
    EXPECT_FALSE(tasks.find("BQ_40"));
    visit.wait();
    EXPECT_FALSE(visit.views().get(TaskMgr::bannerView));
    watchUntil(visit, TaskMgr::bannerView);
    // When the banner appears the result may not be there yet; it has to follow afterwards.
    EXPECT_FALSE(visit.views().get(UserBattleMgr::resultView));
    watchUntil(visit, UserBattleMgr::resultView);
}

TEST(Tasks, aRewardThatComesInABattleWhichHeLeavesIsShownInTheNextScene)
{
    Visit visit("lord60");
    tell(visit, R"({"BQ_40": {"fn": 2}})");
    openSparring(visit, 1);
    visit.tap("duel", 4);
    tell(visit, R"({"BQ_40": {"fn": 4}})");
    visit.ask("TestAction.grant", {{"items", {{"BS1", 2}, {"PW1", 2}}}});
    // He leaves before any result could bring up the banner, so the next scene has to show it, and
    // the flag that kept it waiting must be down again afterwards.
    visit.get<UserBattleMgr>().quitBattleScene();
    visit.waitFor("the banner", [&] { return visit.views().get(TaskMgr::bannerView) != nullptr; });
    EXPECT_NE(visit.game().scenes.getScene()->getSceneId(), "BattleScene");
    visit.wait(6);
    EXPECT_FALSE(visit.get<UserBattleMgr>().bShowTaskComplete);
}

}
}
