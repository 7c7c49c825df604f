#include "welfare/view/welfare.h"

#include "activity/view/steps_page.h"
#include "lord/model/lord_mgr.h"
#include "welfare/model/activity_mgr.h"
#include "welfare/view/pages.h"

namespace vq
{

namespace
{

void addCardDot(Features& features, const char* name, CardKind kind)
{
    features.redDots.push_back(
        {RedDot::REWARD_ACTIVITIES, name,
         [kind](Game& game) -> Value {
             return game.unlocks.whyLocked("MONTH_CARD").empty() && game.get<ActivityMgr>().canGetMonthCardReward(kind);
         },
         [kind](Game& game, RedDotWatch& watch) { watch.on(game.get<ActivityMgr>().welfare.card(kind).is_get); }});
}

}

void registerWelfare(Features& features)
{
    features.manager<ActivityMgr>(true);
    registerActivity(
        features,
        {.page = "app.Activity.view.ActivityGrowupView",
         .picture = "go_level",
         .name = "word_growthReward",
         .about = "growth_about",
         .asks = "growth_step",
         .steps = [](Game& game) { return growthSteps(game.get<ActivityMgr>().welfare); },
         .claim =
             [](Game& game, const ActivityStep& step) {
                 game.get<ActivityMgr>().getReward({WelfareKind::growth, step.index});
             },
         .watch = [](Game& game, RedDotWatch& watch) { watch.on(game.get<ActivityMgr>().welfare.lgu_award.list); },
         .dot = {RedDot::REWARD_ACTIVITIES, "activities_rwd_lord_lv_rwd"},
         .unlock = "LEVEL_GIFT",
         .refresh = [](Game& game) { game.get<ActivityMgr>().viewActivity(); }});
    registerRewardPages(features);
    registerFeast(features);
    registerTopUpRanking(features);
    addCardDot(features, "rwd_com_month_card_1", CardKind::normal);
    addCardDot(features, "rwd_com_month_card_2", CardKind::vip);
}

}
