#include "vip/model/vip_mgr.h"

#include "bag/model/gained.h"
#include "charge/model/charge_mgr.h"
#include "city/rules/works.h"
#include "game/call_at.h"
#include "game/plot_event.h"
#include "lord/model/lord_mgr.h"

namespace vq
{

namespace
{

// For an item of a type. `news` says what it gave: so many times `unit` of its effect.
ServerAction<UseVipItem, VipStanding>::How taking(Game& game, ItemType type, const char* news, const char* effect,
                                                  int unit)
{
    return {.rule =
                [type](Ledger& me, auto& use, auto& standing) {
                    takeVipItem(me, use, type);
                    takeOverStanding(me, standing);
                },
            .done =
                [&game, news, effect, unit](auto& use, auto&) {
                    game.prompts->showMsg(
                        tr(news, game.device.tables.get<ItemKind>().at(use.item_id).gives(effect) / unit));
                }};
}

void takeTime(Ledger& me, const VipTime& left)
{
    measurePool(me);
    me.mine<Vip>().until = me.now() + left.vip_time;
}

void takeSvip(Ledger& me, const SvipStanding& told)
{
    Vip& vip = me.mine<Vip>();
    vip.svip_lv = told.svip_lv;
    vip.diamond_charge = told.diamond_charge;
    vip.reward_state.updateTo(told.reward_state);
}

}

VipMgr::VipMgr(Game& its)
    : MgrBase(its, "app.vip.VipMgr"),
      activateVip(*this, "FeedAction.activateVip", taking(its, ItemType::VIPA, "vip_prescriptionT", "vip_time", 3600)),
      addVipPoint(*this, "FeedAction.addVipPoint", taking(its, ItemType::VIPC, "vip_integralT", "vip_score", 1)),
      initVip(*this, "FeedAction.vipView",
              {.rule = [](Ledger& me, auto&, auto& left) { takeTime(me, left); }, .silent = true}),
      initSVip(*this, "FeedAction.svipView",
               {.rule = [](Ledger& me, auto&, auto& told) { takeSvip(me, told); }, .silent = true}),
      requestVipGiftData(*this, "FeedAction.vipLevelGiftView",
                         {.rule = [](Ledger& me, auto&, auto& told) { takeOverGifts(me, told); }, .silent = true}),
      getVipGift(*this, "FeedAction.getVipGift",
                 {.rule = [](Ledger& me, auto& of, auto& gift) { takeVipGift(me, of.index, gift.item_list); },
                  .done = [this](auto&, auto& gift) { showRewards(game, {gift.item_list}); }}),
      getSVipReward(*this, "FeedAction.getSvipReward",
                    {.rule = [](Ledger& me, auto& of, auto& gift) { takeSvipReward(me, of.index, gift.reward_list); },
                     .done = [this](auto&, auto& gift) { showRewards(game, {gift.reward_list}); }}),
      getVipLotteryItems(*this, "FeedAction.vipLotteryView"),
      getVipLotteryItem(*this, "FeedAction.vipLottery",
                        {.rule = [](Ledger& me, auto&, auto& won) { takeLotteryPrize(me, won.item_list); }})
{
    keepLater(vip);
    vip.until.bindWrites(*this, [this](std::int64_t until) { followTime(until); });
    game.events.addTaskListener(*this, paymentSuccess, [this](const TaskEvent&) { initSVip(); });
    game.events.addTaskListener(*this, PlotEvent::EnterForeground, [this](const TaskEvent&) {
        if (!game.user.uid().empty())
            initVip();
    });
    game.events.addTaskListener(*this, PlotEvent::NewDay, [this](const TaskEvent&) { requestVipGiftData(); });
    // The gifts may have opened with his level.
    game.events.addTaskListener(*this, UserLordMgr::LORD_LVUP, [this](const TaskEvent& rise) {
        if (!game.unlocks.whyLocked("VIPGIFT").empty())
            return;
        rise.removeMe();
        if (!bolCanGetVipGiftReward(vip, game.books.now()))
            requestVipGiftData();
    });
}

void VipMgr::onLogin(const LoginBlocks& blocks, Hold)
{
    game.books.change([&](Ledger& me) { takeTime(me, readWire<VipTime>(blocks.block(VipTime::block))); });
    initSVip();
    requestVipGiftData();
}

void VipMgr::followTime(std::int64_t until)
{
    const auto end = static_cast<double>(until);
    callAt(game, untilEnd_, end > game.serverTime.now() ? end : 0, [this] {
        game.books.change([](Ledger& me) {
            measurePool(me);
            me.mine<Vip>().until = 0;
        });
    });
}

std::vector<std::string> VipMgr::itemsOf(ItemType type) const
{
    std::vector<std::string> ids;
    const auto& items = game.device.tables.get<ItemKind>();
    for (const auto& [id, kind] : items)
        if (kind.type == type)
            ids.push_back(id);
    std::ranges::stable_sort(ids, std::greater(), [&](const std::string& id) { return items.at(id).sort; });
    return ids;
}

}
