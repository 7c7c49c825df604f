/*
 * Registers the managers, widget, screens and opening path of the formation feature, and the red
 * dot for heroes who need adjusting. The dot reads heroesToAdjust, which the formation screen
 * fills on each refresh and empties when it is left.
 */
#include "formation/view/formation.h"

#include "formation/model/formation_mgr.h"
#include "formation/view/area.h"
#include "formation/view/pages.h"
#include "sim/constants.h"
#include "ui/windows/rules_view.h"

namespace vq
{

IconData headOf(const Hero& hero)
{
    // Health and anger become -1 where the hero has no such value, which keeps that apart from a
    // real 0.
    return {.id = hero.id,
            .lv = hero.lv,
            .star = hero.star,
            .military_lv = hero.military_lv,
            .type = hero.type,
            .hp_rate = float(hero.rate_hp.value_or(-1)),
            .anger_rate = hero.anger ? float(*hero.anger / sim::fullAnger) : -1};
}

void openSoldierIntro(Game& game)
{
    showRules(game, {"arms_attribute_tips"}, "arms_introduce");
}

void registerFormation(Features& features)
{
    features.manager<FormationMgr>();
    features.manager<UserBattleMgr>(true);
    registerWidget<FormationAreaPanel>(features, "formation_area");
    registerFormationView(features);
    registerCompareView(features);
    registerHeroInBattleView(features);
    features.target("view_formation", [](Game& game, const Value&) {
        game.get<FormationMgr>().toOpenView(FormationPath::eFormationNor);
    });
    features.redDots.push_back(
        {RedDot::FORMAT_SOLDIER, "",
         [](Game& game) {
             // Each hero becomes a key set to true; with nobody to adjust the object stays empty.
             Value lit = Value::object();
             for (const std::string& hero : game.get<FormationMgr>().heroesToAdjust.get())
                 lit[hero] = true;
             return lit;
         },
         [](Game& game, RedDotWatch& watch) { watch.on(game.get<FormationMgr>().heroesToAdjust); }});
}

}
