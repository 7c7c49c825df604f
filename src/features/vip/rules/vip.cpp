#include "vip/rules/vip.h"

#include "city/rules/works.h"
#include "session/rules/session.h"

namespace vq
{

int getMaxVipLv(Tables& tables)
{
    return static_cast<int>(tables.get<VipLevel>().size()) - 1;
}

const VipLevel& vipLevel(Tables& tables, int level)
{
    return tables.get<VipLevel>().at(std::to_string(std::clamp(level, 0, std::max(0, getMaxVipLv(tables)))));
}

int getMaxExpeditionTimes(Tables& tables)
{
    int most = 0;
    for (const auto& [id, level] : tables.get<VipLevel>())
        most = std::max(most, level.effect.add_expedition_time);
    return most;
}

std::optional<int> getNextExpeditionTimeLv(Tables& tables, int resets)
{
    for (int level = 0; level <= getMaxVipLv(tables); ++level)
        if (vipLevel(tables, level).effect.add_expedition_time >= std::max(resets, 1))
            return level;
    return {};
}

const SvipLevel& getConfigBySvipLv(Tables& tables, int level)
{
    static const SvipLevel none;
    const SvipLevel* row = tables.get<SvipLevel>().find(std::to_string(level));
    return row ? *row : none;
}

bool checkVipEnabled(Ledger& me)
{
    return me.mine<Vip>().until > me.now();
}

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
    if (use.type != 1)
        return useUp(me, use.item_id, 1, {type});
    const ItemKind& kind = me.need(me.table<ItemKind>().find(use.item_id));
    const ItemPrice& price = me.need(me.table<ItemPrice>().find(use.item_id));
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
    measurePool(me);
    UserInfo& user = me.mine<ActorInfo>().user_info;
    user.vip_lv = told.vip_lv;
    user.vip_score = told.vip_score;
    me.mine<Vip>().until = me.now() + told.vip_time;
}

void addVipTime(Ledger& me, std::int64_t seconds)
{
    measurePool(me);
    Vip& vip = me.mine<Vip>();
    vip.until = std::max(vip.until.get(), me.now()) + seconds;
}

void addVipScore(Ledger& me, int points)
{
    measurePool(me);
    UserInfo& user = me.mine<ActorInfo>().user_info;
    user.vip_score = user.vip_score + points;
    while (user.vip_lv < getMaxVipLv(me.tables())) {
        const VipLevel& next = vipLevel(me.tables(), user.vip_lv + 1);
        if (user.vip_score < next.need_score)
            break;
        user.vip_lv = user.vip_lv + 1;
        addVipTime(me, next.giving_time);
    }
}

}
