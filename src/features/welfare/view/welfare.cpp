/*
 * Puts the welfare features into Features: their managers, the page of rewards for levels, the
 * other reward pages and the red dots of both month cards. Most of it is lambdas that fetch
 * ActivityMgr from the game when they run, so pages and dots share its one welfare record and keep
 * none of their own. GrowthNews stands beside the pages: it listens to ActivityMgr's grown and
 * puts up a card that leads to the LEVEL_GIFT tab.
 */
#include "welfare/view/welfare.h"

#include "activity/view/steps_page.h"
#include "city/model/city_signs.h"
#include "game/scene_ids.h"
#include "ui/notices/float_msg.h"
#include "welfare/model/activity_mgr.h"
#include "welfare/view/pages.h"

namespace vq
{

namespace
{

// Tells the lord of the reward for a level that he has just reached.
class GrowthNews final : public ModuleBase
{
public:
    static constexpr const char* key = "growthNews";
    explicit GrowthNews(Game& its) : ModuleBase(its)
    {
        game.get<ActivityMgr>().grown.bind(*this, [this](int level) { tell(level); });
    }

private:
    void tell(int level)
    {
        // News that comes at a bad moment is dropped, not kept for later: with no scene, under
        // guidance, while LEVEL_GIFT is locked, or outside a town.
        const BaseScene* scene = game.scenes.getScene();
        if (!scene || game.get<CitySigns>().guided || !game.unlocks.whyLocked("LEVEL_GIFT").empty() ||
            !isTown(scene->getSceneId()))
            return;
        const FloatMsg news{"LV_GROW_GIFT", "word_growthReward", tr("lord_level", level), "word_receive", "D"};
        const auto card = showFloatMsg(game, news, *this, [this] {
            game.routes.goTo("activity_gather", {{"tabIndex", "LEVEL_GIFT"}});
        });
        // The card may become pointless while it is open, so it follows the reward list and closes
        // once the entry of its own level has reached WelfareCode::next. A card for level 5
        // ignores a change at level 4.
        game.get<ActivityMgr>().welfare.lgu_award.list.bindUpdate(*card,
                                                                  [card, level](int its, const WelfareReward& it) {
                                                                      if (its == level && it.get >= WelfareCode::next)
                                                                          card->closeView();
                                                                  });
    }
};

void addCardDot(Features& features, const char* name, CardKind kind)
{
    // The first function decides whether the dot shows, the second names the fields whose change
    // makes that worth asking again. Both hold `kind` by value, because they run long after this
    // call has returned.
    features.redDots.push_back({RedDot::REWARD_ACTIVITIES, name,
                                [kind](Game& game) -> Value {
                                    return game.unlocks.whyLocked("MONTH_CARD").empty() &&
                                           game.get<ActivityMgr>().canGetMonthCardReward(kind);
                                },
                                [kind](Game& game, RedDotWatch& watch) {
                                    const MonthCard& card = game.get<ActivityMgr>().welfare.card(kind);
                                    watch.on(card.is_get).on(card.end_time);
                                }});
}

}

void registerWelfare(Features& features)
{
    features.manager<ActivityMgr>(true);
    // GrowthNews fetches ActivityMgr in its constructor, so that manager is registered first.
    features.manager<GrowthNews>(true);
    registerActivity(
        features,
        {.page = "app.Activity.view.ActivityGrowupView",
         .picture = "go_level",
         .name = "word_growthReward",
         .about = "growth_about",
         .asks = "growth_step",
         .steps = [](Game& game) { return game.get<ActivityMgr>().growthSteps(); },
         .claim =
             [](Game& game, const ActivityStep& step) {
                 game.get<ActivityMgr>().getReward({WelfareKind::growth, step.index});
             },
         .watch = [](Game& game, RedDotWatch& watch) { watch.on(game.get<ActivityMgr>().welfare.lgu_award.list); },
         .dot = {RedDot::REWARD_ACTIVITIES, "activities_rwd_lord_lv_rwd"},
         .unlock = "LEVEL_GIFT",
         .refresh = [](Game& game) { game.get<ActivityMgr>().viewActivity(); },
         .dress = [](Game&, const ActivityStep& step, ClaimableRow& row) { row.badge = std::to_string(step.target); }});
    registerRewardPages(features);
    registerFeast(features);
    registerTopUpRanking(features);
    addCardDot(features, "rwd_com_month_card_1", CardKind::normal);
    addCardDot(features, "rwd_com_month_card_2", CardKind::vip);
}

}
