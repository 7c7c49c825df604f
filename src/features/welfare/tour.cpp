/*
 * Walks through the welfare pages as a player would, and takes pictures on the way. Each walk
 * opens a page, taps things by their names and lets game time pass between claims, so the order of
 * its steps matters: later pictures rest on what was claimed before. The table at the end gives
 * the walks their names.
 */
#include "core/days.h"
#include "tour/walk.h"
#include "welfare/model/activity_mgr.h"

namespace vq
{

namespace
{

constexpr double flight = 4; // until a reward has flown to its place

// The tabs are more than the strip shows at once.
void open(Visit& visit, const char* tab)
{
    // Moves the strip on until the tab is found, at most twelve times, so a tab that never appears
    // can't keep the walk here.
    visit.tap("activity_gather", 1.5);
    for (int step = 0; step < 12 && !visit.find(tab); ++step)
        visit.tap("later");
    visit.tap(tab, 1);
}

void levels(Visit& visit)
{
    open(visit, "LEVEL_GIFT");
    visit.picture("");
    visit.tap("step_10/claim", flight);
    visit.picture("claimed");
}

// A week of sign-ins, and what comes for staying on the first of its days.
void days(Visit& visit)
{
    open(visit, "LODIN");
    visit.picture("");
    visit.tap("day_1/claim", flight);
    visit.picture("day-taken");
    visit.tap("frame_close", 1.5);
    visit.picture("on-the-icon");
    open(visit, "LODIN");
    // An hour passes before each claim so that the next reward can open, and the short wait lets
    // the page follow.
    for (int reward = 1; reward <= 5; ++reward) {
        visit.pass(3600);
        visit.wait(1);
        visit.tap(fmt::format("online_{}/claim", reward), flight);
    }
    visit.picture("stayed");
    // Day 1 was taken above, so the row goes on at 2 with a day passing before each claim.
    for (int day = 2; day <= 7; ++day) {
        visit.pass(secondsADay);
        visit.wait(1);
        visit.tap(fmt::format("day_{}/claim", day), flight);
        if (day == 2)
            visit.picture("weekend");
    }
    visit.picture("week");
    visit.pass(secondsADay);
    visit.wait(1);
    visit.picture("next-week");
}

// Before noon, at the table, between the meals, and after an evening that he has missed.
void feast(Visit& visit)
{
    constexpr std::int64_t hour = 3600;
    // Goes forward only, at most to the same hour tomorrow: from 13:00 to 11:00 is -7200 + 86400 =
    // 79200 seconds, or 22 hours. These hours therefore have to rise to stay within one day.
    const auto until = [&visit](std::int64_t moment) {
        const std::int64_t now = secondsIntoDay(visit.game().serverTime.now());
        visit.pass((moment - now + secondsADay) % secondsADay);
        visit.wait(1);
    };
    until(11 * hour);
    open(visit, "POWERGIVING");
    visit.picture("before");
    until(12 * hour + 600);
    visit.picture("served");
    visit.tap("eat");
    // sitDown asks first when the meal would bring stamina to its limit, so the box may or may not
    // be there.
    while (visit.find("btn_msgbox_confirm"))
        visit.tap("btn_msgbox_confirm");
    visit.picture("eaten");
    until(18 * hour + 600);
    visit.picture("evening");
    until(21 * hour);
    visit.picture("missed");
}

void topUps(Visit& visit)
{
    open(visit, "PAYMENT_RANKING");
    visit.picture("");
    visit.tap("last", 1.5);
    visit.picture("last");
}

void windows(Visit& visit)
{
    visit.open("app.Activity.view.ActivityMainView");
    visit.picture("main");
    visit.tapTab("word_growthReward");
    visit.picture("main-levels");
    visit.open("app.Activity.view.ActivityMonthCardView");
    visit.picture("card");
    visit.tap("buy");
    visit.tap("btn_msgbox_confirm", flight);
    visit.tap("frame_close", 1.5);
    open(visit, "LODIN");
    visit.picture("card-runs");
    visit.tap("card_button", flight);
    visit.picture("card-drawn");
    // The first share was drawn above; these two show that the card gives another after a day has
    // passed.
    for (int day = 2; day <= 3; ++day) {
        visit.pass(secondsADay);
        visit.wait(1);
        visit.tap("card_button", flight);
    }
}

const Walk walks[] = {{"welfare-levels", "lord60", levels},
                      {"welfare-days", "lord60", days},
                      {"welfare-feast", "lord60", feast},
                      {"welfare-topups", "vipPatron", topUps},
                      {"welfare-windows", "lord60", windows}};

}

}
