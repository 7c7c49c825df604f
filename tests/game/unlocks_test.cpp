/*
 * Asks Unlocks which features are open, why others are not, what a new level opens and where the
 * icons stand. The answers come from the shipped tables together with facts, small functions
 * through which the game learns the player's level, tasks, days and so on. The tests register
 * facts that read local variables, so changing a variable changes the next answer without a
 * restart. The last test checks the tables themselves, whose rows refer to one another by name.
 */
#include "game/game_fixture.h"
#include "places.h"

namespace vq
{
namespace
{

class UnlocksTest : public GameTest
{
protected:
    UnlocksTest()
    {
        options.packs = {inSource("content")};
        // Reads the member at each question, so a test just assigns `level`.
        features.facts[Fact::lordLevel] = [this](Game&, const std::string&) { return level; };
    }
    const Unlocks& unlocks() { return game->unlocks; }

    int level = 1;
};

TEST_F(UnlocksTest, thePlayerHearsWhatIsMissingFirst)
{
    // These facts are given an owner before the start. Without one the task would count as done,
    // as a later test shows, and nothing would be missing.
    std::set<std::string> done;
    int day = 0, svip = 0;
    features.facts[Fact::taskDone] = [&](Game&, const std::string& task) { return done.contains(task) ? 1 : 0; };
    features.facts[Fact::serverDay] = [&](Game&, const std::string&) { return day; };
    features.facts[Fact::svipLevel] = [&](Game&, const std::string&) { return svip; };
    start();

    // At level 5 both the level and the task are missing, and the level is named. At 18 the level
    // is enough, and the task is what remains.
    level = 5;
    EXPECT_EQ(unlocks().whyLocked("MOUNT"), tr("unlock_condition", tr("copy_lordUnlock", 6)));
    level = 18;
    EXPECT_EQ(unlocks().whyLocked("MOUNT"), tr("unlock_task", tr("task_name_MQ_180")));
    // boolUnlock also shows the reason to the player, while whyLocked merely returns it: the calls
    // above have left no message.
    EXPECT_FALSE(unlocks().boolUnlock("MOUNT"));
    EXPECT_EQ(took(), "msg " + tr("unlock_task", tr("task_name_MQ_180")) + "; ");
    done = {"MQ_180"};
    EXPECT_TRUE(unlocks().boolUnlock("MOUNT"));
    EXPECT_EQ(took(), "");

    EXPECT_EQ(unlocks().whyLocked("STONESTORE"), tr("unlock_day", 4));
    day = 4;
    EXPECT_EQ(unlocks().whyLocked("STONESTORE"), "");

    // Announced is not open yet, whatever the level.
    level = 100;
    EXPECT_EQ(unlocks().whyLocked("BOX_WAR"), tr("word_funnOpen"));
    // A name that isn't in the table gets the same answer as one that is only announced, not an
    // error.
    EXPECT_EQ(unlocks().whyLocked("no such feature"), tr("word_funnOpen"));

    level = 1;
    EXPECT_NE(unlocks().whyLocked("FASHION"), "");
    svip = 4;
    EXPECT_EQ(unlocks().whyLocked("FASHION"), "") << "favoured players don't wait for the level";

    // Here svip is still 4 and the level 1: the favour that opens FASHION does not lift the level
    // for a purchase.
    EXPECT_EQ(unlocks().whyNotForSale("78"), tr("buy_78_tips", 58));
    level = 58;
    EXPECT_EQ(unlocks().whyNotForSale("78"), "");
}

TEST_F(UnlocksTest, aBuildingMayBeMissing)
{
    // The pack that is added last brings its own row for FORGE. Its level of 1 is met from the
    // start, so the building alone decides: level 2 is short of the 3 it needs.
    folder.write("tables/f_funtion_unlock_mb.json",
                 R"({"FORGE": {"lord_lv": 1, "open": 1, "need_build": "B5", "build_lv": 3}})");
    options.packs.push_back(folder.path());
    int built = 2;
    features.facts[Fact::buildingLevel] = [&](Game&, const std::string& kind) { return kind == "B5" ? built : 0; };
    start();
    EXPECT_EQ(unlocks().whyLocked("FORGE"), tr("unlock_condition", tr("unlock_build", tr("build_name_B5"), 3)));
    built = 3;
    EXPECT_EQ(unlocks().whyLocked("FORGE"), "");
}

TEST_F(UnlocksTest, aFactWithoutAnOwnerCountsAsReachedButFavoursNobody)
{
    start();
    level = 18;
    // Nobody answers for the task here, so level 18 is enough for MOUNT. The other way round, an
    // unanswered svip must not count as reached, or FASHION would be open to everyone.
    EXPECT_EQ(unlocks().whyLocked("MOUNT"), "");
    level = 13;
    EXPECT_NE(unlocks().whyLocked("FASHION"), "");
}

TEST_F(UnlocksTest, aRiseOfTheLevelAnnouncesWhatItOpens)
{
    start();
    // The new level comes first, then the old one. The answer is what opens on the way from 9 to
    // 10, not everything open at 10.
    EXPECT_EQ(unlocks().getUnlockItem(10, 9), std::vector<std::string>({"ACTIVITY", "ARENA"}));
    const auto several = unlocks().getUnlockItem(8, 4);
    EXPECT_EQ(several.front(), "CHAT");
    EXPECT_TRUE(std::ranges::find(several, "SEVENDAY") != several.end());
    EXPECT_TRUE(std::ranges::find(several, "POWERGIVING") == several.end()) << "it isn't worth a word";
    EXPECT_EQ(unlocks().getUnlockItem(15, 14), std::vector<std::string>({"ISRES"}));
    // From 0 to 200 takes in whatever a rise of the level can announce, so each of these names is
    // checked for a route of the same name.
    for (const std::string& feature : unlocks().getUnlockItem(200, 0)) {
        EXPECT_TRUE(device->tables.get<Route>().find(feature)) << feature << " can't be announced without its way";
        EXPECT_NE(feature, "BOX_WAR") << "what is only announced doesn't open";
    }
    EXPECT_NE(unlocks().getUnlockItemByTaskId("MQ_180"), "");
    // An empty id must not match the rows that ask for no task.
    EXPECT_EQ(unlocks().getUnlockItemByTaskId(""), "");
}

TEST_F(UnlocksTest, everyIconHasItsPlaceFromTheStart)
{
    start();
    using Place = std::pair<IconBar, int>;
    // The number is the place in the bar, counted from 1: HERO is also the second name in the
    // bottom list below.
    EXPECT_EQ(unlocks().getIconPosWeight("HERO"), Place(IconBar::bottom, 2));
    EXPECT_EQ(unlocks().getIconPosWeight("SET"), Place(IconBar::bottomMore, 1)) << "the bar is full before it";
    // GEM is one of the things behind STRENGTHEN, as getStrengthenItem shows, so it shares that
    // icon's place.
    EXPECT_EQ(unlocks().getIconPosWeight("GEM"), unlocks().getIconPosWeight("STRENGTHEN"));

    EXPECT_EQ(unlocks().getKeyByDirection(IconBar::bottom, "CityScene"),
              std::vector<std::string>({"LORD", "HERO", "PACK", "FORMATION", "UNION"}));
    EXPECT_EQ(unlocks().getKeyByDirection(IconBar::right, "CityScene"),
              std::vector<std::string>({"TASK", "BARRIERALL", "ACTIVITY"}));
    EXPECT_EQ(unlocks().getKeyByDirection(IconBar::right, "ResIslandScene").front(), "ISREWARD");
    EXPECT_EQ(unlocks().getStrengthenItem(),
              std::vector<std::string>({"INTENSIFY", "ADVANCE", "MOUNT", "FASHION", "GEM", "ELF"}));
    EXPECT_EQ(unlocks().getActivitySetsIcon().front(), "LODIN");
}

TEST_F(UnlocksTest, theCityStandsInForAHubThatIsNotHereYet)
{
    // While the pack is missing, the hub shows the icons of the city. Once it is here its own bar
    // counts, even though that is empty on the left.
    int here = 0;
    features.facts[Fact::packHere] = [&](Game&, const std::string&) { return here; };
    start();
    EXPECT_EQ(unlocks().getKeyByDirection(IconBar::left, "MiniCamelotScene"),
              unlocks().getKeyByDirection(IconBar::left, "CityScene"));
    here = 1;
    EXPECT_TRUE(unlocks().getKeyByDirection(IconBar::left, "MiniCamelotScene").empty());
    EXPECT_EQ(unlocks().getKeyByDirection(IconBar::left, "CamelotScene"), std::vector<std::string>({"STRENGTHEN"}));
}

// Every name in the tables leads somewhere: a misspelt one would show only when a player taps it.
TEST_F(UnlocksTest, theTablesHoldTogether)
{
    start();
    for (const auto& [key, row] : device->tables.get<FunctionUnlock>()) {
        EXPECT_TRUE(device->language.hasKey(row.name)) << key;
        // An empty reference means that there is none and is allowed; one that is filled in must
        // name an existing row. The same holds for the routes below.
        EXPECT_TRUE(row.farther_entrance.empty() || device->tables.get<FunctionUnlock>().find(row.farther_entrance))
            << key;
    }
    for (const auto& [key, route] : device->tables.get<Route>()) {
        EXPECT_TRUE(route.to.empty() || device->tables.get<Route>().find(route.to)) << key;
        EXPECT_TRUE(route.unlock.empty() || device->tables.get<FunctionUnlock>().find(route.unlock)) << key;
        EXPECT_TRUE(route.buy.empty() || device->tables.get<BuyUnlock>().find(route.buy)) << key;
    }
}

}
}
