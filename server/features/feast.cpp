/*
 * Serves two meals a day that give stamina, one from 12 to 14 and one from 18 to 20 o'clock.
 * hoursOf lays out both windows for the current day, and the meals eaten are kept with their times
 * in the course "feast", which serve writes and tellFeast reports on entering.
 */
#include "welfare/rules/actions.h"

#include "core/days.h"
#include "server/engine/actions.h"
#include "server/engine/day.h"
#include "server/features/activities.h"
#include "task/rules/measures.h"

namespace vq::server
{

namespace
{

FeastTimes hoursOf(Call& call)
{
    const std::int64_t today = dayStart(static_cast<double>(call.now()));
    return {.s1 = today + 12 * hour,
            .e1 = today + 14 * hour,
            .s2 = today + 18 * hour,
            .e2 = today + 20 * hour,
            .now_local_time = call.now()};
}

// The meals that he has had today.
std::map<int, std::int64_t>& mealsOf(Call& call)
{
    auto& taken = courseOf(call, "feast").taken;
    // Old meals are dropped on reading, so no daily reset is needed, but the course must be read
    // through here.
    std::erase_if(taken, [&](const auto& meal) { return dayOf(static_cast<double>(meal.second)) != dayOf(call); });
    return taken;
}

void tellFeast(Call& call)
{
    Value had = Value::object();
    // Only meals eaten get an entry.
    for (const auto& [meal, when] : mealsOf(call))
        had[std::to_string(meal)] = 2;
    call.answer({{FeastMeals::block, had}, {FeastTimes::block, writeRecord(hoursOf(call))}});
}

FeastAnswer serve(Call& call)
{
    requireOpen(call, "POWERGIVING");
    const int meal = feastAt(hoursOf(call), call.now()).meal;
    call.require(meal > 0, "feast_closed");
    call.require(!mealsOf(call).contains(meal), "feast_taken");
    mealsOf(call)[meal] = call.now();
    call.grant({{"P", feastStamina}});
    return {hoursOf(call)};
}

}

void addFeast(Actions& actions)
{
    actions.onEnter(tellFeast);
    actions.on(action::eatFeast, serve);
}

}
