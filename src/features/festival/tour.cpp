/*
 * Scripted walks through the festival window, which tap their way from tab to tab and take named
 * pictures. One goes round the running festival, one visits the chests, one stays while parts of
 * it end, and one sees the festival itself end and the next begin. Each step goes on from the
 * screen that the step before has left, so their order matters.
 */
#include "core/days.h"
#include "tour/pull.h"
#include "tour/walk.h"

namespace vq
{

namespace
{

void enter(Visit& visit)
{
    visit.tap("theme_activity", 2);
}

// All that can be done while the festival runs, and what is left when it is over.
const Walk fair{"festival", "fairgoer", [](Visit& visit) {
                    enter(visit);
                    visit.picture("topic");
                    visit.tapTab("theme_task_2");
                    visit.picture("tasks");
                    visit.tap("step_1/claim", 4);
                    visit.picture("claimed");
                    visit.tapTab("lottery_name_1");
                    visit.tap("begin", 3);
                    visit.picture("wheel-turns");
                    // The same turn of the wheel is pictured twice, before and after this wait.
                    visit.wait(9);
                    visit.picture("wheel-prize");
                    visit.tapTab("eggs_name_1");
                    visit.picture("eggs");
                    // The pause is short so that the next picture comes early, before the wait of
                    // 5. The golden egg has no such picture and gets 6 at once.
                    visit.tap("silver_break", 0.5);
                    visit.picture("egg-breaks");
                    visit.wait(5);
                    visit.tap("gold_break", 6);
                    visit.tap("log");
                    visit.picture("finds");
                    visit.back();
                    visit.tap("gold_prizes");
                    visit.picture("prizes");
                    visit.back();
                    visit.tapTab("theme_task_8");
                    visit.picture("common-goal");
                    // The shops and the king come after the tasks in the order of
                    // ThemeActivityView's tabs, so the row is pulled before they are tapped.
                    pullUp(visit, "tabs");
                    visit.tapTab("store_name_1");
                    visit.picture("store");
                    visit.tap("offers/1/buy", 4);
                    visit.picture("bought");
                    visit.tapTab("mount_panel_1");
                    visit.picture("mount-store");
                    visit.tapTab("kingGift_tips4");
                    visit.picture("king");
                }};

const Walk secondWeek{"festival-week2", "fairgoer_week2", [](Visit& visit) {
                          enter(visit);
                          visit.tapTab("mt4_panel_1");
                          visit.picture("mount-chests");
                          visit.tap("offers/1/buy", 1);
                          visit.picture("how-many");
                      }};

// Its eggs and chests end with it, while he looks on.
const Walk lastHour{"festival-end", "fairgoer_week2", [](Visit& visit) {
                        // Leads to one minute before the sixth midnight from now. At 10:00 that is
                        // 518400 - 36000 - 60 = 482340 seconds.
                        visit.comeBack(6 * secondsADay - secondsIntoDay(visit.game().serverTime.now()) - 60);
                        visit.tidy();
                        visit.game().routes.goTo("theme_activity");
                        visit.wait(2);
                        visit.tapTab("eggs_name_1");
                        // Five seconds more than the minute that was left, so midnight passes with
                        // the window open. Opened after it, the window would leave out the tabs
                        // that have ended.
                        visit.pass(65);
                        visit.wait();
                        visit.picture("eggs");
                        visit.tapTab("mt4_panel_1");
                        visit.picture("chests");
                    }};

const Walk after{"festival-after", "fairgoer_late", [](Visit& visit) {
                     enter(visit);
                     visit.tapTab("theme_ranking");
                     visit.picture("places");
                     visit.tap("ranks/rows/1/act", 4);
                     visit.picture("admired");
                     visit.tapTab("theme_task_2");
                     visit.picture("last-claims");
                     // 86400 + 46800 = 133200 seconds, which is 37 hours.
                     visit.pass(secondsADay + 13 * 3600); // the next one begins while he looks on
                     visit.wait(2);
                     visit.picture("all-over");
                     // The window has to be opened anew, because ThemeActivityView closes itself
                     // when the theme changes.
                     enter(visit);
                     visit.picture("next-theme");
                     // Tabs are found by the key of their text. This theme has its own words for
                     // the common goal, so `wordsOf` gives the key with the theme's name at its
                     // end.
                     visit.tapTab("theme_task_8_WINTER");
                     visit.picture("snowman");
                     visit.tapTab("theme_ranking");
                     visit.picture("free-places");
                     visit.tapTab("theme_task_9");
                     visit.picture("spenders");
                     pullUp(visit, "tabs");
                     visit.tapTab("store_name_1");
                     visit.picture("winter-store");
                     visit.tap("offers/1/buy", 2);
                     visit.picture("ways-to-coins");
                 }};

}

}
