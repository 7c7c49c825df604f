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

// Says what an item gave: so many times `unit` of its effect.
ServerAction<UseVipItem, VipStanding>::How telling(Game& game, const char* news, const char* effect, int unit)
{
    return {.done = [&game, news, effect, unit](auto& use, auto&) {
        game.prompts->showMsg(tr(news, game.device.tables.get<ItemKind>().at(use.item_id).gives(effect) / unit));
    }};
}

}

VipMgr::VipMgr(Game& its)
    : MgrBase(its, "app.vip.VipMgr"), activateVip(*this, telling(its, "vip_prescriptionT", "vip_time", 3600)),
      addVipPoint(*this, telling(its, "vip_integralT", "vip_score", 1)),
      getVipGift(*this, {.done = [this](auto&, auto& gift) { showRewards(game, {gift.item_list}); }}),
      getSVipReward(*this, {.done = [this](auto&, auto& gift) { showRewards(game, {gift.reward_list}); }})
{
    keepLater(vip);
    vip.until.bindWrites(*this, [this](std::int64_t until) { followTime(until); });
    vip.gifts.bindUpdate(*this, [this](int, const VipGift&) { followGifts(); });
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
    // The time is written without `takeOverTime`, which would first fill the city's pool at the speed that holds
    // without VIP time. But since the server told of the city, the pool has filled at the speed of this time.
    const auto left = readWire<VipTime>(blocks.block(VipTime::block));
    game.books.change([&](Ledger& me) { me.mine<Vip>().until = me.now() + left.vip_time; });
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
    // Draws come and go with VIP time, and only the server counts them.
    if (std::exchange(runs_, end > game.serverTime.now()) != runs_)
        requestVipGiftData();
}

// Asks anew when the next gift's time is over, so that its red dot goes, too.
void VipMgr::followGifts()
{
    std::int64_t next = 0;
    for (const auto& [level, gift] : vip.gifts)
        if (gift.until && isWaiting(gift, game.books.now()) && (next == 0 || *gift.until < next))
            next = *gift.until;
    callAt(game, untilGiftEnds_, next > 0 ? double(next) + 1 : 0, [this] { requestVipGiftData(); });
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
