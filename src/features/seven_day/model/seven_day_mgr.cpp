/*
 * Keeps the time and the task progress of both events. The seconds left that the login tells
 * become moments on the server's clock, and the full answer to ask sets them anew and starts
 * followTime, which updates both courses and sets a timer for the next change of day. What the
 * player does arrives in doCheckTaskMatch, which works out new task states and writes them in one
 * change. Whether an event exists, its day and what can be claimed all follow from the courses, so
 * setTimes has to come before anything that reads them.
 */
#include "seven_day/model/seven_day_mgr.h"

#include "bag/model/gained.h"
#include "core/time_text.h"
#include "daily_task/model/task_checks.h"
#include "expedition/model/expedition_mgr.h"
#include "game/plot_event.h"
#include "guild/model/boss_mgr.h"
#include "guild/model/tech_mgr.h"
#include "lord/model/lord_mgr.h"
#include "overlay/model/ui_mgr.h"
#include "tower/model/tower_mgr.h"

namespace vq
{

namespace
{

constexpr double untilAskedAgain = 60;

}

// clang-format off
SevenDayTaskMgr::SevenDayTaskMgr(Game& its)
    : ModuleBase(its),
      getReward(*this, {.done = [this](auto& order, auto&) {
          showRewards(game, {game.books.table<SevenDayTask>().at(order.rowKey()).reward});
      }, .refused = [this](auto& order, const ServerReply& reply) {
          showRefusal(game, reply.msg);
          ask(order.flag); // the server has counted otherwise
      }}),
      getBoxReward(*this, {.done = [this](auto& box, auto&) { showRewards(game, {sevenDayBox(game.books, box).reward}); }}),
      snapSale(*this, {.done = [this](auto& order, auto&) {
          showRewards(game, {game.books.table<SevenDaySale>().at(order.rowKey()).item});
      }})
// clang-format on
{
    keepLater(first_);
    keepLater(second_);
    game.get<TaskCheckMgr>().checked.bind(*this, [this](const TaskCheckRecord& it) { doCheckTaskMatch(it); });
    // A rise in power is announced only when its window has closed.
    game.get<UserLordMgr>().lord.sword.bindWrites(*this, [this](auto) { doCheckTaskMatch({CheckType::power}); });
    // A payment can move the tasks and points of either event, so the server is asked for the
    // state of each that exists.
    game.events.addTaskListener(*this, "PAYMENT_SUCCESS", [this](const TaskEvent&) { askForThoseThatExist(); });
}

const SevenDayEvent& SevenDayTaskMgr::event(int flag) const
{
    // Any flag but 1 gives the second event. The cast gives both branches their common base,
    // without which the two unrelated types wouldn't fit into one expression.
    return flag == 1 ? static_cast<const SevenDayEvent&>(first_) : second_;
}

// The sign-in waits for one event only. If there are two, the other is asked for in the city.
void SevenDayTaskMgr::onLogin(const LoginBlocks& login, Hold hold)
{
    setTimes(1, readWire<SevenDayEvent>(login.block(FirstSevenDays::block), FirstSevenDays::block), login.time);
    setTimes(2, readWire<SevenDayEvent>(login.block(SecondSevenDays::block), SecondSevenDays::block), login.time);
    // Relies on both calls of setTimes above, because exists compares the closing moments that
    // they set. If neither event exists, the second is still asked for and takes the hold along.
    ask(exists(1) ? 1 : 2, std::move(hold));
    if (exists(1) && exists(2))
        game.events.addTaskListener(*this, PlotEvent::EnterCity, [this](const TaskEvent& entry) {
            entry.removeMe();
            ask(2);
        });
}

void SevenDayTaskMgr::ask(int flag, Hold waiting)
{
    // The callback never uses waiting, but its copy lives as long as the callback does.
    const auto told = [this, flag, waiting](const NoAnswer&) {
        setTimes(flag, event(flag), static_cast<double>(game.books.now()));
        followTime();
    };
    // An event doesn't show before the server has told of it, so after a refusal it is asked for again.
    const auto refused = [this, flag] {
        game.timers.performWithDelay(
            *this,
            [this, flag] {
                // By then an answer may have come by another way, such as after a payment. The day
                // is no longer 0 in that case and nothing more is asked.
                if (exists(flag) && course(flag).day == 0)
                    ask(flag);
            },
            untilAskedAgain);
    };
    if (flag == 1)
        viewFirst_({flag}, *this, told, refused);
    else
        viewSecond_({flag}, *this, told, refused);
}

void SevenDayTaskMgr::askForThoseThatExist()
{
    for (const int flag : sevenDayFlags)
        if (exists(flag))
            ask(flag);
}

// The told times are durations, so when has to be the moment for which they held: 100 seconds told
// at 5000 end at 5100. The day and tasksOver stay as they are until update runs.
void SevenDayTaskMgr::setTimes(int flag, const SevenDayEvent& told, double when)
{
    courseOf(flag).tasksEnd = when + static_cast<double>(told.reside_time);
    courseOf(flag).closes = when + static_cast<double>(told.close_time);
}

std::int64_t SevenDayTaskMgr::secondsUntil(double moment) const
{
    // Rounds down, not towards zero, so a moment that passed half a second ago gives -1 and one
    // that is half a second ahead gives 0. Callers take 0 or less as over.
    return static_cast<std::int64_t>(std::floor(moment - game.serverTime.now()));
}

// Whatever time changes, it does so a whole number of days before the tasks end or the event closes. So this looks
// again at the next such moment.
void SevenDayTaskMgr::followTime()
{
    double next = 0;
    for (const int flag : sevenDayFlags) {
        update(flag);
        // With two days and 7200 seconds left, the remainder is 7200 and the timer is set to 7201.
        // The extra second puts it past the boundary, where the count of whole days has already
        // dropped. The smallest wait of all the ends wins, and it is never more than a day.
        for (const double end : {course(flag).tasksEnd, course(flag).closes})
            if (const double left = end - game.serverTime.now(); left > 0)
                next = std::min(next > 0 ? next : secondsADay, std::fmod(left, secondsADay) + 1);
    }
    // Each answer runs this method too, so the timer of the previous run has to go before another
    // is set.
    untilNextDay_.endTies();
    if (next > 0)
        game.timers.performWithDelay(
            untilNextDay_,
            [this] {
                followTime();
                askForThoseThatExist(); // the new day's sign-in counts
            },
            next);
}

void SevenDayTaskMgr::update(int flag)
{
    Course& its = courseOf(flag);
    // The login sets only the times, so the event's own flag stays 0 until an answer has filled it
    // in. Until then the event doesn't run and its day is 0.
    const bool runs = exists(flag) && event(flag).flag == flag;
    const std::int64_t left = secondsUntil(its.tasksEnd);
    if (const int today = runs ? getAtvDay(flag, left) : 0; today != its.day)
        its.day = today;
    // tasksOver starts as true, so an event that never ran sends nothing. It is stored before the
    // dispatch, and the day before that, so listeners find both up to date.
    if (const bool over = !runs || left <= 0; over != its.tasksOver) {
        its.tasksOver = over;
        if (over)
            game.events.dispatchEvent({EVENT_RESIDE_OVER, {{"atv_flag", flag}}});
    }
    game.get<CommunicateUIMgr>().offer(flag == 1 ? "SEVENDAY" : "SEVENDAY2", runs);
}

double SevenDayTaskMgr::endOfDay(int day) const
{
    const int flag = flagOfDay(day);
    // Day 10 belongs to event 2, whose last day is 14, so it ends 14 - 10 = 4 days before the
    // tasks do. The last day ends together with them.
    return course(flag).tasksEnd - static_cast<double>(secondsADay * (daysOfAnEvent * flag - day));
}

bool SevenDayTaskMgr::canClaim(const SevenDayTask& task) const
{
    return checkTaskMatch(event(task.flag()), task, course(task.flag()).day);
}

bool SevenDayTaskMgr::hasEnded(const SevenDayTask& task) const
{
    return course(task.flag()).tasksOver || (task.onItsDayOnly() && secondsUntil(endOfDay(task.day)) <= 0);
}

// Gives 0 when what happened doesn't concern the task or no other manager knows its state. The
// caller takes the larger number, so a 0 leaves its own count standing.
std::int64_t SevenDayTaskMgr::knownElsewhere(const SevenDayTask& task, CheckType happened) const
{
    if (!bolCheckTypeMatch(happened, task.task_ck_type))
        return 0;
    switch (task.task_ck_type) {
    case CheckType::towerFloor:
        return game.get<ChallengeDungeonMgr>().bolDnfLvMatch(task.conditionText()) == true;
    case CheckType::expeditionStage:
        return game.get<ExpeditionMgr>().info->pass;
    case CheckType::guildBossLevel:
        return game.get<GuildBossMgr>().getGBossLv();
    case CheckType::guildResearch:
        return getTechValue(game.device.tables, game.get<GuildTechMgr>().studies->tech_list);
    default:
        return 0;
    }
}

void SevenDayTaskMgr::doCheckTaskMatch(const TaskCheckRecord& happened)
{
    std::vector<std::pair<const SevenDayTask*, std::int64_t>> moved;
    for (const auto& [id, task] : game.books.table<SevenDayTask>()) {
        const SevenDayEvent& its = event(task.flag());
        const std::int64_t* state = course(task.flag()).tasksOver ? nullptr : its.task_info.find(task);
        // Skips tasks without a stored state, which includes those of an event that hasn't been
        // told yet, and tasks that are claimed or ready to be. A task of a later day isn't
        // claimable yet, so it goes on counting even beyond its goal, unless it has to be done on
        // its own day.
        if (!state || its.tast_get_info.of(task) == 1 || canClaim(task) ||
            (task.onItsDayOnly() && task.day != course(task.flag()).day))
            continue;
        const std::int64_t now =
            std::max(stateAfter(game.books, task, *state, happened), knownElsewhere(task, happened.type));
        if (now != *state)
            moved.emplace_back(&task, now);
    }
    // The new states are worked out first and written together here, so no change is opened when
    // nothing has moved.
    if (!moved.empty())
        game.books.change([&](Ledger& me) {
            for (const auto& [task, state] : moved)
                sevenDayEvent(me, task->flag()).task_info.put(*task, state);
        });
}

std::string getAtvTimerStr(double seconds)
{
    // 90061 seconds give 1 day, cut and not rounded, and the remaining 3661 seconds go to
    // getTimeString.
    return tr("seven_time", static_cast<int>(seconds / secondsADay), getTimeString(std::fmod(seconds, secondsADay)));
}

}
