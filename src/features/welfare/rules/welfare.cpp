/*
 * Turns the welfare records into the steps that pages show, and writes into those records what a
 * claim or a new lord level changes. The step functions read and change nothing; takeWelfare and
 * openGrowth alter a copy of a reward and set it back into its list. Waiting times come as seconds
 * from now and are kept in opens as a moment, which stepOf hands on for a countdown.
 */
#include "welfare/rules/welfare.h"

namespace vq
{

namespace
{

// A reward marked next gets a moment to count down to only while opens is above 0. In that case,
// and for other codes, the state stays as ActivityStep begins.
template <class Reward>
ActivityStep stepOf(const InTurn<Reward>& all, int index, const Reward& reward)
{
    ActivityStep step{.index = index};
    if (reward.get == WelfareCode::taken)
        step.state = StepState::taken;
    else if (reward.get == WelfareCode::ready)
        step.state = StepState::ready;
    else if (reward.get == WelfareCode::next && all.opens > 0)
        step.until = static_cast<double>(all.opens);
    return step;
}

void takeCard(MonthCard& card, std::int64_t untilNext)
{
    // Either field alone ends waits(), so those who hear of is_get at once already find the share
    // taken, before next_time is set.
    card.is_get = 1;
    card.next_time = untilNext;
}

}

// Answers say it in whole seconds, so the same moment may seem to be a second off.
template <class Reward>
void InTurn<Reward>::follow(std::int64_t now)
{
    // With opens at 1000, a moment of 1001 leaves it alone and one of 1002 replaces it.
    const std::int64_t moment = next_time > 0 ? now + next_time : 0;
    if (std::abs(opens - moment) > 1)
        opens = moment;
}

template <class Reward>
void InTurn<Reward>::open()
{
    // Walks over a copy, since set changes the list itself.
    for (const auto& [index, reward] : std::map(list.begin(), list.end()))
        if (reward.get == WelfareCode::next) {
            Reward opened = reward;
            opened.get = WelfareCode::ready;
            list.set(index, opened);
        }
    opens = 0;
}

template <class Reward>
void InTurn<Reward>::take(int index, std::int64_t untilNext, std::int64_t now)
{
    // An index that the list lacks is passed over, so taking the last reward marks nothing after
    // it.
    const auto mark = [this](int which, int code) {
        if (const Reward* reward = list.find(which)) {
            Reward marked = *reward;
            marked.get = code;
            list.set(which, marked);
        }
    };
    // take(3, 600, 1000) marks 3 as taken and 4 as next, and opens becomes 1600.
    mark(index, WelfareCode::taken);
    mark(index + 1, WelfareCode::next);
    id = index;
    next_time = untilNext;
    follow(now);
}

// The bodies are in this file, so a further kind of reward needs its own line here to link.
template struct InTurn<OnlineReward>;
template struct InTurn<WelfareReward>;

std::vector<ActivityStep> onlineSteps(const Welfare& all)
{
    std::vector<ActivityStep> steps;
    const auto& rewards = all.online_reward;
    for (const auto& [index, reward] : rewards.list) {
        ActivityStep step = stepOf(rewards, index, reward);
        // The last one taken outweighs the codes: with id 2, rewards 1 and 2 are taken whatever
        // their own codes say.
        if (index <= rewards.id)
            step.state = StepState::taken;
        step.target = reward.time;
        step.rewards = {{reward.item_id, reward.item_num}};
        steps.push_back(step);
    }
    return steps;
}

std::vector<ActivityStep> dailySteps(const Welfare& all)
{
    constexpr int daysInARow = 7; // after the last one the server begins a new row, and what it says of each day counts
    std::vector<ActivityStep> steps;
    const auto& rewards = all.seven_day;
    for (const auto& [day, reward] : rewards.list) {
        ActivityStep step = stepOf(rewards, day, reward);
        // With id 3, days 1 to 3 are taken; with id 7, the codes alone decide.
        if (rewards.id < daysInARow && day <= rewards.id)
            step.state = StepState::taken;
        step.target = reward.condition;
        step.rewards = reward.reward;
        steps.push_back(step);
    }
    return steps;
}

std::vector<ActivityStep> growthSteps(const Welfare& all)
{
    std::vector<ActivityStep> steps;
    for (const auto& [level, reward] : all.lgu_award.list)
        steps.push_back({.index = level,
                         .target = level,
                         .rewards = reward.reward,
                         .state = reward.get == WelfareCode::ready    ? StepState::ready
                                  : reward.get == WelfareCode::locked ? StepState::locked
                                                                      : StepState::taken});
    return steps;
}

void takeWelfare(Ledger& me, const WelfareOrder& order, const WelfareTaken& got)
{
    Welfare& all = me.mine<Welfare>();
    const int index = order.index.value_or(0);
    me.grant(got.item_list);
    switch (order.type) {
    case WelfareKind::online:
        return all.online_reward.take(index, got.next_time, me.now());
    case WelfareKind::day:
        return all.seven_day.take(index, got.next_time, me.now());
    case WelfareKind::growth: {
        WelfareReward reward = all.lgu_award.list.get(index);
        // For a level this code means taken, and growthSteps reads it so.
        reward.get = WelfareCode::next;
        return all.lgu_award.list.set(index, reward);
    }
    case WelfareKind::card:
        return takeCard(all.month_card, got.next_time);
    case WelfareKind::vipCard:
        return takeCard(all.month_card2, got.next_time);
    }
}

void openGrowth(Ledger& me, int level)
{
    auto& list = me.mine<Welfare>().lgu_award.list;
    // At level 10, locked rewards for 5 and 10 open and one for 15 stays. Those already ready or
    // taken are left alone, so a repeated call does no harm.
    for (const auto& [needed, reward] : std::map(list.begin(), list.end()))
        if (needed <= level && reward.get == WelfareCode::locked) {
            WelfareReward opened = reward;
            opened.get = WelfareCode::ready;
            list.set(needed, opened);
        }
}

}
