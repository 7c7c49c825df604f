#include "traveller.h"

#include "bag/model/item_mgr.h"
#include "campaign/rules/campaign.h"
#include "city/model/city_mgr.h"
#include "core/days.h"
#include "daily_task/model/daily_mgr.h"
#include "hero/model/hero_mgr.h"
#include "lord/model/lord_mgr.h"
#include "seven_day/model/seven_day_mgr.h"
#include "task/model/task_mgr.h"
#include "tower/model/tower_mgr.h"

#include <gtest/gtest.h>

namespace vq
{
namespace
{

constexpr double minute = 60, hour = 60 * minute;

// When he comes, by the server's clocks. A giant has just come each time, or is about to fall, and in the evening the
// king's gifts stand in Camelot.
constexpr std::array sittings{9 * hour, 15 * hour, 20.5 * hour};
constexpr double bedtime = 22.5 * hour; // after which he begins nothing more

// A dot that stays lit when he has done all that he can would send a player looking in vain. Those for gems and forging
// aren't among them: they also speak of pieces that he doesn't wear.
void expectNoDots(Traveller& lord)
{
    using enum RedDot;
    for (const RedDot dot : {GEM_CAN_COMPOSE, HERO_CALL, HERO_UP_STAR, LORD_EQUIP_WEAR, LORD_EQ_UP_ASCEND, LORD_MOUNT,
                             LORD_SKL_ATV, LORD_SKL_UP, REWARD_COM, REWARD_DUNGEON, REWARD_DUNGEON_BOSS,
                             REWARD_DUNGEON_DNF, REWARD_TASK, SEVEN_DAY_TASK, SEVEN_DAY_TASK_2})
        EXPECT_FALSE(lord.game().redDots.state(dot).get()) << wordsOf(dot)[std::size_t(dot)];
}

// Plays until nothing is left to do, and waits for a job that ends before he has to go.
void sit(Traveller& lord, double longest)
{
    const Clock& clock = lord.visit.device().clock;
    const double began = clock.now();
    lord.sitDown();
    while (clock.now() < began + longest) {
        const int before = lord.deedsInAll;
        for (const auto habit : {claimRewards, emptyBag, visitTavern, tendCity, growHeroes, growLord, serveGuild,
                                 meetOthers, joinFestival, goShopping, callFairies, goToWar, goOut})
            habit(lord);
        if (lord.deedsInAll != before)
            continue;
        const Town town = lord.get<CityMgr>().town();
        double next = longest;
        for (const Job& job : town.jobs())
            next = std::min(next, double(job.left(town.now) - (job.kind == JobKind::build ? town.vip.free_time : 0)));
        if (clock.now() + next >= began + longest)
            return expectNoDots(lord);
        lord.visit.pass(std::max(next, 0.0) + 2);
    }
}

// The client counts the day's and the seven days' tasks by itself, and the check of the books leaves those counts out.
void compareCounts(Traveller& lord)
{
    const auto daily = readWire<DailyTasks>(lord.visit.ask("DailyTaskAction.TaskView").at("info"), "daily tasks");
    for (const auto& [id, task] : lord.me().table<DailyTask>())
        EXPECT_EQ(lord.get<DailyTaskMgr>().today.index_arr.get(id), daily.index_arr.get(id)) << id;
    for (const int flag : sevenDayFlags) {
        const SevenDayTaskMgr::Course& course = lord.get<SevenDayTaskMgr>().course(flag);
        if (course.tasksOver || course.day == 0)
            continue;
        const auto told = readWire<SevenDayEvent>(
            lord.visit.ask("SevenTaskAction.sevenTaskView", {{"flag", flag}}).at("info"), "seven days");
        lord.visit.wait(0.5); // a raid that has just cost him medals is told on the socket
        for (const auto& [id, task] : lord.me().table<SevenDayTask>()) {
            // Beyond its goal nobody counts.
            const auto counted = [&](const SevenDayEvent& event) {
                const std::int64_t state = event.task_info.of(task);
                return task.task_ck_type == CheckType::arenaRank && state > 0 ? std::max(state, task.goal())
                                                                              : std::min(state, task.goal());
            };
            if (task.flag() == flag)
                EXPECT_EQ(counted(sevenDayEvent(lord.me(), flag)), counted(told)) << id;
        }
    }
}

std::string lastStageWon(Traveller& lord, DungeonType mode)
{
    std::string last = "-";
    for (const Chapter* chapter : chaptersOf(lord.tables(), mode))
        for (const StageRow* stage : stagesOf(lord.tables(), *chapter))
            if (boolClearStage(lord.me(), stage->id))
                last = stage->id;
    return last;
}

void writeDiary(Traveller& lord, int day)
{
    const Lord& self = lord.get<UserLordMgr>().lord;
    const TaskMgr& tasks = lord.get<TaskMgr>();
    const TowerRun& climb = lord.get<ChallengeDungeonMgr>().run.get();
    fmt::print(
        "day {}: lord {}, castle {}, power {}, stamina {}, {} {} {}, {}, {}\n   ", day, self.lv.get(),
        lord.get<CityMgr>().town().castleLv(), self.sword.get(), self.power.get(), lastStageWon(lord, DungeonType::NOR),
        lastStageWon(lord, DungeonType::ELITE), lastStageWon(lord, DungeonType::HERO),
        climb.type.empty() ? "-" : floorKey(climb.type, std::max(climb.lv, climb.max_lv)), tasks.getNowMQTaskId());
    for (const auto& [id, task] : tasks.growth)
        fmt::print(" {} {}/{}", id, task.done, task.needed);
    for (const std::string& id : favourites(lord)) {
        const Hero& hero = *lord.get<HeroMgr>().heroes.had.find(id);
        fmt::print(", {} lv {} rank {} star {}", id, hero.lv, hero.military_lv, hero.star);
    }
    fmt::print("\n    {}\n", Value(lord.deeds).dump());
    for (const auto& [currency, account] : std::exchange(lord.accounts, {}))
        if (account.spent > 0 || !account.earned.empty())
            fmt::print("    {} has {}, paid {}, earned {}\n", currency, lord.wealth().at(currency), account.spent,
                       Value(account.earned).dump());
    const auto& bag = lord.get<UserItemMgr>().bag.item_list;
    fmt::print("    in the bag {}\n", Value(Items(bag.begin(), bag.end())).dump());
    std::fflush(stdout);
}

// The books are checked whenever he leaves.
void liveDay(Traveller& lord, int day)
{
    constexpr double signingIn = 10.5; // it takes more frames on a busy machine, but he begins at the same moment
    constexpr int fewestDeeds = 10;
    const Clock& clock = lord.visit.device().clock;
    const auto today = double(dayStart(clock.now()));
    lord.deeds.clear();
    for (std::size_t sitting = 0; sitting < sittings.size(); ++sitting) {
        const int before = lord.deedsInAll;
        const double came = std::floor(clock.now() / (hour / 2)) * (hour / 2);
        lord.visit.pass(came + signingIn - clock.now());
        joinWar(lord, clock.now());
        sit(lord, before == 0 ? hour : 25 * minute);
        EXPECT_GE(lord.deedsInAll - before, fewestDeeds);
        const bool goesToBed = sitting + 1 == sittings.size();
        joinWar(lord, today + (goesToBed ? bedtime : sittings[sitting + 1] - 15 * minute));
        compareCounts(lord);
        if (goesToBed)
            writeDiary(lord, day);
        const double next = goesToBed ? secondsADay + sittings.front() : sittings[sitting + 1];
        lord.visit.comeBack(today + next - clock.now());
    }
}

bool hasArrived(Traveller& lord)
{
    return lord.get<UserLordMgr>().getLordLv() >= 30 && lord.get<CityMgr>().town().castleLv() >= 10 &&
           boolClearStage(lord.me(), "BR6_8");
}

int fromEnvironment(const char* name, int otherwise)
{
    const char* text = std::getenv(name);
    return text ? std::stoi(text) : otherwise;
}

// For tuning, ROAD_SEED gives him other luck and ROAD_DAYS has him go on after he has arrived.
TEST(LongRoad, aLordWhoBuysNothingArrivesWithinTwoWeeksAndAlwaysHasSomethingToDo)
{
    constexpr int mostDays = 14, mostDaysWithoutTask = 3;
    Traveller lord(std::uint64_t(fromEnvironment("ROAD_SEED", 1)));
    for (int day = 1, lastTask = 0; !hasArrived(lord) || day <= fromEnvironment("ROAD_DAYS", 0); ++day) {
        ASSERT_TRUE(day <= mostDays || hasArrived(lord));
        SCOPED_TRACE(fmt::format("day {}", day));
        liveDay(lord, day);
        if (lord.deeds.contains("task"))
            lastTask = day;
        EXPECT_LE(day - lastTask, mostDaysWithoutTask) << "the story and all growth tasks are stuck";
    }
    EXPECT_EQ(lord.visit.device().log.faults(), 0);
}

}
}
