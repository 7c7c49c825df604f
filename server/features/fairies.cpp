/*
 * Moves fairies between two lists: FairyView, where those who were called wait, and FairyStore,
 * the warehouse, from which they are merged or put on heroes. A call is paid for, draws from the
 * caller's pool and changes in FairySummon who is awake; collecting then moves the fairy over or
 * sends her off. Handlers begin with fairiesOf, directly or through a helper, since it checks that
 * the feature is open and furnishes a new house. The answers are FairyNews, filled with the parts
 * that an action may have changed.
 */
#include "fairy/rules/actions.h"

#include "bag/rules/trades.h"
#include "core/days.h"
#include "hero/rules/hero.h"
#include "server/engine/actions.h"
#include "server/engine/chance.h"
#include "task/rules/measures.h"
#include "vip/rules/vip.h"

namespace vq::server
{

namespace
{

// In a new house only the first caller is awake.
Fairies& fairiesOf(Call& call)
{
    requireOpen(call, "ELF");
    Fairies& fairies = call.mine<Fairies>();
    // No cells at all mark a house that was never furnished. The callers are set only then, so a
    // later visit doesn't send an awake one back to sleep.
    if (fairies.FairyStoreMax == 0) {
        fairies.FairyStoreMax = firstFairyCells(call.tables());
        std::map<std::string, int> awake;
        for (int caller = 1; caller <= fairyCallers; ++caller)
            awake[std::to_string(caller)] = caller == 1;
        fairies.FairySummon = awake;
    }
    return fairies;
}

std::map<std::string, Fairy> all(const BindableArray<Fairy>& fairies)
{
    return {fairies.begin(), fairies.end()};
}

// The keys keep their order, and so does the list of those who wait.
void arrive(Fairies& fairies, BindableArray<Fairy>& place, const std::string& id, int level = 1)
{
    // Padding to seven digits makes the order of the text that of arrival: f0000009 stands before
    // f0000010, while f10 would stand before f9. Both lists share the counter, so a fairy can
    // change lists under the same key without meeting another.
    const std::string idu = fmt::format("f{:07}", ++fairies.born);
    place.set(idu, {.id = id, .idu = idu, .lv = std::max(1, level)});
}

// ---- Calling

// The next caller may wake. Whoever has called goes to sleep, but for the first.
void passOn(Fairies& fairies, int caller, double chance)
{
    // Changes a copy and puts it back whole. When caller 2 is used with a chance of 0.4, she falls
    // asleep and caller 3 wakes in four of ten cases. If the chance fails, a next caller who was
    // awake already stays so, and the last caller has nobody to wake.
    auto awake = fairies.FairySummon.get();
    if (caller > 1)
        awake[std::to_string(caller)] = 0;
    if (caller < fairyCallers && happens(chance))
        awake[std::to_string(caller + 1)] = 1;
    fairies.FairySummon = awake;
}

void takeKingsGifts(Call& call, Fairies& fairies)
{
    // Ends the invitation, so that the next call is an ordinary one again.
    fairies.FairyKing = 0;
    for (const auto& [id, num] : kingsCall(call.tables()).king_summon_reward) {
        if (id == fairyLetter)
            arrive(fairies, fairies.hasRoom() ? fairies.FairyStore : fairies.FairyView, id);
        else
            call.grant({{id, num}});
    }
}

// The id of her who came.
std::string callOnce(Call& call, Fairies& fairies, int caller)
{
    // The three refusals come before the payment: the caller sleeps, the list is full, or the
    // price is too high.
    call.require(fairies.isAwake(caller), "fairy_caller_sleeps");
    call.require(fairies.mayWait(), "Spirit_tips9");
    const Items& price = priceOfCall(call.tables(), caller);
    call.require(canPay(call, price), "Spirit_tips_23");
    call.pay(price);
    // Must be read before takeKingsGifts, which clears FairyKing.
    const bool king = caller == kingsCaller && fairies.FairyKing == 1;
    // The pool is kept in a variable because draw may refer into it and is needed down to passOn.
    const FairyDraws pool = king ? kingsDraws(call.tables()) : callerDraws(call.tables(), caller);
    const FairyDraw& draw = drawByOdds(pool);
    const std::string id = draw.item.begin()->first;
    arrive(fairies, fairies.FairyView, id, draw.fairy_lv);
    if (king)
        takeKingsGifts(call, fairies);
    passOn(fairies, caller, draw.next_odds);
    return id;
}

int bestCaller(Call& call, const Fairies& fairies)
{
    // Looks from the highest caller down for one who is awake and can be paid. Caller 1 is
    // returned unchecked when no other fits; callOnce then refuses if she can't be paid either.
    int caller = fairyCallers;
    while (caller > 1 && !(fairies.isAwake(caller) && canPay(call, priceOfCall(call.tables(), caller))))
        --caller;
    return caller;
}

// The best callers go on until the list is full or the blossoms are used up. Sleepy ones leave at once.
int callMany(Call& call, Fairies& fairies)
{
    call.require(vipEffects(call).fairy_open > 0);
    int sleepy = 0;
    // The first call is made without a check, so that a full list or an empty purse gives
    // callOnce's own refusal instead of an empty success. Later rounds need only the price of
    // caller 1, to whom bestCaller falls back and whom passOn never puts to sleep.
    do {
        if (callOnce(call, fairies, bestCaller(call, fairies)) == sleepyFairy) {
            // This finds the first sleepy one in the list, who may have waited from before; one is
            // there for certain, as she has just arrived. Removing her frees the place, so sleepy
            // ones don't fill the list.
            const auto sleeper = std::ranges::find_if(fairies.FairyView,
                                                      [](const auto& entry) { return entry.second.id == sleepyFairy; });
            // A copy, because the entry is gone after the removal and the farewell still needs
            // her.
            const Fairy gone = sleeper->second;
            fairies.FairyView.remove(gone.idu);
            sayFarewell(call, {gone});
            ++sleepy;
        }
    } while (fairies.mayWait() && canPay(call, priceOfCall(call.tables(), 1)));
    return sleepy;
}

FairyNews answerCall(Call& call, const CallFairy& order)
{
    Fairies& fairies = fairiesOf(call);
    FairyNews news;
    if (order.type == CallFairy::automatic) {
        if (const int sleepy = callMany(call, fairies); sleepy > 0) {
            news.demon = sleepy;
            // What the sleepy ones brought in blossoms, for the answer only: if one gives 500,
            // three are told as 1500.
            news.sold_gold = sleepy * farewellOf(call.tables(), sleepyFairy).at(lotusBlossom);
        }
    } else {
        // An order without an index becomes 0 and is refused by the range check below.
        const int caller = order.summon_index.value_or(0);
        call.require(caller >= 1 && caller <= fairyCallers);
        // This only guards orders that ask for the king. An ordinary order to his caller also
        // draws from his pool while he is there, since callOnce goes by FairyKing and not by the
        // type.
        call.require(order.type != CallFairy::king || (caller == kingsCaller && fairies.FairyKing == 1));
        callOnce(call, fairies, caller);
    }
    news.FairyView = all(fairies.FairyView);
    news.FairyStore = all(fairies.FairyStore);
    news.FairySummon = fairies.FairySummon;
    news.FairyKing = fairies.FairyKing;
    news.FairyPiece = call.count(fairyDust);
    news.FAnum = call.count(lotusBlossom);
    return news;
}

FairyNews inviteKing(Call& call)
{
    Fairies& fairies = fairiesOf(call);
    // One invitation at a time: a second would cost diamonds and change nothing.
    call.require(fairies.FairyKing == 0, "fairy_king_is_here");
    call.pay({{"D", kingsCall(call.tables()).king_summon_diamond}});
    fairies.FairyKing = 1;
    auto awake = fairies.FairySummon.get();
    // His caller may be asleep, and callOnce would then refuse the call that was just paid for.
    awake[std::to_string(kingsCaller)] = 1;
    fairies.FairySummon = awake;
    return {.FairySummon = fairies.FairySummon, .FairyKing = fairies.FairyKing};
}

// ---- Collecting

FairyNews collect(Call& call, const std::vector<Fairy>& wanted)
{
    Fairies& fairies = fairiesOf(call);
    std::vector<Fairy> gone;
    for (const Fairy& fairy : wanted) {
        // A sleepy fairy needs no cell and leaves even when the warehouse is full. The loop goes
        // on after a skip for her sake: with one free cell and A, a sleepy one and B waiting, A is
        // stored, the sleepy one leaves and B stays.
        if (fairy.id != sleepyFairy && !fairies.hasRoom())
            continue;
        fairies.FairyView.remove(fairy.idu);
        if (fairy.id != sleepyFairy)
            fairies.FairyStore.set(fairy.idu, fairy);
        // Holds those who were stored as well as those who left, so sayFarewell gets both.
        gone.push_back(fairy);
    }
    // Success needs at least one who moved. The text tells whether nobody was waiting or no cell
    // was free.
    call.require(!gone.empty(), wanted.empty() ? "Spirit_tips12" : "Spirit_tips10");
    sayFarewell(call, gone);
    return {.FairyView = all(fairies.FairyView),
            .FairyStore = all(fairies.FairyStore),
            .FairyPiece = call.count(fairyDust)};
}

FairyNews collectOne(Call& call, const OfFairy& one)
{
    return collect(call, {call.need(fairiesOf(call).FairyView.find(one.idu))});
}

FairyNews collectAll(Call& call)
{
    // Copied first, since collect takes entries out of FairyView while it walks through its own
    // list.
    std::vector<Fairy> waiting;
    for (const auto& [idu, fairy] : fairiesOf(call).FairyView)
        waiting.push_back(fairy);
    return collect(call, waiting);
}

// ---- The warehouse

FairyNews combine(Call& call, const CombineFairies& order)
{
    auto& store = fairiesOf(call).FairyStore;
    std::optional<FairyLesson> lesson;
    // For a pair, eat names the pupil and food the teacher. A missing name is looked up as an
    // empty key, and need refuses what isn't found.
    if (order.type == CombineFairies::pair)
        lesson = {call.need(store.find(order.eat.value_or(""))), {call.need(store.find(order.food.value_or("")))}};
    else
        lesson = lessonForAll(call.tables(), store);
    call.require(lesson && canLearn(call.tables(), lesson->pupil), "Spirit_tips14");
    call.require(!lesson->teachers.empty(), "fairy_nothing_to_merge");
    for (const Fairy& teacher : lesson->teachers) {
        // A locked fairy is never used up, and a pupil can't be her own teacher, or she would be
        // fed to herself and then put back stronger.
        call.require(!teacher.locked && teacher.idu != lesson->pupil.idu);
        store.remove(teacher.idu);
    }
    // The pupil keeps her idu, so the stronger one replaces her in her old cell.
    store.set(lesson->pupil.idu, taught(call.tables(), lesson->pupil, lesson->teachers));
    return {.FairyStore = all(store)};
}

FairyNews exchange(Call& call, const ExchangeFairy& order)
{
    const FairyOffer& offer = call.need(call.table<FairyOffer>().find(order.fairy_id));
    Fairies& fairies = fairiesOf(call);
    // Bounds the loop below and keeps a zero or negative number away from the payment. Three of an
    // offer that gives two make six arrivals, each of which needs a free cell.
    call.require(order.num > 0 && order.num <= fairyCells);
    call.pay({{offer.consume_type, offer.consume_num}}, order.num);
    for (int i = 0; i < order.num * offer.num; ++i) {
        call.require(fairies.hasRoom(), "Spirit_tips10");
        arrive(fairies, fairies.FairyStore, order.fairy_id, offer.fairy_lv);
    }
    return {.FairyStore = all(fairies.FairyStore), .FairyPiece = call.count(fairyDust)};
}

// ---- Heroes

FairyNews toldOfHero(Call& call, const std::string& hero)
{
    return {.FairyStore = all(call.mine<Fairies>().FairyStore), .sword = call.mine<Heroes>().had.get(hero).sword};
}

FairyNews setOnHero(Call& call, const FairyOfHero& order)
{
    auto& store = fairiesOf(call).FairyStore;
    const Fairy fairy = call.need(store.find(order.fairy_idu));
    call.require(!fairy.locked);
    // She leaves her cell before the one worn so far comes back, so an exchange needs no free
    // cell. That is why hasRoom isn't asked here, unlike in unsetFromHero.
    store.remove(fairy.idu);
    if (const auto before = wearFairy(call, order, fairy))
        store.set(before->idu, *before);
    return toldOfHero(call, order.hero_idu);
}

FairyNews unsetFromHero(Call& call, const FairyOfHero& order)
{
    Fairies& fairies = fairiesOf(call);
    // Asked before anything is taken off, so a full warehouse refuses even when the hero wears no
    // fairy.
    call.require(fairies.hasRoom(), "Spirit_tips10");
    if (const auto fairy = takeOffFairy(call, order))
        fairies.FairyStore.set(fairy->idu, *fairy);
    return toldOfHero(call, order.hero_idu);
}

// ---- Prepared

void prepareFairyFriend(Call& call)
{
    call.begin("vipPatron");
    addVipTime(call, 30 * secondsADay);
    Fairies& fairies = fairiesOf(call);
    for (const char* id : {"FAIRY1_5", "FAIRY2_4", "FAIRY1_2", fairyLetter})
        arrive(fairies, fairies.FairyStore, id);
    for (const char* id : {"FAIRY3_2", "FAIRY8_3", sleepyFairy, "FAIRY9_4", "FAIRY4_5"})
        arrive(fairies, fairies.FairyView, id);
    call.grant({{lotusBlossom, 400'000}, {fairyDust, 75}, {"D", 5000}});
}

// A warehouse without a free cell, and more who wait.
void prepareFairyHouse(Call& call)
{
    call.begin("fairyFriend");
    Fairies& fairies = fairiesOf(call);
    fairies.FairyStoreMax = fairyCells;
    // Goes through nine kinds and four endings: 0 gives FAIRY1_2, 8 gives FAIRY9_2, 9 gives
    // FAIRY1_3, and 36 starts again with FAIRY1_2.
    for (int i = 0; fairies.hasRoom(); ++i)
        arrive(fairies, fairies.FairyStore, fmt::format("FAIRY{}_{}", i % 9 + 1, 2 + i / 9 % 4));
    while (fairies.mayWait())
        arrive(fairies, fairies.FairyView, "FAIRY2_3");
}

}

void addFairies(Actions& actions)
{
    actions.keep<Fairies>();
    actions.on(action::viewFairies, [](Call& call) {
        fairiesOf(call);
        return FairyNews{.FairyPiece = call.count(fairyDust)};
    });
    actions.on(action::callFairy, answerCall);
    actions.on(action::buyKingCall, inviteKing);
    actions.on(action::collectFairy, collectOne);
    actions.on(action::collectFairies, collectAll);
    actions.on(action::lockFairy);
    actions.on(action::unlockFairy);
    actions.on(action::openFairyCells, [](Call& call, const OpenCells& order) {
        // Furnishes a new house first; otherwise fairiesOf could no longer tell it by its zero
        // cells once more were opened, and its callers would stay unset.
        fairiesOf(call);
        openFairyCells(call, order);
        return FairyNews{.FairyStoreMax = call.mine<Fairies>().FairyStoreMax};
    });
    actions.on(action::combineFairies, combine);
    actions.on(action::exchangeFairy, exchange);
    actions.on(action::wearFairy, setOnHero);
    actions.on(action::takeOffFairy, unsetFromHero);
    actions.on(action::moveFairy);

    actions.prepared("fairyFriend", prepareFairyFriend);
    actions.prepared("fairyHouse", prepareFairyHouse);
}

}
