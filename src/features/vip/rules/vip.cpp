/*
 * Keeps the rules for VIP levels, time, points, gifts and draws, all worked out on the Ledger.
 * State changes in two ways: the takeOver functions write what the server told, while addVipTime()
 * and addVipScore() count on locally. Changes of VIP time or level first call measurePool(), so
 * that the city's pool is settled at the speed that held until then. Reaching a level opens its
 * gift in reachLevel(), isWaiting() judges whether it can still be claimed, and takeVipGift()
 * closes it.
 */
#include "vip/rules/vip.h"

#include "city/rules/works.h"
#include "core/levels.h"
#include "session/rules/session.h"

namespace vq
{

namespace
{

// Its gift waits from now on, and the next day's first visit brings more.
void reachLevel(Ledger& me, int level)
{
    UserInfo& user = me.mine<ActorInfo>().user_info;
    // The points for the next visit depend on the level, so they are worked out anew for one more
    // day of visits than now.
    user.vip_next_score = loginPoints(me.tables(), level, user.vip_login + 1);
    auto& gifts = me.mine<Vip>().gifts;
    const VipGift* known = gifts.find(level);
    const std::int64_t lasts = vipLevel(me.tables(), level).gift_duration_time;
    // A gift that already waits or was taken stays as it is; opening it again would renew its time
    // or let it be claimed twice. A duration of 0 means that it has no end.
    if (!known || known->state() == VipGiftState::NON)
        gifts.set(level,
                  {.fn = int(VipGiftState::NOR), .until = lasts > 0 ? std::optional(me.now() + lasts) : std::nullopt});
}

}

int getMaxVipLv(Tables& tables)
{
    // Levels count from 0, so 16 rows make 15 the highest. An empty table gives -1, which callers
    // have to allow for.
    return static_cast<int>(tables.get<VipLevel>().size()) - 1;
}

int loginPoints(Tables& tables, int level, int days)
{
    const VipLevel& row = vipLevel(tables, level);
    // The first day brings only the base, each further day in a row adds the bonus. With 100 and
    // 20, day 4 gives 100 + 20 * 3 = 160; days 0 and 1 both give 100.
    return row.login_score + row.continue_score * std::max(0, days - 1);
}

const VipLevel& vipLevel(Tables& tables, int level)
{
    // Levels out of range get the nearest row. The inner max keeps the upper bound from falling
    // below 0, since std::clamp needs its bounds in order.
    return tables.get<VipLevel>().at(std::to_string(std::clamp(level, 0, std::max(0, getMaxVipLv(tables)))));
}

// Each level takes an equal part of the bar, however many points it needs. With 10 as the highest,
// level 3 reached at 100 and level 4 at 300, a score of 200 gives (3 + 0.5) / 10 = 0.35.
double vipProgress(Tables& tables, int level, int score)
{
    const int highest = getMaxVipLv(tables);
    if (level >= highest)
        return 1;
    const double begins = vipLevel(tables, level).need_score, ends = vipLevel(tables, level + 1).need_score;
    return (level + std::clamp((score - begins) / std::max(1.0, ends - begins), 0.0, 1.0)) / highest;
}

std::vector<Privilege> privilegesOf(const VipEffects& effects)
{
    std::vector<Privilege> all;
    int place = 0;
    const auto field = [&](const char* key, auto member, auto...) {
        // Counted before the test for 0, so a privilege keeps its place even where those before it
        // are left out: if only the first and third have values, their places are 1 and 3.
        ++place;
        if (const auto value = static_cast<double>(effects.*member); value != 0)
            all.push_back({key, place, value});
    };
    VipEffects::fields(field);
    return all;
}

// Finds the lowest level that allows so many resets. Fewer than 1 counts as 1, so that a level
// without resets is not returned; the result is empty if no level allows enough.
std::optional<int> getNextExpeditionTimeLv(Tables& tables, int resets)
{
    for (int level = 0; level <= getMaxVipLv(tables); ++level)
        if (vipLevel(tables, level).effect.add_expedition_time >= std::max(resets, 1))
            return level;
    return {};
}

const SvipLevel& getConfigBySvipLv(Tables& tables, int level)
{
    // Stands in for levels below the first row. It is static because the function returns a
    // reference that must outlive the call.
    static const SvipLevel none;
    const SvipLevel* row = reachedRow(tables.get<SvipLevel>(), level);
    return row ? *row : none;
}

bool checkVipEnabled(Ledger& me)
{
    // In the very second of `until`, VIP time is already over.
    return me.mine<Vip>().until > me.now();
}

// The level reached is kept when the time runs out but counts as 0 until VIP time runs again.
// vipEffects() follows this, whereas getStaticEffects() gives the effects of the level reached,
// time or no time.
int validVipLevel(Ledger& me)
{
    return checkVipEnabled(me) ? me.mine<ActorInfo>().user_info.vip_lv.get() : 0;
}

const VipEffects& vipEffects(Ledger& me)
{
    return vipLevel(me.tables(), validVipLevel(me)).effect;
}

const VipEffects& getStaticEffects(Ledger& me)
{
    return vipLevel(me.tables(), me.mine<ActorInfo>().user_info.vip_lv).effect;
}

const ItemKind& takeVipItem(Ledger& me, const UseVipItem& use, ItemType type)
{
    // Type 1 buys the item and uses it on the spot, so the bag is not touched; any other type uses
    // up one piece from it.
    if (use.type != 1)
        return useUp(me, use.item_id, 1, {type});
    const ItemKind& kind = me.need(me.table<ItemKind>().find(use.item_id));
    const ItemPrice& price = me.need(me.table<ItemPrice>().find(use.item_id));
    // An item without a price above 0 is not for sale. This is tested before paying, as is the
    // item's type.
    me.require(kind.type == type && price.D_purchase > 0);
    me.pay({{"D", price.diamonds(1)}});
    return kind;
}

VipStanding vipStanding(Ledger& me)
{
    const UserInfo& user = me.mine<ActorInfo>().user_info;
    return {user.vip_lv, user.vip_score, std::max<std::int64_t>(0, me.mine<Vip>().until - me.now())};
}

void takeOverStanding(Ledger& me, const VipStanding& told)
{
    // Has to come before any write below, or the time already passed would count at the new
    // level's speed.
    measurePool(me);
    UserInfo& user = me.mine<ActorInfo>().user_info;
    // What the server left out keeps its present value.
    const int now = told.vip_lv.value_or(user.vip_lv);
    // Opens the gift of every level passed, so a step from 3 to 5 opens 4 and 5. It has to run
    // before `vip_lv` is written, because it starts from the old level.
    for (int level = user.vip_lv + 1; level <= std::min(now, getMaxVipLv(me.tables())); ++level)
        reachLevel(me, level);
    user.vip_lv = now;
    user.vip_score = told.vip_score.value_or(user.vip_score);
    if (told.vip_time)
        me.mine<Vip>().until = me.now() + *told.vip_time;
}

void takeOverTime(Ledger& me, const VipTime& left)
{
    measurePool(me);
    me.mine<Vip>().until = me.now() + left.vip_time;
}

void takeOverSvip(Ledger& me, const SvipStanding& told)
{
    Vip& vip = me.mine<Vip>();
    vip.svip_lv = told.svip_lv;
    vip.diamond_charge = told.diamond_charge;
    vip.reward_state.updateTo(told.reward_state);
}

void addVipTime(Ledger& me, std::int64_t seconds)
{
    measurePool(me);
    Vip& vip = me.mine<Vip>();
    // Time that still runs is prolonged, time that is over starts from now. At 1000, adding 3600
    // turns an `until` of 1500 into 5100 and one of 400 into 4600.
    vip.until = std::max(vip.until.get(), me.now()) + seconds;
}

void addVipScore(Ledger& me, int points)
{
    measurePool(me);
    UserInfo& user = me.mine<ActorInfo>().user_info;
    user.vip_score = user.vip_score + points;
    // One gain can carry him over several levels, and each brings its own gift and VIP time.
    // Points are not used up by a level, so `need_score` is compared with the whole score.
    while (user.vip_lv < getMaxVipLv(me.tables())) {
        const VipLevel& next = vipLevel(me.tables(), user.vip_lv + 1);
        if (user.vip_score < next.need_score)
            break;
        user.vip_lv = user.vip_lv + 1;
        reachLevel(me, user.vip_lv);
        addVipTime(me, next.giving_time);
    }
}

bool isWaiting(const VipGift& gift, std::int64_t now)
{
    return gift.state() == VipGiftState::NOR && (!gift.until || *gift.until > now);
}

bool bolCanGetVipGiftReward(const Vip& vip, std::int64_t now)
{
    return std::ranges::any_of(vip.gifts, [&](const auto& gift) { return isWaiting(gift.second, now); });
}

void takeVipGift(Ledger& me, const OfLevel& of, const VipGiftContent& its)
{
    auto& gifts = me.mine<Vip>().gifts;
    const VipGift* gift = gifts.find(of.index);
    // Even a waiting gift needs running VIP time to be claimed.
    me.require(gift && isWaiting(*gift, me.now()) && checkVipEnabled(me), "vip_gift_gone");
    me.grant(its.item_list);
    // Writing the gift without `until` also clears its end.
    gifts.set(of.index, {.fn = int(VipGiftState::GOT)});
}

bool isSvipRewardWaiting(const Vip& vip, int level)
{
    // SVIP rewards begin at level 1 and stay open for all levels up to the present one, so skipped
    // ones can still be claimed.
    return level >= 1 && level <= vip.svip_lv && vip.reward_state.get(level) != int(VipGiftState::GOT);
}

bool bolCanGetSvipReward(const Vip& vip)
{
    for (int level = 1; level <= vip.svip_lv; ++level)
        if (isSvipRewardWaiting(vip, level))
            return true;
    return false;
}

void takeSvipReward(Ledger& me, const OfLevel& of, const Claimed& its)
{
    Vip& vip = me.mine<Vip>();
    me.require(isSvipRewardWaiting(vip, of.index));
    me.grant(its.reward_list);
    vip.reward_state.set(of.index, int(VipGiftState::GOT));
}

VipGiftsTold vipGiftsTold(Ledger& me)
{
    const Vip& vip = me.mine<Vip>();
    VipGiftsTold told{.last_lotteryNum = vip.lotteryNum};
    for (int level = 1; level <= getMaxVipLv(me.tables()); ++level) {
        // The access itself creates the entry, so levels without a known gift are told as well,
        // with default values.
        VipGiftsTold::Gift& its = told.list[level];
        const VipGift* gift = vip.gifts.find(level);
        if (!gift)
            continue;
        // The ledger keeps a gift whose time has run out as NOR; only here is it told as NON.
        const bool hasEnded = gift->state() == VipGiftState::NOR && !isWaiting(*gift, me.now());
        its.fn = hasEnded ? int(VipGiftState::NON) : gift->fn;
        if (gift->until)
            its.last_time = std::max<std::int64_t>(0, *gift->until - me.now());
    }
    return told;
}

void takeOverGifts(Ledger& me, const VipGiftsTold& told)
{
    Vip& vip = me.mine<Vip>();
    vip.lotteryNum = told.last_lotteryNum;
    // Seconds left become a point in time: 120 told at 1000 give an `until` of 1120. Levels that
    // are not in the list keep what they had.
    for (const auto& [level, gift] : told.list) {
        // Where 0 seconds are left for a gift that waits, it can be claimed for ever.
        const bool ends = gift.last_time && (*gift.last_time > 0 || gift.fn != int(VipGiftState::NOR));
        vip.gifts.set(level, {.fn = gift.fn, .until = ends ? std::optional(me.now() + *gift.last_time) : std::nullopt});
    }
}

void takeLotteryPrize(Ledger& me, const LotteryKind&, const VipGiftContent& won)
{
    Vip& vip = me.mine<Vip>();
    // Tested before the count drops and the prize is granted, so a draw needs at least one left.
    me.require(vip.lotteryNum > 0, "vip_no_draws");
    vip.lotteryNum = std::max(0, vip.lotteryNum - 1);
    me.grant(won.item_list);
}

}
