/*
 * Takes payment for summons and draws them, one or several at a time, of two kinds: gold and top.
 * lottery first has payFor use a free turn or take the price, then draws place by place and passes
 * each entry to win, which hands over the prize. Tavern keeps the free turns, the waits and the
 * number of gold summons bought; it is reached through today, which renews the day's part first.
 */
#include "hero/rules/attributes.h"
#include "server/engine/actions.h"
#include "server/engine/chance.h"
#include "server/engine/day.h"
#include "server/features/chat/notices.h"
#include "server/features/gifts.h"
#include "server/features/tasks/tasks.h"
#include "tavern/rules/actions.h"

#include <cmath>

namespace vq::server
{

namespace
{

struct Tavern : SummonAllowance {
    static constexpr auto block = "tavern";

    std::int64_t day = -1; // for which the counts hold

    static void fields(auto& f)
    {
        f("goldAt", &Tavern::goldAt);
        f("topAt", &Tavern::topAt);
        f("goldFree", &Tavern::goldFree);
        f("goldBought", &Tavern::goldBought);
        f("day", &Tavern::day);
    }
};

Tavern& today(Call& call)
{
    Tavern& tavern = call.mine<Tavern>();
    if (isNewDay(call, tavern.day)) {
        tavern.goldFree = priceOf(call.tables(), SummonType::ONE).f_time;
        tavern.goldBought = 0;
        // Drops the wait as well, so the new day's free gold summons do not start with one left
        // over. topAt stays, as the wait for a top summon runs on into the next day.
        tavern.goldAt = 0;
    }
    return tavern;
}

FreeSummons freeSummons(Call& call, SummonType single)
{
    const Tavern& tavern = today(call);
    return {bolTopSummon(single) ? 1 : tavern.goldFree,
            secondsTo(call, std::int64_t(tavern.freeAt(single).value_or(0)))};
}

void payFor(Call& call, SummonType type)
{
    Tavern& tavern = today(call);
    const SummonPrice& price = priceOf(call.tables(), type);
    const bool top = bolTopSummon(type);
    if (tavern.isFree(type, double(call.now()))) {
        (top ? tavern.topAt : tavern.goldAt) = double(call.now() + price.free_CD);
        tavern.goldFree -= top ? 0 : 1;
        return;
    }
    if (!top) {
        // The whole batch must fit: with 15 bought and a limit of 20, ten more make 25 and are
        // refused. Free summons return above and do not count.
        tavern.goldBought += drawsOf(type);
        call.require(tavern.goldBought <= goldSummonsADay(call), "msg_code_224");
    }
    call.pay({{price.cost_type, price.cost_num}});
}

Prize win(Call& call, const PoolEntry& entry)
{
    const auto& [id, num] = *entry.item.begin();
    const HeroKind* kind = call.table<HeroKind>().find(id);
    // Asked before the prize is taken. A hero already had becomes to_ss_num of his soul stones, so
    // one drawn twice in a batch gives stones the second time.
    Prize prize = kind && call.count(id) > 0 ? Prize{kind->soulstone, entry.to_ss_num, id} : Prize{id, num};
    takePrize(call, prize);
    constexpr int epic = 3;
    if (kind && prize.id == id && kind->quality >= epic)
        raiseNotice(call, {.type = SYSTEM_MSG_TYPE::GAIN_EPIC_HERO, .fields = {{"hero", id}}});
    if (const Hero* hero = call.mine<Heroes>().had.find(prize.id))
        prize.sword = hero->sword;
    return prize;
}

Drawn lottery(Call& call, const Lottery& order)
{
    const SummonType type = order.type;
    call.require(type >= SummonType::ONE && type <= SummonType::TEN_TOP);
    payFor(call, type);

    Drawn drawn{.type = type, .gold_times = today(call).goldBought};
    const auto usual = poolOf(call.tables(), singleOf(type)), promised = poolOf(call.tables(), type);
    const auto draws = static_cast<std::size_t>(drawsOf(type));
    // One place by lot draws from the pool of the order's own type, the rest from that of a single
    // summon. For a single summon both pools are the same.
    const std::size_t lucky = Call::roll(draws);
    // The awaited hero is asked for anew at each place, since the one before may have brought him.
    // He replaces the draw, even at the lucky place.
    for (std::size_t place = 0; place < draws; ++place) {
        // Whom the story or a growth target sends for comes first.
        const std::string ofStory = heroAwaited(call), awaited = ofStory.empty() ? heroOfTarget(call) : ofStory;
        drawn.reward[std::to_string(place + 1)] = win(
            call, awaited.empty() ? drawByOdds(place == lucky ? promised : usual) : PoolEntry{.item = {{awaited, 1}}});
    }
    if (draws == 1) {
        const FreeSummons left = freeSummons(call, type);
        drawn.free_num = left.num;
        drawn.next_free_time = left.time;
    }
    call.note("summon", bolTopSummon(type) ? "D" : "G", drawsOf(type));
    return drawn;
}

SummonInfo viewLottery(Call& call)
{
    return {freeSummons(call, SummonType::ONE), freeSummons(call, SummonType::ONE_TOP), today(call).goldBought};
}

}

void addTavern(Actions& actions)
{
    actions.on(action::viewLottery, viewLottery);
    actions.on(action::lottery, lottery);
    actions.prepared("patron", [](Call& call) { call.grant({{"G", 2'000'000}, {"D", 1100}}); });
}

}
