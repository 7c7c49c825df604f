/*
 * Two scripted walks through the giants' windows and their map, with pictures taken on the way.
 * Each is one straight run in which a tap needs the window that the step before has opened, so
 * steps can't be moved or dropped singly. The first looks at the list while nobody is there; the
 * second goes through a whole visit, from the inspiration to the handing out of a chest.
 */
#include "tour/boss_steps.h"
#include "tour/walk.h"

namespace vq
{

namespace
{

// The list while nobody is here, with all that it leads to.
const Walk waiting{"world-boss-list", "guildLife", [](Visit& visit) {
                       awaitGiant(visit);
                       // Time has to pass before the list is opened, since this walk wants to see
                       // it without a giant.
                       visit.pass(2700);
                       visit.game().routes.goTo("world_boss");
                       visit.wait();
                       visit.picture("gone");
                       visit.tap("rules");
                       visit.picture("rules");
                       visit.back();
                       visit.tap("rewards");
                       visit.picture("rewards");
                       visit.tap("log");
                       visit.picture("nothing-given");
                       // The log was opened from the rewards, so it takes two closings to get back
                       // to the list.
                       visit.tap("frame_close");
                       visit.tap("frame_close");
                       visit.tap("record");
                       visit.picture("record");
                   }};

// A giant is here: the lord joins the others, strikes, rests, and sees him fall. His guild wins chests.
const Walk fight{"world-boss-fight", "guildLife", [](Visit& visit) {
                     awaitGiant(visit);
                     visit.game().routes.goTo("world_boss");
                     visit.wait();
                     visit.picture("here");
                     visit.tap("inspire");
                     visit.picture("question");
                     visit.tap("btn_msgbox_confirm");
                     visit.tap("fight", 0);
                     WorldBossScene* table = &awaitTable(visit);
                     visit.picture("arrival");
                     // A copy, not the pointer: the manager's list may be replaced during the
                     // walk, and the id is still needed for the taps below.
                     const WorldBoss giant = *visit.get<WorldBossMgr>().present();
                     visit.tap("mini_" + giant.id, 7);
                     visit.picture("before-the-giant");
                     visit.tap("boss_" + giant.id + "/tap");
                     visit.picture("shielded");
                     visit.tap("formation");
                     visit.picture("formation");
                     visit.back();
                     // The panel slides for 2 seconds and ignores taps meanwhile. The 2.5 outlasts
                     // that, so the second tap does bring it back.
                     visit.tap("slide", 2.5);
                     visit.picture("panel-away");
                     visit.tap("slide", 2.5);
                     table->map().playerRunTo({40, 38});
                     visit.wait(6);
                     visit.picture("lair");
                     visit.tapAt(table->map().getMapLayer().worldOf({1216, table->map().grid.getFlipY(960)}), 0);
                     // How long the change to the battle takes isn't fixed, so the walk waits for
                     // the scene's id.
                     visit.waitFor("the fight",
                                   [&] { return visit.game().scenes.getScene()->getSceneId() == "BattleScene"; });
                     visit.wait(6);
                     visit.picture("fight");
                     visit.get<UserBattleMgr>().quitBattleScene();
                     // The battle has taken the place of the map's scene, so the old pointer must
                     // not be used any more; the scene is fetched anew.
                     table = &awaitTable(visit);
                     visit.picture("rests");
                     visit.tap("revive");
                     // A revival that succeeds sets `revives` to 0, and that makes the display
                     // take its sheet away before the next picture.
                     visit.tap("btn_msgbox_confirm");
                     visit.picture("back-on-his-feet");
                     visit.pass(900);
                     visit.wait(2);
                     visit.picture("half-way");
                     visit.pass(1300);
                     visit.wait(2);
                     visit.picture("fallen");
                     visit.tapText("word_ok");
                     visit.picture("after");
                     visit.tap("record");
                     visit.picture("record");
                     std::string ownRow;
                     // The row with a button may stand anywhere among the first twenty, so each is
                     // tried. The last one found counts; with none, the name stays empty.
                     for (int place = 1; place <= 20; ++place)
                         if (visit.find(fmt::format("guilds/rows/{}/act", place)))
                             ownRow = fmt::format("guilds/rows/{}/act", place);
                     visit.tap(ownRow);
                     visit.picture("chests");
                     // An allotment needs both a receiver and a chest, so both are chosen before
                     // "ok".
                     visit.tap("members/rows/1/act");
                     visit.tap("chests/WBB1");
                     visit.picture("choice");
                     visit.tap("ok");
                     visit.picture("given");
                 }};

}

}
