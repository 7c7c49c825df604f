/*
 * Plays the story against a test server through bare requests and checks what it pays, counts and
 * refuses. A player accepts a task, does the deed and hands the task in, while the states that
 * come with the replies are gathered and compared with the expected steps. The first test plays
 * two long stretches in a fixed order, since later tasks use the buildings, soldiers and equipment
 * of earlier ones. The last two tests leave the tasks and check which features are shut by level
 * or by a table.
 */
#include "core/table_files.h"
#include "serverlib/test_server.h"
#include "task/rules/measures.h"
#include "vip/rules/vip.h"

#include <gtest/gtest.h>

namespace vq
{
namespace
{

// Plays tasks without a screen, and knows their states only from what the replies tell.
class Errands : public TestPlayer
{
public:
    using TestPlayer::TestPlayer;

    // Sends a request that has to succeed. The task states in the reply are merged into told by
    // id: a newer state replaces the whole older one, and tasks that the reply doesn't name keep
    // what was last told of them.
    Value must(const std::string& action, Params params = {})
    {
        const Value reply = call(action, params);
        EXPECT_EQ(reply["msg"], "success") << action << ' ' << Value(params);
        told.update(reply["info"].value("task", Value::object()));
        return reply["info"];
    }
    // The type is derived from the id, so a request made with this can't have a type that
    // contradicts its task. A test that wants such a contradiction has to write the parameters
    // itself.
    static Params of(const std::string& id) { return {{"id", id}, {"type", std::to_string(int(getTaskAtt(id)))}}; }
    Value accept(const std::string& id) { return must("TaskAction.acceptTask", of(id)); }
    Value handIn(const std::string& id) { return must("TaskAction.getTaskReward", of(id)); }
    // Goes past must, because a refusal is the expected outcome here; told stays as it was.
    std::string refusal(const char* action, const std::string& id) { return call(action, of(id))["msg"]; }

    // Takes a task through its steps: 2 after acceptance, 3 once the work is done, then the
    // reward. The attempt to hand it in too early must be refused. The work has to send its
    // requests through must, or told would still hold the 2 from the acceptance.
    void task(const std::string& id, FunctionRef<void()> work)
    {
        EXPECT_EQ(accept(id)["fn"], 2) << id;
        EXPECT_EQ(refusal("TaskAction.getTaskReward", id), "task_not_complete") << id;
        work();
        EXPECT_EQ(told[id]["fn"], 3) << id;
        handIn(id);
    }
    // For tasks that ask for no deed: they are complete, at 3, with the very reply to the
    // acceptance.
    void talk(const std::string& id)
    {
        EXPECT_EQ(accept(id)["fn"], 3) << id;
        handIn(id);
    }
    void win(const std::string& stage) { must("TestAction.note", {{"deed", "stage"}, {"what", stage}}); }
    void battle(const std::string& id, const std::string& stage)
    {
        task(id, [&] { win(stage); });
    }
    // Time passes on the server first; the request after it is an ordinary one, and its reply can
    // tell of tasks that were completed meanwhile.
    void pass(int seconds)
    {
        must("TestAction.pass", {{"seconds", std::to_string(seconds)}});
        must("UserAction.getUserSoldier");
    }
    void build(const char* kind, const char* slot)
    {
        must("BuildingAction.add", {{"build_id", kind}, {"index", slot}});
        pass(10);
    }
    void raise(const char* slot)
    {
        must("BuildingAction.buildingUpgrade", {{"build_idu", slot}});
        pass(300);
    }
    // Trains in slot 41, so the barracks of MQ_50 must stand there already. It doesn't wait for
    // the soldiers: MQ_51 is complete with the order, and MQ_60 lets ten seconds pass and fetches
    // them.
    void drill(const char* count)
    {
        must("BuildingAction.trainSoldier", {{"build_idu", "41"}, {"soldier_id", "S1"}, {"num_soldier", count}});
    }
    // Asks the server for all the tasks it holds now, whereas told is only the sum of what single
    // replies mentioned.
    Value held() { return must("IndexAction.run")["task_data"]; }

