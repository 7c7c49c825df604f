/*
 * Checks and carries out the taking of gifts on a Ledger, which gives both the player's state and
 * the tables. A gift must be earned and not yet taken; then it is marked and its goods are
 * granted. Novice days and period rewards are first worked out as lists of steps, which the
 * windows show as well, so what is displayed as ready is what can be taken. For the first top-up
 * and the total logins the server's answer decides between a hero and his soul stones. Targets are
 * passed one after another, up to the one asked for.
 */
#include "gift/rules/gifts.h"

#include "hero/rules/growth.h"
#include "lord/rules/fashion.h"
#include "session/rules/session.h"
#include "task/rules/tasks.h"
#include "vip/rules/vip.h"

namespace vq
{

namespace
{

// Taken wins over reached: a stored 2 stays taken even if the condition no longer holds.
StepState stateOf(const BindableArray<int, int>& states, int index, bool reached)
{
    return states.get(index) == Gifts::taken ? StepState::taken : reached ? StepState::ready : StepState::locked;
}

// Marks one as taken, and gives what our table has for it.
Items take(Ledger& me, const std::vector<ActivityStep>& steps, BindableArray<int, int>& states, int index)
{
    // An index without a step is refused, and refuse has to leave the function, as step is
    // dereferenced right below.
    const auto step = std::ranges::find(steps, index, &ActivityStep::index);
    if (step == steps.end())
        me.refuse();
    me.require(step->state != StepState::taken, "claim_taken");
    me.require(step->waits(), "claim_locked");
    states.set(index, Gifts::taken);
    return step->rewards;
}

void welcome(Ledger& me, const std::string& hero, const std::optional<std::int64_t>& sword)
{
    // The grant comes first, since the sword can only be set on a hero who is among his own;
    // without a told value the hero keeps the one he has.
    me.grant({{hero, 1}});
    if (Hero* his = me.mine<Heroes>().had.find(hero))
        his->sword = sword.value_or(his->sword);
}

std::string soulStone(const std::string& hero)
{
    return hero + "S";
}

}

const FirstTopUp& firstTopUp(Ledger& me)
{
    return me.table<FirstTopUp>().at("gift");
}

int firstWings(Ledger& me)
{
    // Figure 2 and a giving_fashion of 15 make 2015.
    return 1000 * lookOf(me.mine<Lord>()).figure() + firstTopUp(me).giving_fashion;
}

void takeFirstTopUp(Ledger& me, const NoParams&, const FirstTopUpTaken& told)
{
    auto& gift = me.mine<ActorInfo>().first_pay_gift;
    // Empty means that no top-up was made, 0 that the gift waits, anything else that it is taken.
    // Empty would pass the second check as 0, so it has to be caught here.
    me.require(gift->has_value(), "claim_locked");
    me.require(gift->value_or(0) == 0, "claim_taken");
    gift = 1;
    const FirstTopUp& row = firstTopUp(me);
    me.grant(row.reward);
    giveFashion(me, firstWings(me));
    if (told.to_soul)
        me.grant({{soulStone(row.hero), row.to_ss_num}});
    else
        welcome(me, row.hero, told.sword);
}

const TotalLogin& totalLogin(Ledger& me, int index)
{
    return me.need(me.table<TotalLogin>().find(std::to_string(index)));
}

bool reachesTotalLogin(Ledger& me, int index)
{
    const TotalLogin& row = totalLogin(me, index);
    // Any one of the three is enough: days, VIP level or SVIP level.
    return me.mine<Gifts>().login_days >= row.condition_day ||
           me.mine<ActorInfo>().user_info.vip_lv >= row.condition_vip || me.mine<Vip>().svip_lv >= row.condition_svip;
}

bool isTotalLoginTaken(Ledger& me, int index)
{
    const auto& states = me.mine<Gifts>().login_days_fn;
    // An empty array counts as everything taken, so nothing can be claimed then.
    return states.empty() || states.get(index) == Gifts::taken;
}

bool canGetTotalLogin(Ledger& me, int index)
{
    return !isTotalLoginTaken(me, index) && reachesTotalLogin(me, index);
}

double totalLoginRate(Ledger& me, int days)
{
    constexpr double share = 0.25;
    double rate = 0;
    int before = 0;
    for (int index = 1; index <= totalLogins; ++index) {
        const int day = totalLogin(me, index).condition_day;
        // Between two rewards the bar grows evenly. If they ask for 2 and 6 days, 3 days give 0.25
        // + 0.25 * 1 / 4 = 0.3125. The days have to rise with the index.
        if (days < day)
            return rate + share * double(days - before) / double(day - before);
        rate += share;
        before = day;
    }
    return 1;
}

Items goodsBesideHero(Ledger& me, const TotalLoginTaken& got)
{
    Items goods = got.item_list;
    std::erase_if(goods, [&](const auto& each) { return kindOf(me, each.first).type == ItemType::HS; });
    return goods;
}

void takeTotalLogin(Ledger& me, const GiftIndex& of, const TotalLoginTaken& got)
{
    const int index = of.index;
    me.require(!isTotalLoginTaken(me, index), "claim_taken");
    me.require(reachesTotalLogin(me, index), "claim_locked");
    me.mine<Gifts>().login_days_fn.set(index, Gifts::taken);
    me.grant(goodsBesideHero(me, got));
    // A num above 0 decides for soul stones, whatever id holds. With neither, only the goods come.
    if (got.h_list.num > 0)
        me.grant({{soulStone(got.h_list.hero), got.h_list.num}});
    else if (!got.h_list.id.empty())
        welcome(me, got.h_list.id, got.h_list.sword);
}

std::vector<ActivityStep> noviceSteps(Ledger& me)
{
    const Gifts::Novice& gift = me.mine<Gifts>().noobView;
    std::vector<ActivityStep> steps;
    for (const auto& [id, row] : me.table<NoviceDay>()) {
        const int day = std::stoi(id);
        steps.push_back({.index = day,
                         .target = day,
                         .rewards = row.reward,
                         .state = stateOf(gift.state, day, gift.login_days >= day)});
    }
    return steps;
}

void takeNoviceDay(Ledger& me, const GiftIndex& of)
{
    // The steps are built anew for each taking, and the day is checked and marked before anything
    // is granted.
    me.grant(take(me, noviceSteps(me), me.mine<Gifts>().noobView.state, of.index));
}

int lastPeriod(Tables& tables)
{
    int last = 0;
    // The number ends at the underscore: "12_3" counts as 12. Without rows the result is 0.
    for (const auto& [id, row] : tables.get<PeriodReward>())
        last = std::max(last, std::stoi(id));
    return last;
}

std::vector<ActivityStep> periodSteps(Ledger& me)
{
    const Gifts::Period& period = me.mine<Gifts>().week_accumulated;
    std::vector<ActivityStep> steps;
    for (const auto& [id, row] : me.table<PeriodReward>()) {
        // Both ends of the level range belong to it.
        if (std::stoi(id) != period.activity_key || period.svip < row.need_svip_lv_min ||
            period.svip > row.need_svip_lv_max)
            continue;
        // "1_7" is period 1, index 7.
        const int index = std::stoi(id.substr(id.find('_') + 1));
        // A 1 in the list makes the reward ready even where these two conditions don't hold.
        const bool reached = period.total_buy >= row.diamond_prcie && me.mine<Lord>().lv >= row.need_lord_lv;
        steps.push_back({.index = index,
                         .target = row.diamond_prcie,
                         .reached = period.total_buy,
                         .rewards = row.reward,
                         .state = stateOf(period.list, index, reached || period.list.get(index) == 1)});
    }
    return steps;
}

void takePeriodReward(Ledger& me, const GiftIndex& of, const PeriodRewardTaken& got)
{
    // Here take only checks and marks: its goods from the table are dropped, and those in the
    // answer are granted.
    take(me, periodSteps(me), me.mine<Gifts>().week_accumulated.list, of.index);
    me.grant(got.item_list);
}

const GrowthTarget* findTarget(Tables& tables, int id)
{
    return tables.get<GrowthTarget>().find(std::to_string(id));
}

bool isTargetMet(Ledger& me, const GrowthTarget& target)
{
    // An empty hero or task_id asks for nothing.
    return me.mine<Lord>().lv >= target.lord_lv && (target.hero.empty() || me.count(target.hero) > 0) &&
           (target.task_id.empty() || me.mine<Tasks>().isBehind(target.task_id));
}

void passTargets(Ledger& me, const TargetId& upTo)
{
    const int id = upTo.id;
    auto& last = me.mine<Gifts>().target_id;
    // With last at 3 the id must be at least 4 and stand in the table, so no target is passed
    // twice.
    me.require(id > last && findTarget(me.tables(), id));
    // Going from 3 to 5 checks and grants 4, then 5. Were 4 one to claim, the call would fail
    // there, as such a target has to be asked for by its own id.
    for (int next = last + 1; next <= id; ++next) {
        const GrowthTarget& target = me.need(findTarget(me.tables(), next));
        me.require(isTargetMet(me, target), "claim_locked");
        me.require(target.action != GrowthTarget::Act::claim || next == id);
        me.grant(target.reward);
    }
    last = id;
}

}
