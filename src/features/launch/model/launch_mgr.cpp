/*
 * Keeps the two offers of a young world up to date: the activities of its first weeks and the
 * rewards of its opening days. For the first, answers pass through take(), which stores them as
 * launches, and follow(), which sets the icons and the timer for the next question; progress in
 * the game and refused claims ask again as well. For the second, login and each new day lead to
 * beginDay(), which asks for the days while the offer runs, and take() merges the answer with the
 * table. Both need the login's launch block first, for the window flag and the opening time.
 */
#include "launch/model/launch_mgr.h"

#include "bag/model/gained.h"
#include "charge/model/charge_mgr.h"
#include "city/model/city_mgr.h"
#include "game/call_at.h"
#include "game/plot_event.h"
#include "lord/model/lord_mgr.h"
#include "overlay/model/ui_mgr.h"

namespace vq
{

namespace
{

constexpr auto topUps = "D_payment", topUpsBlock = "fourteenpayView";

// What the basic information says of the world's launch.
struct WorldLaunch {
    std::int64_t serv_start_time = 0; // the midnight before its opening
    bool newServerActivity = false;   // while it has a window of its own

    static void fields(auto& f)
    {
        f("serv_start_time", &WorldLaunch::serv_start_time, within(0, 100'000'000'000));
        f("newServerActivity", &WorldLaunch::newServerActivity);
    }
};

}

// ---- The first weeks

NewServerActivityMgr::NewServerActivityMgr(Game& its)
    : MgrBase(its, "app.newServerActivity.newServerActivityMgr"),
      getReward(*this, {.done =
                            [this](auto& claimed, auto& won) {
                                // Marked before the new question goes out, so that the step
                                // doesn't look claimable while the answer is on its way.
                                markTaken(claimed);
                                showRewards(game, {won.item_list});
                                updateData();
                            },
                        .refused =
                            [this](auto&, const ServerReply& reply) {
                                showRefusal(game, reply.msg);
                                updateData(); // others may have taken the last one
                            }}),
      view_(*this, {.done =
                        [this](auto&, auto& told) {
                            // What the server no longer names has to go first, because take() ends
                            // in follow(), which counts whatever is left for the icons and the
                            // timer.
                            dropAllBut(told.activities);
                            take(told.activities);
                        },
                    .silent = true}),
      viewTopUps_(*this, {.done = [this](auto&, auto& told) { take(told); }, .silent = true})
{
    game.events.addTaskListener(*this, UserLordMgr::LORD_LVUP, [this](const TaskEvent&) { progressed(); });
    game.events.addTaskListener(*this, CityEvent::BUILDING_LVUP, [this](const TaskEvent& risen) {
        if (risen.event.get<std::string>("building") == BuildId::castle)
            progressed();
    });
    game.events.addTaskListener(*this, paymentSuccess, [this](const TaskEvent&) {
        progressed();
        // The general answer may lack the top-ups, so after a payment they are asked for on their
        // own.
        if (isYoung_)
            viewTopUps_();
    });
}

void NewServerActivityMgr::onLogin(const LoginBlocks& login, Hold)
{
    hasWindow_ = readWire<WorldLaunch>(login.info, "launch").newServerActivity;
    // The top-ups of the login go in at once. The question after it is asked directly and not
    // through progressed(), which would keep silent as long as isYoung_ is false.
    take(readWire<LaunchEntries>(login.block(topUpsBlock), topUpsBlock));
    updateData();
}

void NewServerActivityMgr::updateData()
{
    view_();
}

// He may have reached something.
void NewServerActivityMgr::progressed()
{
    if (isYoung_)
        updateData();
}

// Some servers tell of the top-ups only in an answer of their own. So those stay until they close.
void NewServerActivityMgr::dropAllBut(const LaunchEntries& told)
{
    // The keys are gathered first, since removing entries inside the loop would change the
    // container that it walks through.
    std::vector<std::string> gone;
    for (const auto& [key, launch] : launches)
        if (!told.contains(key) && (key != topUps || launch.isClosed(game.serverTime.now())))
            gone.push_back(key);
    for (const std::string& key : gone)
        launches.remove(key);
}

void NewServerActivityMgr::take(const LaunchEntries& told)
{
    // The answer counts in seconds from now, so readLaunch() gets the present moment to turn them
    // into points in time.
    for (const auto& [key, entry] : told)
        launches.set(key, readLaunch(game.device.tables, key, entry, double(game.books.now())));
    follow();
}

// Marks a reward as taken until the server's next answer does.
void NewServerActivityMgr::markTaken(const ClaimLaunch& claimed)
{
    // Works on a copy and puts it back whole with set(), so that the change goes through the
    // bindable array.
    Launch launch = launches.get(claimed.type);
    for (ActivityStep& step : launch.steps)
        if (step.index == claimed.index)
            step.state = StepState::taken;
    launches.set(claimed.type, launch);
}

// Icons and tabs stand while there is something behind them. At the next end the server is asked what remains.
void NewServerActivityMgr::follow()
{
    const double now = game.serverTime.now();
    bool hasGoals = false, hasRaces = false;
    double next = 0;
    for (const auto& [key, launch] : launches) {
        // A closed launch lights no icon and sets no timer, even if it is still in the list.
        if (launch.isClosed(now))
            continue;
        (isRace(key) ? hasRaces : hasGoals) |= !launch.steps.empty();
        // Finds the nearest end that is still ahead. With counts at 1000, ends at 3000 and the
        // time at 500 it is 1000; once that has passed it is 3000. It stays 0 if no end is ahead.
        for (const auto& end : {launch.counts, launch.ends})
            if (end && *end > now)
                next = next > 0 ? std::min(next, *end) : *end;
    }
    isYoung_ = hasGoals || hasRaces;
    CommunicateUIMgr& icons = game.get<CommunicateUIMgr>();
    // The flag comes from the login alone, so the goals get their icon only if the server
    // announced the window then. Races don't depend on it.
    icons.offer("SERVER", hasWindow_ && hasGoals);
    icons.offer("NEW_SERVER", hasRaces);
    const Launch paid = launches.get(topUps);
    // Stricter than isClosed(): top-ups without a known end count as open there, but get no icon
    // here.
    icons.offer("FOURTEEN_PAYMENT", !paid.steps.empty() && paid.ends.value_or(0) > now);
    // One second after the end, so that the launch is already past it when the server is asked.
    // The answer leads back to follow(), which sets the next call.
    callAt(game, untilNextEnd_, next > 0 ? next + 1 : 0, [this] { updateData(); });
}

// ---- Opening days

ServerStartMgr::ServerStartMgr(Game& its)
    : MgrBase(its, "app.serverStartActivity.ServerStartMgr"),
      getUserData(*this, {.done = [this](auto&, auto& told) { take(told); }, .silent = true}),
      getReward(*this, {.done =
                            [this](auto& claimed, auto& won) {
                                // The day is closed here, since no new view is asked for after a
                                // successful claim.
                                ActivityStep day = days.get(claimed.index);
                                day.state = StepState::taken;
                                days.set(claimed.index, day);
                                showRewards(game, {won.item_list});
                            },
                        .refused =
                            [this](auto&, const ServerReply& reply) {
                                showRefusal(game, reply.msg);
                                getUserData(); // the server's day may have ended
                            }})
{
    game.events.addTaskListener(*this, PlotEvent::NewDay, [this](const TaskEvent&) { beginDay(); });
}

void ServerStartMgr::onLogin(const LoginBlocks& login, Hold)
{
    opened_ = double(readWire<WorldLaunch>(login.info, "launch").serv_start_time);
    beginDay();
}

int ServerStartMgr::today() const
{
    // 90,000 seconds after the opening is 1.04 days, which makes it day 2. Rounding down, not
    // towards zero, matters before the opening: one second early gives day 0 and not day 1.
    return 1 + int(std::floor((game.serverTime.now() - opened_) / secondsADay));
}

void ServerStartMgr::beginDay()
{
    constexpr int lastDay = 30;
    // An opening time of 0 means that none was told, and then nothing is offered. Day 30 still
    // counts.
    const bool runs = opened_ > 0 && today() <= lastDay;
    game.get<CommunicateUIMgr>().offer("SERVER_START", runs);
    if (runs)
        getUserData();
}

void ServerStartMgr::take(const OpeningDays& told)
{
    dayEnds = double(game.books.now() + told.overTime);
    // The days are collected first and handed over together, so days that are no longer in the
    // table don't linger.
    std::map<int, ActivityStep> steps;
    for (const auto& [id, row] : game.books.table<OpeningDay>()) {
        // The ids of this table have to be whole numbers, because std::stoi throws on anything
        // else.
        const int index = std::stoi(id);
        const auto state = told.list.find(index);
        // A day that the server leaves out counts as ahead and stays locked. A code other than the
        // three named below makes it ready.
        const int code = state == told.list.end() ? OpeningDays::ahead : state->second;
        ActivityStep& day = steps[index] = {.index = index, .target = row.day, .rewards = row.reward};
        day.state = code == OpeningDays::ahead     ? StepState::locked
                    : code == OpeningDays::taken   ? StepState::taken
                    : code == OpeningDays::expired ? StepState::ended
                                                   : StepState::ready;
        // Only a day that can be claimed now runs out when the server's day does.
        if (day.state == StepState::ready)
            day.until = dayEnds;
    }
    days.updateTo(std::move(steps));
}

}
