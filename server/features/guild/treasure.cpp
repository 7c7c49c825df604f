#include "guild/rules/treasure.h"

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
    if (isNewDay(call, hunter.day))
        hunter.tries = 0;
    return hunter;
}

// The slot, from 1. The odds say how the prizes compare, whatever they add up to.
int drawn(const std::vector<PoolEntry>& prizes)
{
    constexpr std::size_t fine = 1'000'000;
    double sum = 0;
    for (const PoolEntry& it : prizes)
        sum += it.odds;
    double left = sum * double(Call::roll(fine)) / double(fine);
    for (std::size_t slot = 0; slot < prizes.size(); ++slot)
        if ((left -= prizes[slot].odds) < 0)
            return int(slot) + 1;
    return int(prizes.size());
}

void tellHonour(Call& call)
{
    call.answer({{"honor", call.count("UPHN")}});
}

void hunt(Call& call)
{
    Hunter& hunter = hunterToday(call);
    const TreasureRules& rules = treasureRules(call.tables());
    call.require(hunter.tries < rules.times, "guild_no_tries");
    call.pay({{"UPHN", rules.price}});
    ++hunter.tries;
    const auto prizes = treasures(call.tables());
    TreasureFound found{{hunter.tries, rules.times}, drawn(prizes)};
    found.item_list = prizes.at(std::size_t(found.index - 1)).item;
    call.grant(found.item_list);
    call.answer(writeRecord(found));
    tellHonour(call);
}

}

void addGuildTreasure(Actions& actions)
{
    actions.on("GroupAction.lotteryView", [](Call& call) {
        call.answer(writeRecord(TreasureTries{hunterToday(call).tries, treasureRules(call.tables()).times}));
        tellHonour(call);
    });
    actions.on("GroupAction.lottery", hunt);
}

}
