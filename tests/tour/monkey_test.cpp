#include "monkey.h"
#include "rival.h"

#include "guide/model/guide_mgr.h"
#include "tour/rewording.h"

#include <gmock/gmock.h>

#include <fstream>
#include <iterator>

// MONKEY_SEED and MONKEY_TOUCHES give another or a longer run, MONKEY_ACCOUNT another prepared account than that which
// the seed chooses. With MONKEY_TALKS he tells each touch as he makes it, for a run that breaks down. MONKEY_DIARY is a
// file in which he remembers over many runs where he has been; he then goes where he hasn't, and tells what is left.

namespace vq
{
namespace
{

std::string fromShell(const char* name, const char* otherwise)
{
    const char* given = std::getenv(name);
    return given ? given : otherwise;
}

unsigned seed()
{
    return unsigned(std::stoul(fromShell("MONKEY_SEED", "1")));
}

// One that shows something else than its condition says has missed a change.
void expectTrueRedDots(Visit& visit)
{
    visit.wait(0.1);
    Game& game = visit.game();
    game.redDots.update(); // the last frame may have brought news after it had asked them
    for (const RedDotRow& row : game.device.features.redDots) {
        const Value answer = row.condition(game); // one for a single thing, or a map
        for (const auto& [name, state] : answer.items())
            EXPECT_EQ(game.redDots.state(row.id, name.empty() ? row.extId : name),
                      state == true || state == 1 || state == "1")
                << wordsOf(row.id)[std::size_t(row.id)] << ' ' << name;
    }
}

// Windows for which there is no way yet but the tour's.
const std::set<std::string> unopened{"app.Activity.view.ActivityMainView",
                                     "app.Activity.view.ActivityMonthCardView",
                                     "app.View.Camelot.CamelotRecieveTaskView",
                                     "app.View.Camelot.CamelotTalkView",
                                     "app.View.Camelot.CamelotTaskView",
                                     "app.View.EscortTreasure.ChooseBoxView",
                                     "app.View.Guild.GuildAssInsView",
                                     "app.View.Guild.GuildGoodsView",
                                     "app.View.Guild.GuildJoinInsView",
                                     "app.View.Guild.GuildPostView",
                                     "app.View.Guild.GuildTipsView",
                                     "app.View.resIsland.IslandAttackedView",
                                     "app.View.resIsland.RankRewardView",
                                     "app.View.setting.SettingView",
                                     "app.communicateUI.QuickTaskLordView",
                                     "app.dungeon.view.DungeonDailyRewardView",
                                     "app.dungeon.view.DungeonTargetRewardView",
                                     "app.hero.view.HeroMilitaryUpgradeResult",
                                     "app.loginStory.HeroSelectView",
                                     "app.vip.view.VipMainView"};

// Where he has been in earlier runs.
std::set<std::string> readDiary()
{
    std::ifstream diary(fromShell("MONKEY_DIARY", ""));
    return {std::istream_iterator<std::string>(diary), {}};
}

// A way to somewhere that he doesn't know yet, or when there is none, to anywhere. Each is taken once; it may be closed
// to him.
std::string nextWay(Visit& visit, const std::set<std::string>& known, std::set<std::string>& taken)
{
    std::vector<std::string> ways, fresh;
    for (const auto& [name, route] : visit.device().tables.get<Route>()) {
        if (!route.to.empty() || name.starts_with("back_to_") || taken.contains(name) ||
            !visit.game().routes.leadsAnywhere(name))
            continue;
        ways.push_back(name);
        if (!known.contains(route.target.empty() ? route.scene : route.target))
            fresh.push_back(name);
    }
    const std::vector<std::string>& open = fresh.empty() ? ways : fresh;
    if (open.empty())
        return "main_city";
    return *taken.insert(open.at((seed() + taken.size()) * 7 % open.size())).first;
}

// In rounds. Every second time he falls asleep over whatever is open, and a new day begins. After each round the books
// must agree, the red dots be right and the city be within reach; then some time passes, so that jobs end. The next one
// begins at a place to which chance alone seldom leads. Meanwhile another lord attacks him again and again.
void letLoose(Visit& visit, Rival* rival = nullptr, const char* usually = "1000")
{
    constexpr int round = 500, truce = 60;
    constexpr double night = 14 * 3600;
    const int touches = std::stoi(fromShell("MONKEY_TOUCHES", usually));
    // He piles up windows as no player does, and their pictures may take more room: that isn't watched where somebody
    // plays beside him.
    Owner beside;
    visit.passed.bind(beside, [](double) {});
    Monkey monkey(visit, seed());
    Device& device = visit.device();
    const auto known = [&, before = readDiary()] {
        std::set<std::string> all = before;
        all.insert(monkey.seen().begin(), monkey.seen().end());
        return all;
    };
    std::set<std::string> waysTaken;
    int faults = device.log.faults();
    const auto expectNoFault = [&](int done) {
        if (std::exchange(faults, device.log.faults()) != device.log.faults())
            ADD_FAILURE() << "an error at touch " << done << ", after\n" << monkey.trail();
    };
    for (int done = 1; done <= touches; ++done) {
        monkey.touch();
        if (rival && done % truce == 0)
            rival->strike();
        expectNoFault(done);
        if (done % round != 0 && done != touches)
            continue;
        if (done % (2 * round) == 0 && !visit.get<GuideMgr>().leads())
            visit.pass(night);
        monkey.calmDown();
        visit.checkBooks();
        ASSERT_TRUE(monkey.goHome()) << "no way to the city at touch " << done << ", after\n" << monkey.trail();
        visit.pass(done % (10 * round) == 0 ? 3600 : 120);
        expectTrueRedDots(visit);
        if (!visit.get<GuideMgr>().leads())
            visit.game().routes.goTo(nextWay(visit, known(), waysTaken));
        expectNoFault(done);
    }
    monkey.calmDown();
    EXPECT_THAT(device.pictures->missing(), testing::IsEmpty());
    EXPECT_THAT(device.language.missing(), testing::IsEmpty());
    EXPECT_THAT(device.music.missing(), testing::IsEmpty());
    if (rival)
        fmt::print("{} battles with his rival\n", rival->blows());
    std::set<std::string> unseen = monkey.world();
    std::erase_if(unseen,
                  [all = known()](const auto& place) { return all.contains(place) || unopened.contains(place); });
    fmt::print("{} touches\nplaces: {}\nnever seen: {}\nactions: {}\n", touches, fmt::join(monkey.seen(), " "),
               fmt::join(unseen, " "), fmt::join(monkey.asked(), " "));
    std::ofstream(fromShell("MONKEY_DIARY", "/dev/null"), std::ios::app)
        << fmt::to_string(fmt::join(monkey.seen(), "\n")) << '\n';
}

TEST(Monkey, doesNoHarmToANewAccount)
{
    Visit visit;
    letLoose(visit);
}

TEST(Monkey, doesNoHarmToARichAccount)
{
    // Each opens other things.
    constexpr std::array accounts{"gladiator",      "climber",     "campaigner",    "guildLeader",  "islandVeteran",
                                  "traveller",      "peer",        "rider",         "fairgoer",     "jeweller",
                                  "fairyFriend",    "city_busy",   "warLeader",     "collector",    "dandy",
                                  "islandAlly",     "lordSmith",   "city_young",    "veteran",      "patron",
                                  "masterRider",    "highestPeer", "homecomer",     "wellDressed",  "conqueror",
                                  "tactician",      "fairyHouse",  "champion",      "lord60",       "fairgoer_late",
                                  "fairgoer_week2", "boxFinder",   "boxHunter",     "story_novice", "story_side",
                                  "story_castle",   "day3",        "day8",          "guildLife",    "guildGifts",
                                  "manufacturer",   "shopper",     "bargainHunter", "vipGuest",     "worn_army",
                                  "regular",        "islander",    "firstRider",    "pioneer",      "coinCollector"};
    Visit visit(Visit::Options{});
    visit.configure({{"PEERAGE", true}, {"OPEN_LOCAL_PUSH_NOTICE", true}});
    const std::string account = fromShell("MONKEY_ACCOUNT", accounts.at(seed() % accounts.size()));
    visit.enter(account);
    Rival rival(visit, account);
    letLoose(visit, &rival);
}

const std::map<Visit::Manner, const char*> mannerNames{
    {Visit::Manner::wordy, "wordy"}, {Visit::Manner::terse, "terse"}, {Visit::Manner::strict, "strict"}};

class AnotherServer : public testing::TestWithParam<Visit::Manner>
{
};

// Wherever a route leads, nothing goes wrong.
void followAllRoutes(Visit& visit)
{
    const Log& log = visit.device().log;
    for (const auto& [key, route] : visit.device().tables.get<Route>()) {
        const int before = log.faults();
        visit.game().routes.goTo(key);
        visit.wait(0.5);
        visit.views().closeAll();
        if (visit.game().scenes.getScene()->getSceneId() != User::cityScene) {
            visit.game().user.enterCityScene();
            visit.wait(2);
        }
        EXPECT_EQ(log.faults(), before) << key;
        ASSERT_FALSE(visit.game().over()) << key;
    }
}

TEST_P(AnotherServer, leadsEverywhereAndDoesNoHarm)
{
    Visit visit(Visit::Options{.manner = GetParam()});
    visit.enter(fromShell("MONKEY_ACCOUNT", "lord60"));
    followAllRoutes(visit);
    letLoose(visit, nullptr, "300");
}

INSTANTIATE_TEST_SUITE_P(, AnotherServer,
                         testing::Values(Visit::Manner::wordy, Visit::Manner::terse, Visit::Manner::strict),
                         [](const auto& each) { return mannerNames.at(each.param); });

TEST(NewerServer, mayHaveWhatTheTablesOfThisClientDoNotKnow)
{
    Visit visit(Visit::Options{});
    UnsteadyLine::of(visit.device()).accent = Rewording(Visit::Manner::wordy, true).ofReplies(visit.server());
    visit.enter(fromShell("MONKEY_ACCOUNT", "lord60"));
    followAllRoutes(visit);
}

TEST(Monkey, doesNoHarmToTheFirstHour)
{
    Visit visit(Visit::Options{.firstHour = true});
    visit.enter();
    letLoose(visit);
}

}
}
