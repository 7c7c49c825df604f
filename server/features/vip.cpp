/*
 * Keeps a player's VIP and SVIP standing and runs the daily card lottery. addVip binds the
 * requests to small handlers, which change the caller's own records through the call and return
 * what the client is told. Visits are counted for a new account and again as a step of signing in,
 * and VipDays remembers between calls which day was counted and how many draws were made.
 * countDraws renews the number of draws left, so tellGifts and draw begin with it. countTopUp is
 * the way in for other features: it notes a payment and raises the SVIP level from what has been
 * noted.
 */
#include "server/features/vip.h"

#include "bag/rules/requests.h"
#include "server/engine/actions.h"
#include "server/engine/chance.h"
#include "server/engine/day.h"
#include "server/features/sign_in.h"
#include "server/features/top_ups.h"
#include "session/rules/session.h"
#include "vip/rules/actions.h"

namespace vq::server
{

namespace
{

// The same key writes the payment in countTopUp and reads the payments back there, so the two uses
// have to agree.
constexpr auto topUp = "payment";

// One card of the lottery's nine.
struct LotteryCard {
    static constexpr auto table = "vip_lottery";

    std::string item;
    std::int64_t num = 1;
    int weight = 1; // how often it is drawn, beside the others

    static void fields(auto& f)
    {
        f("item", &LotteryCard::item, needed);
        f("num", &LotteryCard::num, needed);
        f("weight", &LotteryCard::weight, needed);
    }
};

struct VipDays {
    static constexpr auto block = "vipDays";

    std::int64_t visited = 0;       // the last day on which he has signed in
    std::int64_t drawn = 0, on = 0; // so many draws on that day

