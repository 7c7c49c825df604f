/*
 * Keeps the tavern's allowance in step with the server and spreads each change. An answer to
 * either request ends in one of the two take methods, which turns seconds into moments on the
 * server's clock and calls publish. From there the allowance, the bubble over the building and the
 * timers for the next free summon are renewed; the phone's notice is pushed after it.
 */
#include "tavern/model/summon_mgr.h"

#include "city/model/city_signs.h"
#include "game/plot_event.h"
#include "setting/model/push_notices.h"

namespace vq
{

namespace
{

// The summons that can be free; those of ten have no free moment.
constexpr SummonType singles[] = {SummonType::ONE, SummonType::ONE_TOP};

}

SummonMgr::SummonMgr(Game& its)
    : MgrBase(its, "app.city.SummonMgr"),
      requestSummon(*this, {.done = [this](auto& asked, auto& drawn) { take(asked.type, drawn); }}),
      viewLottery_(*this, {.done = [this](auto&, auto& info) { take(info); }, .silent = true})
{
    game.events.addTaskListener(*this, PlotEvent::EnterCity, [this](const TaskEvent&) { requestSummonView(); });
    game.events.addTaskListener(*this, PlotEvent::NewDay, [this](const TaskEvent&) {
        // Asks again only if the allowance was known, as the old day's counts no longer hold.
        // Otherwise the entry into the city does the first asking.
        if (allowance.get())
            viewLottery_();
    });
    game.get<PushNoticeHelp>().follow(PnId::SUMMON_FREE, [this] {
        std::vector<Notice> due;
        // A type gives a notice only while its free moment lies ahead: none if the allowance is
        // unknown, used up or free right now.
        for (const SummonType type : singles)
            if (const auto at = allowance.get() ? allowance.get()->freeAt(type) : std::nullopt; at && !isFree(type))
                due.push_back({.tag = bolTopSummon(type) ? 2 : 1, .time = at});
        return due;
    });
}

void SummonMgr::requestSummonView()
{
    if (!allowance.get())
        viewLottery_();
}

bool SummonMgr::isFree(SummonType type) const
{
    return allowance.get() && allowance.get()->isFree(type, game.serverTime.now());
}

int SummonMgr::getCurSummonNum() const
{
    // An unknown allowance counts as nothing bought. With 20 a day and 23 bought the result is 0,
    // not -3.
    return std::max(0, goldSummonsADay(game.books) - allowance->value_or(SummonAllowance()).goldBought);
}

const char* SummonMgr::obstacleTo(SummonType type) const
{
    // Lack of diamonds is not reported here, since top summons pass at once.
    if (bolTopSummon(type) || isFree(type))
        return nullptr;
    const SummonPrice& price = priceOf(game.device.tables, type);
    if (!game.user.checkItem(price.cost_type, price.cost_num))
        return "msg_code_3";
    // A single summon is left to the server, which may refuse it.
    return type == SummonType::TEN && getCurSummonNum() < drawsOf(type) ? "pub_tips7" : nullptr;
}

void SummonMgr::take(const SummonInfo& info)
{
    const double now = game.serverTime.now();
    publish(
        {now + double(info.free_normal.time), now + double(info.free_top.time), info.free_normal.num, info.gold_times});
    game.get<PushNoticeHelp>().push(PnId::SUMMON_FREE);
}

void SummonMgr::take(SummonType type, const Drawn& drawn)
{
    SummonAllowance left = allowance->value_or(SummonAllowance());
    // What the answer leaves out keeps its old value, and a ten does not touch the free moments.
    left.goldBought = drawn.gold_times.value_or(left.goldBought);
    const double next = game.serverTime.now() + double(drawn.next_free_time.value_or(0));
    if (type == SummonType::ONE) {
        left.goldFree = drawn.free_num.value_or(0);
        left.goldAt = next;
    } else if (type == SummonType::ONE_TOP) {
        left.topAt = next;
    }
    publish(left);
    game.get<PushNoticeHelp>().push(PnId::SUMMON_FREE);
    game.events.dispatchEvent({PUB_DRAW, {{"type", static_cast<int>(type)}, {"num", drawn.reward.size()}}});
}

void SummonMgr::publish(const SummonAllowance& fresh)
{
    allowance = std::optional(fresh);
    game.get<CitySigns>().freeSummon = std::ranges::any_of(singles, [this](SummonType type) { return isFree(type); });
    // Drops the timers of the last call, so they do not pile up. One of them may be the caller,
    // which is why it hands over a copy of its captured allowance.
    waiting_.endTies();
    // Publishes the same values again once the moment has come: only the clock has moved, but
    // isFree now answers differently. A type without a free moment counts as 0 and gets no timer.
    for (const SummonType type : singles)
        if (const double left = fresh.freeAt(type).value_or(0) - game.serverTime.now(); left > 0)
            game.timers.performWithDelay(
                waiting_, [this, fresh] { publish(SummonAllowance(fresh)); }, left);
}

}
