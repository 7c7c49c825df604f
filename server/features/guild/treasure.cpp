#include "guild/rules/treasure.h"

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
    if (isNewDay(call, hunter.day))
        hunter.tries = 0;
    return hunter;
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
    const PoolEntry& prize = drawByOdds(prizes);
    TreasureFound found{{hunter.tries, rules.times}, int(&prize - prizes.data()) + 1}; // slots are counted from 1
    found.item_list = prize.item;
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
