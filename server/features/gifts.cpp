/*
 * Keeps a lord's count of days and of weekly top-ups, and hands out the gifts that hang on them.
 * Each giver first fills a record of what is to be given, passes it to the action's rule, and only
 * then adds what is known afterwards, such as a new hero's sword. Both counters live in the Gifts
 * record. The weekly period is brought up to date by periodOf whenever it is asked for, so its
 * callers go through that first.
 */
#include "server/features/gifts.h"

#include "core/days.h"
#include "gift/rules/actions.h"
#include "hero/rules/attributes.h"
#include "server/engine/actions.h"
#include "server/features/chat/notices.h"
#include "server/features/invented_lords/lords.h"
#include "server/features/sign_in.h"
#include "session/rules/session.h"
#include "vip/rules/vip.h"

// Gifts for coming and for topping up, and the targets of a young lord.

namespace vq::server
{

namespace
{

void countDays(Call& call)
{
    Gifts& gifts = call.mine<Gifts>();
    const int more = int(uncountedDays(call, gifts.day).size());
    gifts.login_days = gifts.login_days + more;
    gifts.noobView.login_days = gifts.noobView.login_days + more;
    // An empty list would say that all have been taken.
    for (int index = 1; index <= totalLogins; ++index)
        if (!gifts.login_days_fn.contains(index))
            gifts.login_days_fn.set(index, 0);
}

// Weeks are counted from the world's first day.
Gifts::Period& periodOf(Call& call)
{
    constexpr std::int64_t length = 7 * secondsADay;
    Gifts& gifts = call.mine<Gifts>();
    Gifts::Period& period = gifts.week_accumulated;
    // Whole weeks since the opening day. On day 15 after it the division gives 2, and that week
    // began 14 days after the opening.
    const std::int64_t opening = dayStart(double(worldOpening(call))), week = (call.now() - opening) / length;
    // The exchange stores the new week and yields the old one, so the key, the vip level and the
    // list of taken steps change only when the week does.
    if (std::exchange(gifts.week, week) != week) {
        // Periods go round: were the last one 4, week 5 would give 5 % 4 + 1 = 2.
        period.activity_key = int(week % lastPeriod(call.tables())) + 1;
        period.svip = call.mine<Vip>().svip_lv;
        period.list.updateTo({});
    }
    const std::int64_t began = opening + week * length;
    period.total_buy = call.deeds("payment", "", began);
    period.last_time = began + length - call.now();
    return period;
}

// Of a hero who has just come.
std::int64_t swordOf(Call& call, const std::string& hero)
{
    return call.need(call.mine<Heroes>().had.find(hero)).sword;
}

FirstTopUpTaken giveForFirstTopUp(Call& call)
{
    const std::string& hero = firstTopUp(call).hero;
    // Has to be read before the gift is taken, for afterwards the hero may be there because of it.
    FirstTopUpTaken taken{.to_soul = call.count(hero) > 0};
    takeFirstTopUp(call, {}, taken);
    taken.sword = swordOf(call, hero);
    raiseNotice(call, {.type = SYSTEM_MSG_TYPE::GAIN_FST_PAY_GIFT});
    return taken;
}

TotalLoginTaken giveForDays(Call& call, const GiftIndex& of)
{
    const TotalLogin& row = totalLogin(call, of.index);
    const bool isHere = call.count(row.giving_hero) > 0;
    TotalLoginTaken taken{.item_list = row.reward};
    if (isHere)
        taken.h_list = {.hero = row.giving_hero, .num = row.to_ss_num};
    else
        taken.h_list = {.hero_idu = row.giving_hero, .id = row.giving_hero};
    takeTotalLogin(call, of, taken);
    if (!isHere)
        taken.h_list.sword = swordOf(call, row.giving_hero);
    raiseNotice(call, {.type = SYSTEM_MSG_TYPE::GAIN_ADDITIVE_LG_GIFT});
    return taken;
}

PeriodRewardTaken giveForTopUps(Call& call, const GiftIndex& of)
{
    periodOf(call);
    PeriodRewardTaken taken;
    // When no step has this index the list stays empty, and the rule is still asked.
    for (const ActivityStep& step : periodSteps(call))
        if (step.index == of.index)
            taken.item_list = step.rewards;
    takePeriodReward(call, of, taken);
    return taken;
}

}

std::string heroOfTarget(Call& call)
{
    // Walks on from the target after the last one passed. A met target whose hero is not wanted is
    // stepped over; the first unmet one ends the search, so heroes of later targets aren't named
    // early.
    for (int id = call.mine<Gifts>().target_id + 1; const GrowthTarget* row = findTarget(call.tables(), id); ++id)
        if (!row->hero.empty() && call.mine<Lord>().lv >= row->lord_lv && call.count(row->hero) == 0)
            return row->hero;
        else if (!isTargetMet(call, *row))
            break;
    return {};
}

void addGifts(Actions& actions)
{
    actions.keep<Gifts>();
    actions.newAccount(countDays);
    actions.common<SignInSteps>()->push_back([](Call& call) {
        if (call.mine<Lord>().lv > 0)
            countDays(call);
    });
    actions.onEnter([](Call& call) {
        periodOf(call);
        call.answer(writeRecord(call.mine<Gifts>()));
    });

    actions.on(action::takeFirstTopUp, giveForFirstTopUp);
    actions.on(action::takeTotalLogin, giveForDays);
    actions.on(action::takeNoviceDay);
    actions.on(action::viewPeriod, [](Call& call) { return periodOf(call); });
    actions.on(action::takePeriodReward, giveForTopUps);
    actions.on(action::passTargets);

    // Has come for ten days, and tops up for the first time.
    actions.prepared("regular", [](Call& call) {
        call.begin("lord60");
        Gifts& gifts = call.mine<Gifts>();
        gifts.login_days = gifts.noobView.login_days = 10;
        gifts.noobView.state.updateTo({{1, Gifts::taken}, {2, Gifts::taken}});
    });
}

}