    static void fields(auto& f)
    {
        f("visited", &VipDays::visited);
        f("drawn", &VipDays::drawn);
        f("on", &VipDays::on);
    }
};

// A day's first visit brings points, the more the more days he has come in a row, and to an SVIP some VIP time.
void countVisit(Call& call)
{
    ActorInfo& player = call.mine<ActorInfo>();
    UserInfo& user = player.user_info;
    // Copied before uncountedDays is called, because the loop compares the first uncounted day
    // with the one counted before it.
    std::int64_t before = call.mine<VipDays>().visited;
    const std::vector<std::int64_t> days = uncountedDays(call, call.mine<VipDays>().visited);
    player.isFirstLogin = !days.empty();
    player.svip_lv = call.mine<Vip>().svip_lv;
    for (const std::int64_t day : days) {
        // The row goes on only from one day to the next. With 10 counted last and a row of 3, the
        // days 11 and 12 make it 4 and then 5, while day 14 would start again at 1.
        user.vip_login = std::exchange(before, day) + 1 == day ? user.vip_login + 1 : 1;
        addVipScore(call, loginPoints(call.tables(), user.vip_lv, user.vip_login));
        if (player.svip_lv > 0)
            addVipTime(call, getConfigBySvipLv(call.tables(), player.svip_lv).vip_time);
        // Worked out after the points are added, with the level as it stands then, for a visit on
        // the following day.
        user.vip_next_score = loginPoints(call.tables(), user.vip_lv, user.vip_login + 1);
    }
}

void countDraws(Call& call)
{
    VipDays& days = call.mine<VipDays>();
    // Without this reset, the draws of an earlier day would be taken off today's allowance.
    if (isNewDay(call, days.on))
        days.drawn = 0;
    // An allowance of 5 with 2 drawn leaves 3. If the allowance has sunk below what was drawn
    // already, 0 is told and not a negative number.
    call.mine<Vip>().lotteryNum = std::max(0, vipEffects(call).vip_draw - static_cast<int>(days.drawn));
}

// The nine of today, out of all that there are.
std::vector<LotteryCard> cardsOfToday(Call& call)
{
    constexpr std::size_t cards = 9;
    const auto& all = call.table<LotteryCard>();
    std::vector<LotteryCard> chosen;
    // Each day moves on by nine places and wraps at the end. Of 20 cards, day 1 shows places 9 to
    // 17 and day 2 shows 18, 19 and 0 to 6. A table with fewer than nine shows each card once, and
    // an empty one never reaches the division.
    for (std::size_t place = 0; place < std::min(cards, all.size()); ++place)
        chosen.push_back((all.begin() + static_cast<std::ptrdiff_t>(
                                            (place + cards * static_cast<std::size_t>(dayOf(call))) % all.size()))
                             ->row);
    return chosen;
}

std::vector<LotteryPrize> showLottery(Call& call)
{
    std::vector<LotteryPrize> cards;
    for (const LotteryCard& card : cardsOfToday(call))
        cards.push_back({card.item, card.num});
    return cards;
}

VipGiftContent draw(Call& call, const LotteryKind& kind)
{
    countDraws(call);
    const std::vector<LotteryCard> cards = cardsOfToday(call);
    const LotteryCard& drawn = drawByOdds(cards, &LotteryCard::weight);
    const VipGiftContent won{{{drawn.item, drawn.num}}};
    takeLotteryPrize(call, kind, won);
    // Counted after the prize is taken, so a refusal that ends the call there costs no draw.
    // lotteryNum follows at the next countDraws.
    ++call.mine<VipDays>().drawn;
    return won;
}

// ---- Time, points and what they bring

VipTime tellTime(Call& call)
{
    return {vipStanding(call).vip_time.value()};
}

VipStanding addTime(Call& call, const UseVipItem& use)
{
    // The item is taken before its time is added, so a refused item brings nothing.
    addVipTime(call, takeVipItem(call, use, ItemType::VIPA).gives("vip_time"));
    return vipStanding(call);
}

VipStanding addPoints(Call& call, const UseVipItem& use)
{
    addVipScore(call, int(takeVipItem(call, use, ItemType::VIPC).gives("vip_score")));
    return vipStanding(call);
}

SvipStanding tellSvip(Call& call)
{
    const Vip& vip = call.mine<Vip>();
    return {vip.svip_lv, vip.diamond_charge, {vip.reward_state.begin(), vip.reward_state.end()}};
}

VipGiftsTold tellGifts(Call& call)
{
    countDraws(call);
    return vipGiftsTold(call);
}

VipGiftContent giveGift(Call& call, const OfLevel& of)
{
    const VipGiftContent gift{vipLevel(call.tables(), of.index).item};
    takeVipGift(call, of, gift);
    return gift;
}

Claimed giveReward(Call& call, const OfLevel& of)
{
    const Claimed reward{getConfigBySvipLv(call.tables(), of.index).reward};
    takeSvipReward(call, of, reward);
    return reward;
}

}

void countTopUp(Call& call, std::string_view product, std::int64_t diamonds)
{
    call.note(topUp, product, diamonds);
    rankTopUp(call, diamonds);
    Vip& vip = call.mine<Vip>();
    // Set from the noted payments, so the note above has to come first.
    vip.diamond_charge = call.deeds(topUp, "");
    // Looks at all rows, so their order doesn't matter, and a level once reached isn't lowered.
    // With 100 needed for level 1 and 500 for level 2, a charge of 300 gives 1. The row ids must
    // begin with a number, or stoi throws.
    for (const auto& [level, row] : call.table<SvipLevel>())
        if (vip.diamond_charge >= row.D_payment)
            vip.svip_lv = std::max(vip.svip_lv.get(), std::stoi(level));
}

void addVip(Actions& actions)
{
    actions.keep<Vip>();
    actions.newAccount([](Call& call) {
        countVisit(call);
        call.mine<ActorInfo>().isFirstLogin = 0; // a new player has better things to look at
    });
    actions.common<SignInSteps>()->push_back([](Call& call) {
        if (call.mine<Lord>().lv > 0)
            countVisit(call);
    });
    actions.onEnter([](Call& call) { call.answer({{VipTime::block, writeRecord(tellTime(call))}}); });
    actions.on(action::viewVipTime, tellTime);
    actions.on(action::useVipTime, addTime);
    actions.on(action::useVipPoints, addPoints);
    actions.on(action::viewSvip, tellSvip);
    actions.on(action::viewVipGifts, tellGifts);
    actions.on(action::takeVipGift, giveGift);
    actions.on(action::takeSvipReward, giveReward);
    actions.on(action::viewVipCards, showLottery);
    actions.on(action::drawVipCard, draw);

    // Has the points for another level in his bag, and has to buy VIP time.
    actions.prepared("vipGuest", [](Call& call) {
        call.begin("lord60");
        call.mine<Bag>().item_list.remove("VIPA1");
    });
    // Has come as far as one can.
    actions.prepared("vipPatron", [](Call& call) {
        call.begin("lord60");
        // Goes through the same functions as real points and payments, so level, score and charge
        // fit together.
        addVipScore(call, vipLevel(call.tables(), getMaxVipLv(call.tables())).need_score);
        countTopUp(call, "", getConfigBySvipLv(call.tables(), 17).D_payment);
    });
}

}
