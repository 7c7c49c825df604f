/*
 * Plugs the city into the game. registerCity adds the manager, the facts other features can ask
 * for, a red dot, a tap target, the widgets that layouts name, and the windows. The callbacks
 * fetch CityMgr from the game they are given when they run, so nothing of a particular game is
 * held here. A tap on the second crew's icon leads to an offer, to a building or to a tip.
 */
#include "city/view/dialogs/dialogs.h"

#include "city/view/dialogs/dialog.h"
#include "city/view/dialogs/effect_desc.h"
#include "city/view/dialogs/job_buttons.h"
#include "city/view/dialogs/jobs.h"
#include "city/view/dialogs/requirement_list.h"
#include "core/days.h"
#include "overlay/model/ui_mgr.h"
#include "ui/tips/tips_lord.h"

namespace vq
{

namespace
{

// A tap on the icon of the second crew: it is offered, or the player is shown what it is doing.
void showSecondQueue(Game& game, const Value&)
{
    CityMgr& city = game.get<CityMgr>();
    const Town town = city.town();
    // Zero means there is no second crew at present, so it is offered for sale.
    if (town.getQueueFinishTime() == 0)
        return openBuyQueueView(game);
    // While the crew has a job, the tap leads to the slot it is working on. The tip below is for
    // an idle crew.
    for (const Job& job : town.getTimeQueue())
        if (job.queue == 2)
            return city.openBuildSelectView(job.slot);
    // The finish time counts from now, so town.now is added to get the moment at which the tip's
    // countdown ends. Without an icon to point at, a plain message has to do.
    if (Node* icon = game.get<CommunicateUIMgr>().getIcon("second_queue"))
        showTips(*icon, UntilTips{"word_validityPeriod", tr("queue_tips4") + "\n" + tr("queue_tips3"), game.serverTime,
                                  double(town.now + town.getQueueFinishTime())});
    else
        game.prompts->showMsg("queue_tips4");
}

}

void registerCity(Features& features)
{
    features.manager<CityMgr>(true);
    features.fact(Fact::buildingLevel,
                  [](Game& game, const std::string& kind) { return game.get<CityMgr>().town().levelOf(kind); });
    // The cast cuts off the day that is still running, so the count is 0 until a full day has
    // passed since the start.
    features.fact(Fact::serverDay, [](Game& game, const std::string&) {
        return int((game.books.now() - game.user.actorInfo.s_start_time) / secondsADay);
    });
    features.redDots.push_back({RedDot::SOLDIER, "up_grade",
                                [](Game& game) { return game.get<CityMgr>().town().bolExistSoldierCanUpgrade(); },
                                [](Game& game, RedDotWatch& watch) {
                                    // The dot is worked out again on these signals. If the check
                                    // above comes to depend on something else, its signal belongs
                                    // here as well.
                                    watch.on(game.get<CityMgr>().soldiers).on(CityEvent::SOLDIER_LV_UP);
                                    watch.on(CityEvent::BUILDING_BUILD).on(CityEvent::BUILDING_LVUP);
                                }});
    features.target("view_second_queue", showSecondQueue);

    registerWidget<EffectDescView>(features, "effects");
    registerWidget<JobButtons>(features, "job_buttons");
    registerWidget<RequirementList>(features, "requirements");
    for (const auto add : {registerBuildingDialogs, registerBarracks, registerArmyDialogs, registerTrainingGround,
                           registerHospital, registerInstitute, registerExpPool, registerUseItem, registerCastleDialogs,
                           registerCastleMoment, registerCityNotices})
        add(features);
}

}
