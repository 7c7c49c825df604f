#include "tour/formation_steps.h"
#include "tour/walk.h"

namespace vq
{

namespace
{

void fight(Visit& visit, int level)
{
    openSparring(visit, level, {.hero_exp = 120});
    visit.tap("duel");
    watchUntil(visit, UserBattleMgr::resultView);
    visit.wait(5);
}

const Walk victory{"result-victory", "lord60", [](Visit& visit) {
                       fight(visit, 2);
                       visit.picture("spoils");
                       visit.tap("damage_analysis");
                       visit.picture("analysis");
                       visit.tap("leader");
                       visit.picture("one-team");
                   }};

const Walk wornOut{"result-worn-out", "worn_army", [](Visit& visit) {
                       openSparring(visit, 110);
                       visit.tap("duel");
                       visit.picture("too-few-soldiers");
                       visit.tapText("word_adjustS");
                       visit.picture("short-team");
                       visit.tap("frame_close");
                       visit.tap("duel");
                       visit.tapText("word_battle");
                       watchUntil(visit, UserBattleMgr::resultView);
                       visit.wait();
                       visit.tap("close");
                       visit.picture("no-beds");
                   }};

const Walk defeat{"result-defeat", "lord60", [](Visit& visit) {
                      fight(visit, 110);
                      visit.picture("tips");
                  }};

}

}
