/*
 * Scripted walks through the guild war, which tap their way along and take a picture at each stop.
 * All but the first let time pass to reach a certain moment, and then open the war's panel or
 * enter the field directly through GuildWarMgr. Their sums share one timetable: the first war
 * begins 300 seconds into a visit, lasts 1200, and keeps its camps shut for the first 300. Where a
 * walk needs other players, a Companion brings a further game that runs beside the visitor's own.
 */
#include "battle/model/battle_mgr.h"
#include "lord/model/lord_mgr.h"
#include "tour/companion.h"
#include "tour/walk.h"
#include "tour/war_steps.h"

namespace vq
{

namespace
{

// Has to start where "union" can be tapped, which is why the walk for the vote tidies up before it
// comes here a second time.
void openPanel(Visit& visit)
{
    visit.tap("union");
    visit.tap(*visit.findText("word_chaoticBattlefield", "activities"));
}

// No time passes here, so the war is still to come and the panel shows what can be done ahead of
// it. Each window is closed before the next button of the panel is tapped; only the army stays
// open, as the last stop.
const Walk before{"guild-war-before", "warLeader", [](Visit& visit) {
                      openPanel(visit);
                      visit.picture("soon");
                      visit.tap("guilds");
                      visit.picture("guilds");
                      visit.back();
                      visit.tap("warriors");
                      visit.picture("warriors");
                      visit.back();
                      visit.tap("rules");
                      visit.picture("rules");
                      visit.back();
                      visit.tap("store");
                      visit.picture("store");
                      visit.back();
                      visit.tap("formation", 2);
                      visit.picture("army");
                  }};

// The second war: who has won the first one, and the vote for its hour.
const Walk vote{"guild-war-vote", "warLeader", [](Visit& visit) {
                    // The first war is over 300 + 1200 = 1500 seconds into the visit. The pass
                    // below stops at 1560, a minute later, when the panel names the winners.
                    constexpr double firstWar = 300 + 1200, hour = 3600;
                    visit.pass(firstWar + 60);
                    openPanel(visit);
                    visit.picture("winners");
                    visit.tidy();
                    // Another 7200 seconds bring the visit into the time in which the guild can
                    // vote.
                    visit.pass(2 * hour);
                    openPanel(visit);
                    visit.picture("options");
                    visit.tap("option_2");
                    visit.tap("vote_now");
                    visit.picture("voted");
                }};

// The last minutes, the final standings, the letter with the coins, and what they buy.
const Walk end{"guild-war-end", "warLeader", [](Visit& visit) {
                   // This is second 1451, so 49 are left until the war ends at 1500: enough to
                   // enter and to look at both boards while it still goes on.
                   visit.pass(301 + 1150);
                   openPanel(visit);
                   visit.tap("enter");
                   awaitField(visit);
                   visit.picture("last-minute");
                   visit.tap("standings");
                   visit.picture("standings");
                   visit.tapTab("word_RIPoints");
                   visit.picture("lords");
                   visit.back();
                   // The final standings come by themselves once the time is up, and "ok" stands
                   // on them. The limit of 100 is well above the 49 seconds that were left.
                   visit.waitFor(
                       "the end", [&] { return visit.find("ok") != nullptr; }, 100);
                   visit.wait();
                   visit.picture("final");
                   visit.tap("ok", 3);
                   visit.picture("home");
                   // The coins come with the letter, so it is opened and emptied before the shop
                   // is shown.
                   visit.game().routes.goTo("mail");
                   visit.wait();
                   visit.tap("letters/shelf1");
                   visit.tapText("guild_war_letter");
                   visit.picture("letter");
                   visit.tap("take", 1.5);
                   visit.picture("things");
                   visit.tapAt({20, 300}, 2);
                   visit.game().routes.goTo("guild_war_shop");
                   visit.wait();
                   visit.picture("coins");
               }};

// Friends and enemies whom others play.
const Walk together{"guild-war-together", "warLeader", [](Visit& visit) {
                        visit.pass(301);
                        Companion ally(visit, "warAlly"), enemy(visit, "warEnemy");
                        // Each game enters and is waited for by its own field. The picture comes
                        // after the loop, since the visitor can only see the others once they have
                        // arrived too.
                        for (Game* game : {&visit.game(), &ally.game, &enemy.game}) {
                            game->get<GuildWarMgr>().enter();
                            visit.waitFor("the field", [game] { return fieldOf(*game) != nullptr; });
                        }
                        visit.wait(2);
                        visit.picture("allies");
                        visit.tap("speed");
                        visit.tap("btn_msgbox_confirm");
                        visit.picture("boots");
                        visit.tap("warriors");
                        const std::string friendsName = ally.game.get<UserLordMgr>().getLordName();
                        // The name and the button are children of the same row, so going up from
                        // the friend's name finds the button that removes him and not somebody
                        // else.
                        visit.tap(*visit.findText(friendsName)->parent()->child("remove"));
                        visit.back();
                        visit.picture("without-him");

                        // The exits stay shut for the first 300 seconds of the war, so the march
                        // to the enemy has to wait for them.
                        visit.pass(warCampTime);
                        marchToEnemy(visit, enemy.game);
                        visit.picture("enemy");
                        // The crowd keeps lords by uid, and a tap on the enemy's touch area is
                        // what starts the fight.
                        visit.tap(fieldOf(visit.game())->map().crowd.find(enemy.game.user.uid())->touchArea());
                        visit.waitFor(
                            "the fight", [&] { return visit.game().scenes.getScene()->getSceneId() == battleScene; },
                            30);
                        visit.wait(9);
                        visit.picture("fight");
                        awaitField(visit);
                        visit.picture("after-fight");
                    }};

// What lies on the field, and who guards it. Others may have been there first.
const Walk spoils{"guild-war-spoils", "warLeader", [](Visit& visit) {
                      visit.pass(301 + warCampTime);
                      visit.get<GuildWarMgr>().enter();
                      awaitField(visit);
                      // Marches to the place and looks for the thing. While it is missing he waits
                      // 2 and marches again, so a blessing or a guard that somebody else got to
                      // first only delays the walk until there is a new one.
                      const auto reach = [&](int place, const std::string& thing) {
                          for (march(visit, visit.game(), place); !visit.find(thing); march(visit, visit.game(), place))
                              visit.wait(2);
                          visit.tap(thing, 0);
                      };
                      reach(201, "blessing_201/tap");
                      visit.wait(3);
                      visit.picture("blessed");
                      reach(301, "guard_301/tap");
                      visit.waitFor(
                          "the fight", [&] { return visit.game().scenes.getScene()->getSceneId() == battleScene; }, 30);
                      visit.wait(6);
                      visit.picture("guard");
                      awaitField(visit);
                      visit.picture("after-guard");
                  }};

const Walk fight{"guild-war-fight", "warLeader", [](Visit& visit) {
                     visit.pass(301);
                     openPanel(visit);
                     visit.picture("panel");
                     visit.tap("enter");
                     awaitField(visit);
                     visit.picture("camp");
                     // The enemy enters while the camps are still shut, so he is on the field
                     // before the visitor sets out.
                     Companion enemy(visit, "warEnemy");
                     enemy.game.get<GuildWarMgr>().enter();
                     visit.waitFor("the enemy", [&] { return fieldOf(enemy.game) != nullptr; });
                     visit.tap("size");
                     visit.pass(warCampTime);
                     visit.picture("open");
                     // The same tower as middleTower, the one that pays twice.
                     constexpr int crown = 100;
                     march(visit, visit.game(), crown);
                     visit.picture("crown-tower");
                     visit.tap("tower_100/tap", 4);
                     // Taking a tower lasts some seconds. This picture shows it under way, and the
                     // further wait of 8 lets it finish before the next one.
                     visit.picture("taking");
                     visit.wait(8);
                     visit.picture("taken");
                     // Sooner or later somebody comes for him.
                     visit.waitFor(
                         "a fight", [&] { return visit.game().scenes.getScene()->getSceneId() == battleScene; }, 200);
                     visit.wait(9);
                     visit.picture("fight");
                     awaitField(visit);
                     visit.picture("back");
                     // The fight may have gone either way. The button can only be used while
                     // revives holds a time, so without one there is no question to show.
                     if (visit.get<GuildWarMgr>().revives > 0) {
                         visit.tap("revive");
                         visit.picture("question");
                         visit.tap("btn_msgbox_confirm", 2);
                         visit.picture("revived");
                     }
                 }};

}

}