    Value told = Value::object();
};

void playUntilHub(Errands& lord)
{
    lord.task("MQ_10", [&] { lord.build("B11", "73"); });
    lord.task("MQ_20", [&] { lord.must("FeedAction.lottery", {{"type", "1"}}); });
    lord.battle("MQ_30", "BR1_1");
    lord.task("MQ_40", [&] { lord.must("HeroAction.militarySetAll", {{"hero_idu", "H1"}}); });
    lord.task("MQ_50", [&] { lord.build("B7", "41"); });
    lord.task("MQ_51", [&] { lord.drill("2"); });
    lord.task("MQ_60", [&] {
        lord.pass(10);
        lord.must("BuildingAction.finishTrain", {{"build_idu", "41"}});
    });
    lord.battle("MQ_70", "BR1_2");
    lord.task("MQ_71", [&] { lord.must("FeedAction.lottery", {{"type", "3"}}); });
    // Slot 73 is where MQ_10 had B11 built, so the harvest depends on that first task.
    lord.task("MQ_72", [&] { lord.must("BuildingAction.win", {{"build_list", "[73]"}}); });
    lord.battle("MQ_80", "BR1_3");
}

void playUntilCastle(Errands& lord)
{
    lord.talk("MQ_90");
    lord.task("MQ_110", [&] {
        lord.must("HeroAction.militarySetAll", {{"hero_idu", "H1"}});
        lord.must("HeroAction.militaryUpgrade", {{"hero_idu", "H1"}});
    });
    lord.battle("MQ_120", "BR1_4");
    // These three are handed in without being accepted. The reward of the last one holds the piece
    // of equipment that MQ_170 puts on, and its key is known only from this reply.
    lord.handIn("MQ_150");
    lord.handIn("MQ_160");
    const std::string sword = lord.handIn("MQ_161")["equip_list"].begin().key();
    lord.task("MQ_170", [&] { lord.must("LordAction.setLordEquip", {{"equip_idu", sword}}); });
    lord.battle("MQ_171", "BR2_1");
    lord.battle("MQ_172", "BR2_2");
    lord.battle("MQ_180", "BR2_3");
    lord.task("MQ_190", [&] {
        lord.drill("12");
        lord.must("TestAction.note", {{"deed", "drill"}, {"what", "S5"}, {"times", "8"}}); // from the same barracks
    });
    lord.battle("MQ_200", "BR2_4");
    lord.talk("MQ_201");
}

TEST(TaskServer, aNewLordPaysHisWayToTheThirdChapterWithTheRewardsAlone)
{
    TestServer server;
    Errands lord(server);
    playUntilHub(lord);
    playUntilCastle(lord);
    // The work of this main task consists of growth tasks. GD_20 is refused before the building
    // starts and paid after it, so the steps between must have made the difference. Nothing is
    // granted from outside on the whole way: if the rewards didn't cover a cost, must would report
    // the refused request.
    lord.task("MQ_203", [&] {
        lord.handIn("GD_10");
        EXPECT_EQ(lord.refusal("TaskAction.getTaskReward", "GD_20"), "task_not_complete");
        lord.raise("1");
        lord.build("B3", "69");
        lord.build("B8", "42");
        lord.build("B18", "20");
        lord.raise("69");
        for (const char* id : {"GD_30", "GD_20", "GD_40", "GD_50", "GD_60", "GD_70"})
            lord.handIn(id);
        lord.raise("1");
    });
    const Value held = lord.held();
    EXPECT_EQ(held["main_task"], Value::parse(R"({"MQ_210": {"fn": 1, "params": [{"BR3_1": 0}]}})"));
    EXPECT_EQ(held["grow_task"], Value::parse(R"({"GD_80": 1, "GD_90": 1, "GD_100": 1, "GD_110": 1})"));
    EXPECT_TRUE(held["branch_task"].contains("BQ_30"));

    // It is done in the arena; then all its followers come, and the reply tells of those that don't come by themselves.
    lord.task("BQ_30", [&] { lord.must("TestAction.note", {{"deed", "arena"}, {"what", "win"}}); });
    EXPECT_EQ(lord.held()["branch_task"].size(), 8);
    EXPECT_FALSE(lord.told.contains("BQ_40"));
    EXPECT_EQ(lord.told["BQ_200"]["fn"], 1);
}

TEST(TaskServer, aSideTaskCountsOnlyWhatIsDoneAfterItWasAccepted)
{
    TestServer server;
    Errands lord(server, "story_busy");
    // This win comes before the acceptance. If it counted, the first win after it would make 2
    // instead of the 1 expected below.
    lord.win("BR1_2");
    lord.task("BQ_80", [&] {
        lord.win("BR1_2");
        EXPECT_EQ(lord.told["BQ_80"], Value::parse(R"({"fn": 2, "params": [{"BR1_2": 1}]})"));
        lord.win("BR1_3");
        lord.win("BR1_2");
    });
}

TEST(TaskServer, nothingIsGivenOutOfTurn)
{
    TestServer server;
    Errands lord(server, "story_busy");
    constexpr auto accept = "TaskAction.acceptTask", handIn = "TaskAction.getTaskReward";
    // Handed in once with success, so that the second attempt among the cases shows that a reward
    // isn't paid twice.
    lord.handIn("BQ_140");
    const std::tuple<const char*, const char*, const char*> cases[] = {
        {accept, "MQ_710", "task_too_early"},    {accept, "MQ_10", "task_not_offered"},
        {accept, "BQ_40", "task_not_offered"},   {accept, "GD_60", "task_not_offered"},
        {handIn, "BQ_140", "task_not_complete"}, {handIn, "BQ_80", "task_not_complete"},
        {handIn, "GD_10", "task_not_complete"},  {handIn, "MQ_11", badRequest},
    };
    for (const auto& [action, id, msg] : cases)
        EXPECT_EQ(lord.refusal(action, id), msg) << action << ' ' << id;
    // The type is written by hand here instead of coming from of, and the server must notice that
    // it doesn't fit the id.
    EXPECT_EQ(lord.call(handIn, {{"id", "GD_70"}, {"type", "1"}})["msg"], badRequest);
}

// The client shows no way to any of these before, but a server can't rely on that.
TEST(Features, areShutBelowTheirLevelWhateverALordCanPay)
{
    TestServer server;
    server.extend([](server::Actions& actions) {
        actions.prepared("favourite", [](server::Call& call) { call.mine<Vip>().svip_lv = 4; });
    });
    for (const char* account : {"recruit", "favourite"}) {
        TestPlayer child(server, account);
        // With plenty of goods in the bag, a refusal can't be put down to the price; what is left
        // is the level.
        child.call("TestAction.grant", {{"items", R"({"FS4":5000,"SUIT2_1":90,"SUIT2_2":90,"SUIT2_3":90})"}});
        // The first refresh is allowed and yields a real affair, whose key the refused acceptance
        // below needs.
        const Value affair = child.call("TaskAction.refreshInterior", {{"type", "1"}})["info"]["interior"];
        const auto refusal = [&](const char* action, const TestPlayer::Params& params) {
            return child.call(action, params).at("msg").get<std::string>();
        };
        // Some VIPs dress as they like from their first day.
        EXPECT_EQ(refusal("LordAction.buyLordFashion", {{"fashion_id", "1102"}}),
                  account == std::string("favourite") ? "success" : "lord_too_low");
        EXPECT_EQ(refusal("LordAction.activePokedex", {{"suit", "suit_2"}, {"part", "2001"}}), "lord_too_low");
        EXPECT_EQ(refusal("TaskAction.acceptInterior", {{"idu", affair.begin().key()}}), "lord_too_low");
        EXPECT_EQ(refusal("TaskAction.refreshInterior", {{"type", "2"}}), "lord_too_low");
        EXPECT_EQ(refusal("DailyTaskAction.getDailyTaskReward", {{"index", "DQ_5"}}), "lord_too_low");
    }
}

// What a table closes is closed on both sides.
TEST(Features, thatAreOnlyAnnouncedAreShutForEverybody)
{
    TestServer server;
    server.extend([](server::Actions& actions) {
        actions.on("TestAction.open", [](server::Call& call) {
            for (const char* feature : {"GEM", "BOX_WAR", "no such feature"})
                call.answer({{feature, isFeatureOpen(call, feature)}});
        });
    });
    // A lord of high level, so that a closed feature isn't just one he is too low for. A name that
    // no table knows must count as closed too.
    TestPlayer lord(server, "lord60");
    EXPECT_EQ(lord.call("TestAction.open")["info"],
              (Value{{"GEM", true}, {"BOX_WAR", false}, {"no such feature", false}}));
}

}
}
