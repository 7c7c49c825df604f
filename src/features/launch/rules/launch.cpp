/*
 * Turns a server's entry and, for races, the table into the one Launch that players see.
 * readLaunch() picks the way: races take their tiers from the table and only the progress from the
 * server, while goals come wholly from the server. Each step gets its state, and the remaining
 * seconds become moments on the server's clock.
 */
#include "launch/rules/launch.h"

#include <charconv>

namespace vq
{

namespace
{

StepState stateOf(int fn)
{
    return fn == 2 ? StepState::taken : fn == 1 ? StepState::ready : StepState::locked;
}

std::int64_t numberIn(const std::string& text)
{
    // Reads the digits at the start and keeps 0 if there are none: "12" gives 12, "CP3" gives 0.
    std::int64_t number = 0;
    std::from_chars(text.data(), text.data() + text.size(), number);
    return number;
}

// A reward that is sold out counts as over, also for a lord who has taken one.
StepState stateInRace(const LaunchRow& row, const LaunchTier& tier, const LaunchEntry& told)
{
    // No time left, or no time told, ends the race for everybody, including for rewards that were
    // reached but not claimed.
    if (told.last_time.value_or(0) <= 0 || (tier.num_limit > 0 && row.get >= tier.num_limit))
        return StepState::ended;
    return stateOf(row.fn);
}

// Nobody has a place before the ranking is decided.
StepState stateInRanking(const LaunchRow& row, const LaunchEntry& told)
{
    if (told.close_time.value_or(0) <= 0)
        return StepState::ended;
    // The order matters: closed comes first, then still running. Only between the two ends does
    // the server's code decide.
    if (told.last_time.value_or(0) > 0)
        return StepState::locked;
    // After the decision, 0 means that the player won no place, which can't change any more; so it
    // is over and not locked.
    return row.fn == 0 ? StepState::ended : stateOf(row.fn);
}

void readRace(Launch& it, const LaunchGroup& race, const LaunchEntry& told)
{
    for (const LaunchTier& tier : race.list) {
        const int index = int(it.steps.size()) + 1;
        const auto found = told.list.find(index);
        const LaunchRow row = found == told.list.end() ? LaunchRow() : found->second;
        ActivityStep step{.index = index, .target = tier.number(), .rewards = tier.reward};
        step.state = race.isRanking() ? stateInRanking(row, told) : stateInRace(row, tier, told);
        // With a limit of 10 and 12 gone, 0 are left and not -2. Without a limit the field stays
        // unset.
        if (tier.num_limit > 0)
            step.left = std::max<std::int64_t>(0, tier.num_limit - row.get);
        it.steps.push_back(std::move(step));
    }
}

void readGoals(Launch& it, const LaunchEntry& told)
{
    for (const auto& [index, row] : told.list) {
        ActivityStep step{.index = index, .rewards = row.reward, .state = stateOf(row.fn), .left = row.num_limit};
        // The text is kept beside the number, because a condition such as a stage has no number to
        // show.
        it.conditions[index] = row.condition.value_or("");
        step.target = numberIn(it.conditions[index]);
        it.steps.push_back(std::move(step));
    }
}

}

std::int64_t LaunchTier::number() const
{
    return numberIn(condition);
}

bool isRace(std::string_view key)
{
    // "3" is a race, "D_payment" is not, and neither is an empty key.
    return !key.empty() && key.find_first_not_of("0123456789") == key.npos;
}

std::int64_t launchClosesAfter(std::string_view key, const LaunchGroup& group)
{
    // Ordinary races close with the 14 days, as their rewards are claimed while they run. Rankings
    // and goals stay open two days longer, 16 in all.
    return launchLasts + (isRace(key) && !group.isRanking() ? 0 : launchClaims);
}

std::vector<const Table<LaunchGroup>::Entry*> racesOf(Tables& tables)
{
    std::vector<const Table<LaunchGroup>::Entry*> races;
    for (const auto& entry : tables.get<LaunchGroup>())
        if (isRace(entry.id))
            races.push_back(&entry);
    std::ranges::sort(races, {}, [](const auto* entry) { return entry->row.type_sort; });
    return races;
}

Launch readLaunch(Tables& tables, const std::string& key, const LaunchEntry& told, double at)
{
    Launch it{.place = told.i, .now = told.now.value_or(""), .isHongKongTime = told.HK_time == 1};
    const LaunchGroup* race = isRace(key) ? tables.get<LaunchGroup>().find(key) : nullptr;
    // A numeric key that the table lacks has no tiers to read, so it is treated like a goal and
    // shows what the server sent.
    race ? readRace(it, *race, told) : readGoals(it, told);
    if (told.last_time)
        it.counts = at + double(*told.last_time);
    // Without a separate close, collecting ends together with counting.
    it.ends = it.counts;
    if (race && race->isRanking() && told.close_time) {
        it.ends = at + double(*told.close_time);
    } else if (!race && told.end_time) {
        // Unlike the other times this one is already a moment, so the time of the answer isn't
        // added. If counting ends at 1000 and this says 1001, it names the same end, and two days
        // are added to make 173,801.
        it.ends = double(*told.end_time);
        // Some servers name the end of what counts, not that of collecting. They round it differently, too.
        if (it.counts && *it.ends <= *it.counts + 1)
            *it.ends += double(launchClaims);
    }
    return it;
}

}
