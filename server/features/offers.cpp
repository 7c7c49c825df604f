/*
 * Tells an entering player which offer runs and for how long. One record for each player holds the
 * round and its bounds. offersOf moves that record on when he enters, then checks the packs
 * against what he has bought.
 */
#include "offer/rules/offers.h"

#include "core/days.h"
#include "server/engine/actions.h"
#include "vip/rules/vip.h"

// The flash sale and the random boxes. One of them comes every few days, in turn.

namespace vq::server
{

namespace
{

struct OfferCourse {
    static constexpr auto block = "offerCourse";

    int round = 0; // odd ones are flash sales, even ones boxes
    std::int64_t began = 0, ends = 0;

    static void fields(auto& f)
    {
        f("round", &OfferCourse::round);
        f("began", &OfferCourse::began);
        f("ends", &OfferCourse::ends);
    }
};

void begin(Call& call, int round)
{
    call.mine<OfferCourse>() = {round, call.now(), call.now() + 2 * secondsADay};
}

OffersTold offersOf(Call& call)
{
    constexpr std::int64_t pause = 2 * secondsADay;
    const OfferCourse& course = call.mine<OfferCourse>();
    // A round lasts two days and a pause of two follows, so a new account's round 0 gives way to
    // the first flash sale after four days. Whoever stays away for weeks still moves on by one
    // round only. The record that begin overwrites is the one course refers to, so the lines below
    // see the new round.
    if (course.ends + pause <= call.now())
        begin(call, course.round + 1);
    if (course.round == 0 || course.ends <= call.now())
        return {};

    const bool isFlash = course.round % 2 == 1;
    const auto packs = packsFor(call.tables(), isFlash ? flashPacks : randomBoxes, call.mine<Vip>().svip_lv);
    std::map<int, int> bought;
    for (const auto& [id, pack] : packs)
        if (call.deeds("purchase", std::to_string(id), course.began) > 0)
            bought[id] = 1;
    // Purchases count from the start of the round. With all packs bought, or none for him, there
    // is nothing to show.
    if (bought.size() == packs.size())
        return {};
    const std::int64_t left = course.ends - call.now();
    OffersTold told;
    if (isFlash)
        told.panic_buying = FlashTold{left};
    else
        told.rand_gift_data = BoxesTold{{left}, bought};
    return told;
}

}

void addOffers(Actions& actions)
{
    // A new player has better things to look at.
    actions.newAccount([](Call& call) { begin(call, 0); });
    actions.onEnter([](Call& call) { call.answer(writeRecord(offersOf(call))); });

    actions.prepared("bargainHunter", [](Call& call) {
        call.begin("lord60");
        begin(call, 1);
    });
    actions.prepared("boxHunter", [](Call& call) {
        call.begin("lord60");
        begin(call, 2);
    });
}

}
