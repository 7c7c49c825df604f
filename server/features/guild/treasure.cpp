/*
 * Lets a member draw prizes a limited number of times a day. Both actions go through hunterToday,
 * which asks for his guild and starts the count again on a new day.
 */
#include "server/engine/chance.h"
#include "server/engine/day.h"
#include "server/features/guild/together.h"

namespace vq::server
{

namespace
{

struct Hunter {
    static constexpr auto block = "guild_hunter";

    std::int64_t day = 0;
    int tries = 0; // on that day

    static void fields(auto& f)
    {
        f("day", &Hunter::day);
        f("tries", &Hunter::tries);
    }
};

Hunter& hunterToday(Call& call)
{
    ownGuild(call);
    Hunter& hunter = call.mine<Hunter>();
    // The count is reset when he first asks on a new day; no timer does it.
    if (isNewDay(call, hunter.day))
        hunter.tries = 0;
    return hunter;
}

TreasureTries triesOf(Call& call)
{
    return {hunterToday(call).tries, treasureRules(call.tables()).times, call.count(guildHonour)};
}

TreasureFound hunt(Call& call)
{
    Hunter& hunter = hunterToday(call);
    call.require(hunter.tries < treasureRules(call.tables()).times, "guild_no_tries");
    ++hunter.tries;
    const auto prizes = treasures(call.tables());
    const PoolEntry& prize = drawByOdds(prizes);
    // The slot is the distance from the first entry, so the first prize gives 0 + 1 = 1. This
    // needs drawByOdds to return a reference into prizes and not a copy.
    TreasureFound found{{}, int(&prize - prizes.data()) + 1, prize.item}; // slots are counted from 1
    takeTreasure(call, {}, found);
    // Filled in last, so that the tries and honour told include this hunt.
    static_cast<TreasureTries&>(found) = triesOf(call);
    return found;
}

}

void addGuildTreasure(Actions& actions)
{
    actions.on(action::viewTreasureHunt, triesOf);
    actions.on(action::huntTreasure, hunt);
}

}
