/*
 * Plays battles from stored start data and holds their records and states against what is
 * expected. Start data is JSON, which a test may change before readStartData() and Battle take it;
 * mainLoop() then runs it step by step until it is over, and writeStatistics() makes the record,
 * whose replay lists the player's deeds. verification() goes from start data to the record in one
 * call. The same start data must give the same bytes, so whole records are compared as text,
 * across threads, watchers, replays and ways to write the input. Bad data must end in an error
 * that names its place.
 */
#include "places.h"
#include "sim/frozen.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <future>
#include <random>

// Whole battles, from start data to the record.

namespace vq::sim
{

static Value startOf(const std::string& name)
{
    return Value::parse(readFile(frozenData / "battles" / (name + ".json")));
}

// Goes on from wherever the battle stands, so it also finishes one half played or just writes one
// that is over. The line break matches the end of the stored files.
static std::string recordOf(Battle& battle)
{
    while (!battle.state().over)
        battle.mainLoop();
    return writeExact(writeStatistics(battle.state().statistics)) + "\n";
}

// Five battles with the records that they have given ever since: battle-verify FILE tests/sim/data/tables.
class StoredBattle : public testing::TestWithParam<const char*>
{
protected:
    const Value start = startOf(GetParam());
    const std::string record = readFile(frozenData / "battles" / fmt::format("{}.record", GetParam()));
};
// Each name stands for two files, NAME.json and NAME.record, so a new battle needs both.
INSTANTIATE_TEST_SUITE_P(All, StoredBattle, testing::Values("duel", "arena", "soldiers", "raid", "siege"));

TEST_P(StoredBattle, givesItsRecordToTheLastBit)
{
    EXPECT_EQ(verification(frozenTables(), start) + "\n", record);
}

// The eight runs share one set of tables and one start value, so verification() may only read
// them. launch::async starts each on a thread of its own instead of putting it off until get().
TEST_P(StoredBattle, isTheSameOnManyThreadsAtOnce)
{
    std::vector<std::future<std::string>> records;
    for (int i = 0; i < 8; ++i)
        records.push_back(
            std::async(std::launch::async, [this] { return verification(frozenTables(), start) + "\n"; }));
    for (auto& each : records)
        EXPECT_EQ(each.get(), record);
}

TEST_P(StoredBattle, isTheSameForWhoeverWatches)
{
    // Tries all that a display could do wrong while it is told something.
    struct Meddler : BattleObserver {
        explicit Meddler(Battle& watched) : battle(watched) {}

        // Tries to steer the battle from inside a call that the battle itself makes, a nested
        // mainLoop() among them, and then throws. None of it may show in the record.
        void dropBlood(const BattleTeam& team, int, double, HitKind) override
        {
            ++blows;
            battle.useSkill(team.teamId);
            battle.autoBattle();
            battle.releaseLord("SK9", {});
            battle.mainLoop();
            throw std::runtime_error("no picture");
        }
        Battle& battle;
        int blows = 0;
    };
    BattleObserver idle;
    Battle watched(frozenTables(), readStartData(start));
    watched.setObserver(&idle);
    EXPECT_EQ(recordOf(watched), record);

    Battle meddled(frozenTables(), readStartData(start));
    Meddler meddler(meddled);
    meddled.setObserver(&meddler);
    int faults = 0;
    // The fault reaches the caller of mainLoop(), who just calls it again. The battle must go on
    // with no blow lost or done twice.
    while (!meddled.state().over) {
        try {
            meddled.mainLoop();
        } catch (const std::runtime_error&) {
            ++faults;
        }
    }
    EXPECT_EQ(recordOf(meddled), record);
    EXPECT_GT(faults, 0);
    // One call of mainLoop() can tell several blows but throws once at most, so there may be fewer
    // faults than blows.
    EXPECT_GE(meddler.blows, faults);
}

// What battle-verify prints, errors included, and its exit status.
static std::pair<std::string, int> verify(const std::filesystem::path& file)
{
    // The paths stand in single quotes for the shell, and 2>&1 sends errors into the same pipe as
    // the record, so one reading gets both.
    const std::string command = fmt::format("'{}/bin/battle-verify' '{}' '{}' 2>&1", inBuild().string(), file.string(),
                                            (frozenData / "tables").string());
    std::FILE* const output = popen(command.c_str(), "r");
    std::string text;
    for (int c; (c = std::fgetc(output)) != EOF;)
        text += static_cast<char>(c);
    const int status = pclose(output);
    return {text, WEXITSTATUS(status)};
}

TEST(BattleVerify, printsTheRecordOrOneLineOfWhatIsWrong)
{
    EXPECT_EQ(verify(frozenData / "battles/duel.json"), std::pair(readFile(frozenData / "battles/duel.record"), 0));
    // The first file is JSON but no start data, the second is no JSON at all and the third doesn't
    // exist.
    const std::pair<const char*, const char*> cases[] = {
        {"battles/duel.record", "campList.1: is missing"}, {"../frozen.h", "parse error"}, {"none", "can't open"}};
    for (const auto& [file, reason] : cases) {
        const auto [text, status] = verify(frozenData / file);
        EXPECT_EQ(status, 2) << file;
        EXPECT_THAT(text, testing::HasSubstr(reason));
        EXPECT_EQ(std::ranges::count(text, '\n'), 1) << text;
    }
}

// A player who uses all he has at any moment, and the replay of it.
TEST(Battle, aReplayGivesTheBattleThatItReplays)
{
    Value start = startOf("raid");
    for (unsigned seed = 1; seed <= 20; ++seed) {
        start["seed"] = seed;
        // From the second seed on, start holds the replay of the battle before, which the new one
        // would play as well.
        start.erase("replay");
        std::mt19937 random(seed);
        // Gives 0 to n - 1 and must not get an n of 0, which is why an army is asked for empty()
        // before a team is picked from it.
        auto any = [&](std::size_t n) { return static_cast<int>(random() % n); };
        Battle battle(frozenTables(), readStartData(start));
        while (!battle.state().over) {
            battle.mainLoop();
            if (any(40) == 0)
                battle.autoBattle();
            if (const SeenTeams army = battle.army(1); any(20) == 0 && !army.empty()) {
                const std::string id = army[static_cast<std::size_t>(any(army.size()))]->teamId;
                // The answer of skillFindTarget() has to foretell that of useSkill(). Half of the
                // time it is only asked. The replay knows nothing of the asking, so a trace that
                // it left in the battle could part the two records.
                const bool reaches = !battle.skillFindTarget(id).empty();
                if (any(2) == 0) { // who only aims changes nothing
                    EXPECT_EQ(battle.useSkill(id), reaches);
                }
            }
            if (any(20) != 0)
                continue;
            LordTarget target;
            if (const SeenTeams army = battle.army(any(2) ? 1 : 2); any(2) && !army.empty())
                target.teamId = army[static_cast<std::size_t>(any(army.size()))]->teamId;
            else
                target.cell = Cell{any(72), any(24)};
            // Ids and targets are drawn blindly, so refusals are expected and the result isn't
            // looked at.
            battle.releaseLord(fmt::format("SK{}", 1 + any(15)), target);
        }
        const std::string record = recordOf(battle);
        ASSERT_GE(battle.state().statistics.replay.size(), 5u);
        start["replay"] = Value::parse(record)["replay"];
        EXPECT_EQ(verification(frozenTables(), start) + "\n", record) << "seed " << seed;
    }
}

// The small tables with other values in all rows of one.
static BattleTables frozenTablesWith(std::string_view changed, const Value& columns)
{
    return BattleTables([&](std::string_view name) {
        Value rows = Value::parse(readFile(frozenData / "tables" / fmt::format("{}.json", name)));
        if (name == changed)
            for (Value& row : rows)
                row.update(columns);
        return rows;
    });
}

TEST(Battle, anAimedLordSkillCoolsDownInAReplayToo)
{
    // A cost of -1 keeps energy from running short, so that cool_time alone can refuse a use. SK2
    // is taken at frame 10, refused at 11 and 313, and taken again at 314, the first step by which
    // 10 seconds have passed.
    const BattleTables tables = frozenTablesWith("skill_lord_effect", {{"cool_time", 10}, {"MP", -1}});
    Value start = startOf("raid");
    start["replay"] = Value::array();
    for (int frame : {10, 11, 313, 314})
        for (const char* id : {"SK2", "SK9"})
            start["replay"].push_back({{"frameIndex", frame}, {"lordId", id}, {"target", "CH1"}});
    Battle battle(tables, readStartData(start));
    recordOf(battle);
    std::map<std::string, std::vector<int>> uses;
    for (const BattleReplayEvent& use : battle.state().statistics.replay)
        uses[use.lordId].push_back(use.frameIndex);
    EXPECT_THAT(uses["SK2"], testing::ElementsAre(10, 314));
    EXPECT_THAT(uses["SK9"], testing::ElementsAre(10, 11, 313, 314)) << "it needs no aim";
}

TEST(Battle, aLateObserverHearsWhatRunsAndOfEachTeamOnce)
{
    struct Late : BattleObserver {
        void createTeam(const BattleTeam&) override { ++teams; }
        void addBuff(const BattleTeam&, const BuffRow& row, bool) override { buffs.push_back(row.buffId); }
        void setPause(const BattleTeam&, int, bool isFrozen) override { frozen += isFrozen; }
        int teams = 0, frozen = 0;
        std::vector<std::string> buffs;
    } late;
    Battle battle(frozenTables(), readStartData(startOf("duel")));
    battle.forceBuff("BF22");
    battle.mainLoop();
    battle.setObserver(&late);
    // A newly set observer is told at once what already stands and runs. Setting the same one
    // again tells nothing twice, so the counts stay at two teams and one buff.
    battle.setObserver(&late);
    EXPECT_EQ(late.teams, 2);
    EXPECT_THAT(late.buffs, testing::ElementsAre("BF22"));
    EXPECT_EQ(late.frozen, 13);
}

TEST(Battle, aLongKeyOverManyEntriesIsReadAtOnce)
{
    Value start = startOf("duel");
    // This makes a map with one long key over a list of 300,000 zeros, none of which is a deed.
    // Writing out the place of each entry in advance would copy the key of 2 MB 300,000 times, 600
    // GB in all.
    start["replay"] = {{std::string(2'000'000, 'k'), std::vector<int>(300'000)}};
    const std::clock_t before = std::clock();
    EXPECT_TRUE(readStartData(start).replay.empty());
    EXPECT_LT(std::clock() - before, 3 * CLOCKS_PER_SEC);
}

TEST(Battle, aLordSkillReachesTheTwinThatItIsAimedAt)
{
    Value start = startOf("raid");
    start.erase("replay");
    Battle battle(frozenTables(), readStartData(start));
    // Both teams have the same heroId, so teamId has to tell them apart. A search by hero would
    // strike the first one.
    const BattleTeam &first = *battle.army(2)[0], &twin = *battle.army(2)[2];
    ASSERT_EQ(first.heroId, twin.heroId);
    ASSERT_TRUE(battle.releaseLord("SK2", {.teamId = twin.teamId}));
    while (first.getHp() == twin.getHp() && !battle.state().over)
        battle.mainLoop();
    EXPECT_EQ(first.getHp(), 2000);
    EXPECT_LT(twin.getHp(), 2000);
}

// A display may tell all that lies under the finger.
TEST(Battle, theRecordKeepsOfATargetWhatTheSkillNeeds)
{
    const std::pair<const char*, const char*> cases[] = {
        {"SK1", R"({"p": {"x": 40, "y": 12}, "worldP": {"x": 300.5, "y": 200}})"},
        {"SK2", R"("H23")"},
        {"SK8", R"({"x": 40, "y": 15})"},
        {"SK9", "null"},
    };
    for (const auto& [id, target] : cases) {
        Battle battle(frozenTables(), readStartData(startOf("raid")));
        ASSERT_TRUE(battle.releaseLord(id, {"H23", Cell{40, 12}, Point{300.5, 200}})) << id;
        EXPECT_EQ(writeStatistics(battle.state().statistics)["replay"]["1"]["target"], Value::parse(target)) << id;
    }
}

TEST(Battle, aCheatingReplayUsesNothingThatThePlayerCouldNot)
{
    Value start = startOf("siege");
    start["replay"] = Value::array();
    // Energy is about 50 at this frame and SK9 costs 45, so the first use passes and the other 99
    // are refused. The entries after them are passed over without an error, even the bare text
    // that is no record. The new replay lists only what was done.
    for (int i = 0; i < 100; ++i)
        start["replay"].push_back({{"frameIndex", 10}, {"lordId", "SK9"}}); // 45 of 50 points of energy
    start["replay"].push_back({{"frameIndex", 10}, {"teamId", "H12"}});     // half its anger
    start["replay"].push_back({{"frameIndex", 500}, {"lordId", "SK8"}});    // no place named
    start["replay"].push_back({{"frameIndex", 5000}, {"lordId", "SK99"}});  // nobody knows it
    start["replay"].push_back("x");
    const Value replay = Value::parse(verification(frozenTables(), start))["replay"];
    EXPECT_EQ(replay, Value::parse(R"({"1": {"frameIndex": 10, "lordId": "SK9"}, "seed": 3})"));
    start["pk_type"] = static_cast<int>(BattleType::pvpArena);
    EXPECT_EQ(Value::parse(verification(frozenTables(), start))["replay"], Value::parse(R"({"seed": 3})"))
        << "no lord takes a hand in an arena";
}

TEST(Battle, timeAndEnergyRunByTheStep)
{
    Value quiet = startOf("siege");
    quiet.erase("replay");
    Battle rested(frozenTables(), readStartData(quiet));
    EXPECT_EQ(rested.state().lordEnergy, 50);
    // One point comes with the first step and then about one in 33 steps, so the 99 from 51 to 150
    // last until step 3267. 150 is the limit, which still holds at step 5400.
    std::map<int, double> energy;
    while (!rested.state().over) {
        rested.mainLoop();
        energy[rested.state().frameIndex] = rested.state().lordEnergy;
    }
    EXPECT_EQ(energy[1], 51);
    EXPECT_EQ(energy[3266], 149);
    EXPECT_EQ(energy[3267], 150);
    EXPECT_EQ(energy[5400], 150);
    EXPECT_EQ(rested.state().frameIndex, 5448);
    EXPECT_EQ(rested.state().statistics.winner, 1);
}

TEST(Battle, anEmptyCampLosesBeforeTheFirstStep)
{
    // The constructor decides such a battle without mainLoop(), and 3 - camp names the other side.
    for (int camp : {1, 2}) {
        Value start = startOf("duel");
        start["campList"][std::to_string(camp)] = Value::array();
        Battle battle(frozenTables(), readStartData(start));
        EXPECT_TRUE(battle.state().over);
        EXPECT_EQ(battle.state().frameIndex, 0);
        EXPECT_EQ(battle.state().statistics.winner, 3 - camp);
    }
}

TEST(Battle, whatTheServerLeavesOutOfAHeroComesFromTheTables)
{
    // Without property H1 has 2000 points of health, and with a property that lacks hp it has
    // 1306. Anger of 0 counts as left out and becomes 500. A buff of 0.5 is a share and makes 800
    // into 1200, while one of 50 adds points to 1000.
    const struct {
        const char* team;
        double hp, anger;
    } cases[] = {
        {R"({"heroid": "H1"})", 2000, 500},
        {R"({"heroid": "H1", "property": {"anger": 300}})", 1306, 300},
        {R"({"heroid": "H1", "property": {"anger": 0, "hp": 800}, "buff": {"hp": 0.5}})", 1200, 500},
        {R"({"heroid": "CH1", "property": [], "buff": {"hp": 50}})", 1050, 500},
    };
    for (const auto& [team, hp, anger] : cases) {
        Value start = startOf("duel");
        (start["campList"]["1"][0] = Value::parse(team)).update({{"team_pos", 1}, {"hero_pos", 0}});
        const Battle battle(frozenTables(), readStartData(start));
        EXPECT_EQ(battle.army(1)[0]->getHp(), hp) << team;
        EXPECT_EQ(battle.army(1)[0]->getAnger(), anger) << team;
    }
}

TEST(Battle, aHeroOfThePlayersLendsItsSoldiersAPartOfItself)
{
    const BattleTables tables = frozenTablesWith("hero", {{"str", 10}, {"int", 20}, {"con", 100}, {"cmd", 8}});
    Value start = startOf("duel");
    for (const char* hero : {"H7", "CH1"}) {
        // Switches the hero's part on or off. With H7 a soldier has 642 + 100 + 40 = 782 points of
        // health and 45 + 2 + 8 = 55 atkP; with CH1 it keeps the plain 642 and 45.
        const double part = hero[0] == 'H' ? 1 : 0;
        start["campList"]["1"][0] = {{"team_pos", 1},
                                     {"hero_pos", 0},
                                     {"heroid", hero},
                                     {"property", {{"lv", 3}}},
                                     {"soldier", {{"id", "S1"}, {"num", 12}}}};
        const Battle battle(tables, readStartData(start));
        const BattleTeam& team = *battle.army(1)[0];
        EXPECT_EQ(team.getHp(), part ? 20 * 100 : 1000) << hero;
        EXPECT_EQ(team.hp[0], 642 + part * (100 + 5 * 8)) << hero;
        EXPECT_EQ(team.soldier.stats.atkP, 45 + part * (0.2 * 10 + 8)) << hero;
        EXPECT_EQ(team.soldier.stats.atkM, 0 + part * (0.2 * 20 + 8)) << hero;
        EXPECT_EQ(team.soldier.stats.defP, 29 + part * (0.05 * 10 + 0.25 * 8)) << hero;
        EXPECT_EQ(team.soldier.stats.defM, 29 + part * (0.05 * 20 + 0.25 * 8)) << hero;
    }
}

TEST(Battle, aCampThatComesAsAMapJoinsByPlace)
{
    Value start = startOf("raid");
    const std::string record = verification(frozenTables(), start);
    // The keys run against the order of the list, yet the record stays the same: without a key 0
    // the teams are put in order of their places and not of their keys.
    for (Value& camp : start["campList"])
        camp = {{"4", camp[0]}, {"3", camp[1]}, {"2", camp[2]}, {"1", camp[3]}};
    EXPECT_EQ(readStartData(start).camps[0][0].teamPos, 1);
    EXPECT_EQ(verification(frozenTables(), start), record);

    // From 0 on it is the list that it stands for, whose order counts.
    Value list = start;
    for (const char* camp : {"1", "2"}) {
        const Value teams = start["campList"][camp];
        list["campList"][camp] = Value::array({teams["1"], teams["2"], teams["4"], teams["3"]});
        // Keys that start at 0 are sorted as numbers, so 10 comes after 2. Sorted as texts it
        // would come before, and the last two teams would change places.
        start["campList"][camp] = {{"0", teams["1"]}, {"1", teams["2"]}, {"10", teams["3"]}, {"2", teams["4"]}};
    }
    EXPECT_EQ(verification(frozenTables(), start), verification(frozenTables(), list));
}

// Writes numbers as texts, as servers do whose language doesn't tell the two apart.
static Value withTextsForNumbers(Value value)
{
    // Only values change, as the names of entries are texts already. Lists and records are walked
    // down to their last level.
    if (value.is_number())
        return value.dump();
    if (value.is_structured())
        for (Value& item : value)
            item = withTextsForNumbers(item);
    return value;
}

TEST(Battle, aServerMayWriteNumbersAsTextsAndIdsAsNumbers)
{
    Value start = startOf("raid");
    start["pk_type"] = 4;
    const std::string record = verification(frozenTables(), start);
    EXPECT_EQ(verification(frozenTables(), withTextsForNumbers(start)), record);

    // The number is too large for 32 bits and has to come back digit by digit as the team's id.
    start["campList"]["1"][0]["heroidu"] = 1735257600123;
    start["replay"] = {{{"frameIndex", 1000}, {"teamId", 1735257600123}}};
    EXPECT_EQ(Value::parse(verification(frozenTables(), start))["replay"]["1"]["teamId"], "1735257600123");
}

TEST(Battle, badStartDataIsRefusedWithItsPlace)
{
    const std::pair<const char*, const char*> cases[] = {
        {R"({"campList": null})", "campList.1: is missing"},
        {R"({"campList": {"2": null}})", "campList.2: is missing"},
        {R"({"campList": {"2": 7}})", "campList.2: a list, not number"},
        {R"({"campList": {"2": {"team_pos": 1}}})", "campList.2.team_pos: a record, not number"},
        {R"({"lord": [{"sword": 1}, {"sword": 2}]})", "lord: a map, not array"},
        {R"({"seed": null})", "seed: is missing"},
        {R"({"seed": "ten"})", "seed: a number, not string"},
        {R"({"pk_type": "raid"})", "pk_type: a number, not string"},
        {R"({"campList": {"1": [{"hero_pos": 0}]}})", "campList.1.0.team_pos: is missing"},
        {R"({"campList": {"1": [{"team_pos": 10, "heroid": "H1"}]}})", "campList.1, team_pos 10: a place from 1 to 9"},
        {R"({"campList": {"1": [{"team_pos": 1, "heroid": "H1"}]}})", "campList.1, team_pos 1: hero_pos from 0 to 2"},
        {R"({"campList": {"1": [{"team_pos": 1}]}})", "campList.1, team_pos 1: a hero or soldiers are needed"},
        {R"({"campList": {"1": [{"team_pos": 1, "hero_pos": 0, "heroid": "H99"}]}})",
         "campList.1, team_pos 1: there is no hero H99"},
        {R"({"campList": {"1": [{"team_pos": 1, "soldier": {"id": "S99", "num": 1}}]}})",
         "campList.1, team_pos 1: there are no soldiers S99"},
        {R"({"campList": {"1": [{"team_pos": 1, "soldier": {"id": "S1", "num": 2000000000}}]}})",
         "campList.1, team_pos 1: 1 to 15 soldiers"},
        {R"({"campList": {"1": [{"team_pos": 1, "hero_pos": 0, "heroid": "H1", "soldier": {"id": "S1", "num": 13}}]}})",
         "campList.1, team_pos 1: 1 to 12 soldiers"},
        {R"({"campList": {"1": [{"team_pos": 1, "soldier": {"id": "S1", "num": 1}}, {"team_pos": 1, "soldier": {"id": "S1", "num": 1}}]}})",
         "campList.1, team_pos 1: the place is taken"},
        {R"({"campList": {"1": [{"team_pos": 1, "hero_pos": 0, "heroid": "H1", "property": {"hp": 0}}]}})",
         "campList.1, team_pos 1: health above 0"},
        {R"({"campList": {"1": [{"team_pos": 1, "hero_pos": 0, "heroid": "H1", "property": {"atk_p": "nine"}}]}})",
         "campList.1, team_pos 1, property.atk_p: a number, not string"},
        {R"({"campList": {"1": [{"team_pos": 1, "hero_pos": 0, "heroid": "H1", "property": {"atk_p": 1e300}}]}})",
         "campList.1.0.property.atk_p: a smaller number"},
        {R"({"lord": {"1": {"sword": 1e300}}})", "lord.1.sword: a smaller number"},
        {R"({"replay": 5})", "replay: a list, not number"},
        {R"({"replay": [{"frameIndex": 1, "lordId": "SK8", "target": {"x": 1}}]})", "replay.0.target.y: is missing"},
    };
    for (const auto& [change, message] : cases) {
        Value start = startOf("duel");
        // merge_patch() removes what the patch sets to null, goes into records and replaces lists
        // whole. So a new list for camp 1 leaves camp 2 of the duel as it was. It changes start
        // itself, which is why each case reads a fresh one.
        start.merge_patch(Value::parse(change));
        try {
            verification(frozenTables(), start);
            ADD_FAILURE() << change;
        } catch (const DataError& error) {
            EXPECT_STREQ(error.what(), message) << change;
        }
    }
}

}
