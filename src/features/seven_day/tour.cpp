/*
 * Plays two walks through the screens of the events, tapping buttons and tabs and taking a named
 * picture at each state worth seeing. The order of the taps matters, because each one starts from
 * the screen that the last one left.
 */
#include "tour/walk.h"

namespace vq
{

namespace
{

constexpr double flight = 4; // until a reward has flown to its place

void thirdDay(Visit& visit)
{
    visit.tap("btn_seven_day_1", 1.5);
    visit.picture("");
    visit.tap("rules");
    visit.picture("rules");
    visit.tap("claim", flight);
    visit.picture("box-ready");
    visit.tap("box_1", flight);
    visit.tapTab("seven_panel_8", "panels");
    visit.picture("skills");
    visit.tapTab("seven_panel_9", "panels");
    visit.picture("towers");
    // The walk is on day 3, so day 2 shows a day that has passed and day 5 further down one that
    // is still to come.
    visit.tapTab(tr("Artword_tips3", 2), "days");
    visit.picture("yesterday");
    visit.tapTab("seven_panel_49", "panels");
    visit.tap("sales/2/buy");
    visit.picture("bargain-question");
    visit.tap("btn_msgbox_confirm", flight);
    visit.picture("bargains");
    visit.tapTab("seven_panel_50", "panels");
    visit.tap("buy");
    visit.tap("btn_msgbox_confirm", flight);
    visit.picture("offer-sold");
    visit.tapTab(tr("Artword_tips3", 5), "days");
    visit.picture("not-yet");
    visit.tapTab(tr("Artword_tips3", 2), "days");
    visit.tapTab("seven_panel_6", "panels");
    // The key is read from the list as it stands, so the walk needn't know which task comes first.
    visit.tap(fmt::format("tasks/{}/go", visit.part<QEScrollList>("tasks").getFirstKey()), 2);
    visit.picture("led-to-tavern");
}

void secondWeek(Visit& visit)
{
    visit.picture("icons");
    visit.tap("btn_seven_day_1", 1.5);
    visit.picture("first-is-over");
    visit.tap("frame_close");
    visit.tap("btn_seven_day_2", 1.5);
    visit.tapTab("seven_panel_21", "panels");
    visit.picture("soldiers");
}

const Walk walks[] = {{"seven-days", "day3", thirdDay}, {"seven-days-more", "day8", secondWeek}};

}

}
