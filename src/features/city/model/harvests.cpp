/*
 * Turns a tap on a building into an immediate credit in the purse and a delayed request. A tap is
 * noted in taps_ and its slot queued; send() then hands the whole queue to win_ as one request.
 * settle() and answered() reconcile the purse with the reply, and answered() removes the taps. A
 * slot thus stays in taps_ from its tap to its answer, which keeps it from being harvested twice.
 */
#include "city/model/harvests.h"

#include "city/model/city_mgr.h"
#include "city/rules/works.h"
#include "game/plot_event.h"
#include "session/rules/session.h"

namespace vq
{

// clang-format off
Harvests::Harvests(CityMgr& manager)
    : city_(manager),
      win_(manager, {.rule = [this](Ledger& me, auto& asked, auto&) { settle(me, asked); },
                     .done = [this](auto& asked, auto&) { answered(asked, true); },
                     .refused = [this](auto& asked, auto& reply) {
                         answered(asked, false);
                         showRefusal(city_.game, reply.msg);
                     },
                     .silent = true})
// clang-format on
{
    // An amount that the server tells doesn't hold our credit, so there is nothing to take back after that.
    city_.game.network.onBlock(*this, "money", [this](const Value& money) {
        const double told = city_.game.serverTime.now();
        // The tap itself stays, so its slot is still blocked until the answer; with a credit of 0,
        // settle() and a refusal subtract nothing.
        for (auto& [slot, tap] : taps_)
            if (money.contains(tap.letter) && !city_.game.user.isToldSince(tap.letter, told))
                tap.credit = 0;
    });
}

void Harvests::pushHarvestRequestToQueue(int slot)
{
    // In seconds from the latest tap, as each new one restarts the timer: taps at 0, 0.6 and 1.2
    // go out together at 2.2.
    constexpr double delay = 1;
    const auto made = city_.productionAt(slot);
    if (!made || made->amount == 0 || taps_.contains(slot))
        return;
    taps_[slot] = {made->letter, made->amount, city_.game.books.now()};
    queue_.push_back(slot);
    credit(made->letter, made->amount);
    delay_.end();
    city_.game.timers.performWithDelay(
        delay_, [this] { send(); }, delay);
    city_.harvested.raise(slot, made->letter, made->amount);
    city_.changed.raise();
}

void Harvests::flush(std::function<void()> then)
{
    send();
    if (!win_.waiting())
        return then();
    // The mask lives in the stored function, so clearing following_ lifts it as well, without
    // calling `then`.
    following_.push_back([then = std::move(then), mask = city_.game.loading.take()] { then(); });
}

void Harvests::send()
{
    // Emptying the queue here lets later taps form a new batch. The callback does nothing but
    // carry a hold; once the last hold is gone, following_ is cleared.
    if (!queue_.empty())
        win_({std::exchange(queue_, {})}, *this, [onItsWay = underWay_.take()](const NoAnswer&) {});
}

std::int64_t Harvests::tappedAt(int slot) const
{
    return taps_.contains(slot) ? taps_.at(slot).time : 0;
}

// Takes the credit out of the purse again, as the harvest's rule adds what was made.
void Harvests::settle(Ledger& me, const Harvest& asked) const
{
    // Reads the taps, so it has to run before answered() extracts them.
    auto& purse = me.mine<ActorInfo>().user_info.score;
    for (const int slot : asked.build_list)
        purse.set(taps_.at(slot).letter, purse.get(taps_.at(slot).letter) - taps_.at(slot).credit);
}

void Harvests::answered(const Harvest& asked, bool granted)
{
    // A batch raises one pair of events, however many slots it had, and the letter named is that
    // of its last slot.
    Tap last;
    for (const int slot : asked.build_list) {
        last = taps_.extract(slot).mapped();
        if (!granted)
            credit(last.letter, -last.credit);
    }
    city_.changed.raise();
    if (granted) {
        city_.game.events.dispatchEvent({PlotEvent::HarvestResources, {{"resId", last.letter}}});
        city_.game.events.dispatchEvent({CityEvent::COLLECT_RES});
    }
    if (!win_.waiting())
        for (const auto& then : std::exchange(following_, {}))
            then();
}

void Harvests::credit(const std::string& letter, std::int64_t amount)
{
    auto& purse = city_.game.user.score();
    // The credit may have been spent before it is taken back: 10 in the purse and a refused 30
    // give 0, not -20.
    purse.set(letter, std::max<std::int64_t>(purse.get(letter) + amount, 0));
}

}
