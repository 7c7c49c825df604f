/*
 * Walks through the prizes, the journal, the challenge and the raids of the islands and takes
 * pictures of them. Most windows are reached by their route through one helper, while another
 * closes them between two subjects. The walks that need a special state write it into a manager or
 * open a window with arguments made up here, then go on through the same views as a player.
 */
#include "island/model/challenge_mgr.h"
#include "island/model/raids_mgr.h"
#include "island/view/pages.h"
#include "tour/island_steps.h"
#include "tour/walk.h"

namespace vq
{

namespace
{

// The wait after closing gives the views time to go before the next step opens something else.
void clear(Visit& visit)
{
    visit.views().closeAll();
    visit.wait();
}

// It closes nothing itself, so what is already open stays; the walks call clear first where the
// next window should stand alone. The wait comes before the picture so that the window has
// finished opening.
void go(Visit& visit, const char* route, const std::string& picture)
{
    visit.game().routes.goTo(route);
    visit.wait(1.5);
    visit.picture(picture);
}

const Walk prizes{"island-prizes", "islandVeteran", [](Visit& visit) {
                      visit.open("app.View.resIsland.IslandMedalDailyRewardView");
                      visit.wait();
                      visit.picture("medals");
                      // The path names a list, a row and a button in it. Rows count from 0, so
                      // this is the first reward.
                      visit.tap("rewards/0/take");
                      visit.picture("medal-taken");
                      visit.tidy();
                      visit.picture("coach");
                      sailToIslands(visit);
                      go(visit, "res_island_task", "tasks");
                      visit.tap("bar/box_1");
                      visit.picture("chest");
                      visit.wait(4);
                      visit.tap("shop", 1.5);
                      visit.picture("shop");
                      clear(visit);
                      go(visit, "res_island_reward", "harvest");
                      visit.tap("take", 0.5);
                      visit.picture("harvested");
                      clear(visit);
                      go(visit, "res_island_trophy", "ranking");
                      clear(visit);
                      go(visit, "res_island_protection", "protection");
                      visit.tap("buy");
                      visit.picture("protection-question");
                      // Buying raises a question first, and the protection is pictured only once
                      // it has been confirmed.
                      visit.tap("btn_msgbox_confirm");
                      visit.picture("protected");
                      clear(visit);
                      // The window gets its four numbers from here and not from the player's
                      // state.
                      visit.open("app.View.resIsland.RankRewardView", std::vector{30, 20, 10, 5});
                      visit.wait();
                      visit.picture("rank-rewards");
                  }};

const Walk beginner{"island-prizes-none", "lord19", [](Visit& visit) {
                        visit.open("app.View.resIsland.IslandMedalDailyRewardView");
                        visit.wait();
                        visit.picture("medals");
                        visit.tidy();
                        sailToIslands(visit);
                        go(visit, "res_island_task", "tasks");
                        visit.tap("tasks/2/go", 3);
                        visit.picture("led");
                        go(visit, "res_island_journal", "journal");
                        visit.tapTab("territory_assist");
                        visit.picture("no-guild");
                        visit.tap("back", 1);
                        go(visit, "island_challenge", "challenge");
                    }};

const Walk journal{"island-journal", "islandVeteran", [](Visit& visit) {
                       sailToIslands(visit);
                       go(visit, "res_island_journal", "");
                       visit.tap("log/1");
                       visit.picture("raid");
                       visit.tap("report");
                       visit.picture("report");
                       // The report lies over the raid, so it has to close before the button for
                       // revenge can be tapped.
                       visit.tap("frame_close");
                       visit.tap("avenge", 1.5);
                       visit.picture("revenge");
                       visit.tap("back");
                       visit.tapTab("word_attack2");
                       visit.picture("attacks");
                       visit.tap("log/1");
                       visit.picture("attack");
                       clear(visit);
                       // The news is made up here, so the notice can be pictured without waiting
                       // for a real attack.
                       visit.open(IslandPath::attacked,
                                  IslandAttackNews{.build_id = "IS_W01", .offensive = {.name = "Aldric Ashford"}});
                       visit.wait();
                       visit.picture("notice");
                   }};

const Walk guildHelp{"island-journal-guild", "islandAlly", [](Visit& visit) {
                         sailToIslands(visit);
                         go(visit, "res_island_journal", "");
                         visit.tap("log/5");
                         visit.picture("raid");
                         visit.tap("ask_help");
                         // The call for help goes out only after this confirmation, and the tab
                         // opened next is where the calls are listed.
                         visit.tap("btn_msgbox_confirm");
                         visit.tapTab("territory_assist");
                         visit.picture("calls");
                     }};

const Walk challenge{"island-challenge", "islandVeteran", [](Visit& visit) {
                         sailToIslands(visit);
                         go(visit, "island_challenge", "");
                         visit.tap("refresh");
                         // The pause is short on purpose: the cards turn one after the other, and
                         // the next picture has to catch them before they are done.
                         visit.tap("btn_msgbox_confirm", 0.4);
                         visit.picture("turning");
                         visit.wait(1);
                         visit.tap("ranks/0");
                         visit.picture("rank");
                         clear(visit);
                         // The view compares this number with the season's merit and plays its
                         // animation only if the merit is higher. Any merit from -1 upwards
                         // therefore counts as a rise. It must be set before the view opens,
                         // because the view reads it and empties it.
                         visit.get<WorldChallengeMgr>().meritBefore = -2; // as if he had just won a battle
                         visit.open(WorldChallengeMgr::mainView);
                         visit.wait(1.35);
                         visit.picture("risen");
                     }};

const Walk raids{"island-raids", "islandVeteran", [](Visit& visit) {
                     sailToIslands(visit);
                     go(visit, "island_auto", "choice");
                     visit.tap("go", 3);
                     visit.picture("march");
                     // The wait ends when the day's victories pass 12, so it tells something only
                     // if the walk starts with 12 or fewer.
                     visit.waitFor(
                         "the first raid", [&] { return visit.get<ResIslandMgr>().day.win_times > 12; }, 90);
                     visit.wait(1);
                     visit.picture("won");
                     visit.tap("back");
                     visit.picture("back");
                 }};

}

}
