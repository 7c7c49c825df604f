/*
 * Plays through the task screens as a player would, finding buttons by name and taking pictures on
 * the way. The steps of a walk build on each other: what one tap opens or claims decides what the
 * next one finds, so their order matters. The table at the end gives each function the name of its
 * walk.
 */
#include "core/days.h"
#include "tour/city_visit.h"
#include "tour/walk.h"

namespace vq
{

namespace
{

constexpr double flight = 4; // until a reward has flown to its place

void everyDay(Visit& visit)
{
    // Asks for the first key at the moment of the tap. A claimed task sinks in the list, so the
    // same call then meets another row.
    const auto tapFirst = [&visit](const char* button, double thenWait) {
        visit.tap(fmt::format("tasks/{}/{}", visit.part<QEScrollList>("tasks").getFirstKey(), button), thenWait);
    };
    visit.tap("activity_gather", 1.5);
    visit.tap("TASK_DAILY", 1);
    visit.picture("tasks");
    visit.tap("box_1");
    visit.picture("box-opened");
    visit.wait(flight);
    tapFirst("claim", flight);
    tapFirst("claim", flight);
    visit.tap("box_5");
    visit.picture("box-closed");
    // Done tasks come first in the list; once they are claimed an open one leads, and that has
    // this button.
    tapFirst("go", 2);
    visit.picture("led-to-farm");
    tapBubble(visit, "B6", "harvest");
    visit.wait(3);
    visit.tap("activity_gather", 1.5);
    visit.tap("TASK_DAILY", 1);
    visit.picture("harvest-done");
    tapFirst("claim", flight);

    const double now = visit.game().serverTime.now();
    // Comes back 30 seconds before the day turns: with 3600 left, after 3570. The 30 that pass
    // later reach the turn, and the wait of 2 leaves time for the new day to be asked for and
    // shown.
    visit.comeBack(static_cast<double>(nextDayStart(now)) - now - 30);
    visit.tap("activity_gather", 1.5);
    visit.tap("TASK_DAILY", 1);
    visit.part<QEScrollList>("tasks").toBottom();
    visit.picture("before-midnight");
    visit.pass(30);
    visit.wait(2);
    visit.picture("next-day");
}

void affairs(Visit& visit)
{
    visit.tap("activity_gather");
    visit.tap("IATASK");
    visit.picture("");
    visit.tap("help");
    visit.picture("rules");
    visit.tap("go");
    visit.pass(240);
    visit.picture("running");
    // The same button that started the task offers to speed it up while it runs.
    visit.tap("go");
    visit.picture("speed-up");
    visit.tap("btn_msgbox_confirm");
    visit.picture("settled");
    visit.tap("claim");
    visit.picture("reward");
    visit.wait(flight);
    visit.tap("redraw");
    visit.picture("redraw");
    // One confirmation may lead to another, so this goes on until none is open.
    while (visit.find("btn_msgbox_confirm"))
        visit.tap("btn_msgbox_confirm");
    // Four more rounds of the steps above: start, speed up, confirm, claim.
    for (int left = 4; left > 0; --left) {
        for (const char* button : {"go", "go", "btn_msgbox_confirm"})
            visit.tap(button);
        visit.tap("claim", flight);
    }
    visit.picture("clear-desk");
}

void firstDay(Visit& visit)
{
    visit.tap("activity_gather");
    visit.tap("IATASK");
    visit.picture("locked");
    visit.tap("frame_close", 2);
    visit.tap("btn_seven_day_1");
    visit.picture("seven");
    visit.tapTab("seven_panel_50", "panels");
    visit.picture("seven-offer");
    visit.tap("buy");
    visit.picture("seven-too-dear");
}

void youngLord(Visit& visit)
{
    visit.tap("activity_gather");
    visit.tap("TASK_DAILY", 1);
    visit.part<QEScrollList>("tasks").toBottom();
    visit.picture("");
}

void achievements(Visit& visit)
{
    visit.tap("btn_menu_lord");
    visit.tap("to_lord_titles");
    visit.picture("");
    visit.part("cards/8");
    visit.picture("more");
}

const Walk walks[] = {{"daily", "day3", everyDay},
                      {"daily-affairs", "lord60", affairs},
                      {"daily-first", "day1", firstDay},
                      {"daily-young", "day1", youngLord},
                      {"daily-achievements", "lordSmith", achievements}};

}

}
