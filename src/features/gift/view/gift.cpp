/*
 * Brings the gifts into the game: their manager, the windows and red dots, and the novice gift
 * that opens by itself. The novice days and the week's top-ups share the general activity page,
 * each described by where its steps come from, how one is claimed and which values it watches. The
 * steps come from the same rules that check a claim, and the claim goes through GiftMgr's
 * requests.
 */
#include "gift/view/gift.h"

#include "activity/view/steps_page.h"
#include "game/game_scene.h"
#include "gift/view/pages.h"
#include "lord/model/lord_mgr.h"
#include "overlay/model/ui_mgr.h"
#include "vip/model/vip_mgr.h"

namespace vq
{

namespace
{

// A young account's gift opens by itself, behind the greeting of the day.
void openNoviceGift(GameScene& scene)
{
    // The listener belongs to the scene but captures only the game. An empty answer from whyLocked
    // means unlocked; the gift must also have something to take.
    scene.game.events.addTaskListener(scene, VipMgr::dayGreeted, [&game = scene.game](const TaskEvent&) {
        if (game.unlocks.whyLocked("LOGINNOVICE").empty() && game.get<GiftMgr>().canGetNewLoginGift())
            game.scenes.openSeq(GiftMgr::noviceView);
    });
}

}

void registerGifts(Features& features)
{
    features.manager<GiftMgr>(true);
    // The index sent with a claim is the day itself, as noviceSteps uses it for both index and
    // target.
    registerActivity(
        features,
        {.page = GiftMgr::noviceView,
         .picture = "go_gift",
         .name = "word_LOGINNOVICE",
         .about = "LOGINNOVICE_tips3",
         .asks = "word_manyday",
         .steps = [](Game& game) { return noviceSteps(game.books); },
         .claim = [](Game& game, const ActivityStep& step) { game.get<GiftMgr>().getNewLoginReward({step.index}); },
         .watch =
             [](Game& game, RedDotWatch& watch) {
                 // These are the two values from which noviceSteps works out the states.
                 const Gifts::Novice& gift = game.get<GiftMgr>().gifts.noobView;
                 watch.on(gift.login_days).on(gift.state);
             },
         .dot = {RedDot::NOOB_LOGIN_GIFT, "day"},
         .unlock = "LOGINNOVICE",
         .standing =
             [](Game& game) { return tr("LOGINNOVICE_tips1", game.get<GiftMgr>().gifts.noobView.login_days.get()); },
         .inOrder = true});
    registerActivity(
        features,
        {.page = GiftMgr::periodView,
         .picture = "go_payment",
         .name = "word_cumulativeValue",
         .about = "D_payment_tips4",
         .asks = "news_activity_type_1",
         .steps = [](Game& game) { return periodSteps(game.books); },
         .claim = [](Game& game,
                     const ActivityStep& step) { game.get<GiftMgr>().requestGetTotalPaymentReward({step.index}); },
         .watch =
             [](Game& game, RedDotWatch& watch) {
                 // The lord's level is watched too, as a reward may need one besides the diamonds.
                 // The period's number and its svip are plain fields and can't be watched.
                 const Gifts::Period& period = game.get<GiftMgr>().gifts.week_accumulated;
                 watch.on(period.total_buy).on(period.list).on(period.ends).on(game.get<UserLordMgr>().lord.lv);
             },
         .dot = {RedDot::REWARD_COM, "rwd_total_payment"},
         .refresh = [](Game& game) { game.get<GiftMgr>().requestTotalPayment(); },
         .ends = [](Game& game) { return std::optional(double(game.get<GiftMgr>().gifts.week_accumulated.ends)); },
         .standing =
             [](Game& game) { return tr("Cumupayment_1", game.get<GiftMgr>().gifts.week_accumulated.total_buy.get()); },
         .go = "payDiamond",
         .goWords = "get_way_21",
         .ranked = [](Game& game) { return game.get<CommunicateUIMgr>().offers.contains("PAYMENT_RANKING"); }});
    registerFirstTopUp(features);
    registerTotalLogin(features);
    registerTarget(features);
    // Added for every scene, because the listener is bound to the scene in which it was set up.
    features.inEveryScene.push_back(openNoviceGift);
}

}
