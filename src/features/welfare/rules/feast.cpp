/*
 * Finds which meal is on at a given moment, and records a meal as eaten. The stored times belong
 * to one day and are carried over to the others by whole days.
 */
#include "welfare/rules/feast.h"

#include "core/days.h"

namespace vq
{

FeastHour feastAt(const FeastTimes& times, std::int64_t now)
{
    if (!times.known())
        return {};
    // As if it were the day that the times speak of.
    std::int64_t days = (now - times.s1) / secondsADay;
    // Division rounds towards zero, but the day must round down: ten seconds before s1 belong to
    // day -1, not 0.
    if (now < times.s1 && (now - times.s1) % secondsADay != 0)
        --days;
    const std::int64_t later = days * secondsADay, then = now - later;
    if (then < times.e1)
        return {.meal = 1, .until = times.e1 + later, .begins = times.s2 + later};
    if (then < times.s2)
        return {.until = times.s2 + later, .begins = times.s2 + later};
    const std::int64_t tomorrow = times.s1 + later + secondsADay;
    if (then < times.e2)
        return {.meal = 2, .until = times.e2 + later, .begins = tomorrow};
    return {.until = tomorrow, .begins = tomorrow};
}

void eat(Ledger& me, const FeastAnswer& told)
{
    FeastTimes& times = me.mine<FeastTimes>();
    // New times come first, as they decide which meal is marked.
    if (told.daily_stamina_time.known())
        times = told.daily_stamina_time;
    if (const int meal = feastAt(times, me.now()).meal)
        me.mine<FeastMeals>().set(meal, 2);
}

}
