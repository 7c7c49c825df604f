#pragma once

#include "game/server_action.h"
#include "seven_day/rules/actions.h"

namespace vq
{

// The two seven-day events: which of them runs, its day, and how far its tasks have come. It counts along with the
// server, so that nothing has to be asked for while the player plays.
class SevenDayTaskMgr final : public ModuleBase
{
public:
    static constexpr const char* key = "sevenDayTaskMgr";
    static constexpr auto EVENT_RESIDE_OVER = "SEVEN_DAY_TASK_EVENT_RESIDE_OVER"; // atv_flag
    explicit SevenDayTaskMgr(Game& its);

    // Where an event stands in time.
    struct Course {
        double tasksEnd = 0, closes = 0; // on the server's clock
        Observable<int> day{0};          // 0 until the server has told of it, and while it doesn't exist
        Observable<bool> tasksOver{true};
    };
    const Course& course(int flag) const { return courses_.at(static_cast<std::size_t>(flag) - 1); }
    const SevenDayEvent& event(int flag) const;

    bool canClaim(const SevenDayTask& task) const;
    // Whether it is too late to do it.
    bool hasEnded(const SevenDayTask& task) const;
    // The moment at which a day ends.
    double endOfDay(int day) const;

    const Request<action::claimSevenDayTask> getReward;
    const Request<action::openSevenDayBox> getBoxReward;
    const Request<action::buySevenDaySale> snapSale;

    void onLogin(const LoginBlocks& login, Hold hold) override;

private:
    Course& courseOf(int flag) { return courses_.at(static_cast<std::size_t>(flag) - 1); }
    std::int64_t secondsUntil(double moment) const;
    bool exists(int flag) const { return bolAtvExist(secondsUntil(course(flag).closes)); }
    void ask(int flag, Hold waiting = {});
    void askForThoseThatExist();
    void setTimes(int flag, const SevenDayEvent& told, double when);
    void followTime();
    void update(int flag);
    // What only the managers of other features know: the towers' floors, the way on the expedition, the guild's boss
    // and its knowledge.
    std::int64_t knownElsewhere(const SevenDayTask& task, CheckType happened) const;
    void doCheckTaskMatch(const TaskCheckRecord& happened);

    FirstSevenDays first_;
    SecondSevenDays second_;
    std::array<Course, 2> courses_;
    const Request<action::viewFirstSevenDays> viewFirst_{*this, {.silent = true}};
    const Request<action::viewSecondSevenDays> viewSecond_{*this, {.silent = true}};
    Owner untilNextDay_;
};

// "1d 01:01:01", for all countdowns that go on for days.
std::string getAtvTimerStr(double seconds);

}
