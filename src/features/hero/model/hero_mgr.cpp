#include "hero/model/hero_mgr.h"

#include "bag/rules/items.h"
#include "core/exp_levels.h"
#include "lord/rules/lord.h"

namespace vq
{

namespace
{

void feed(Ledger& me, const FeedHero& meal, const NoAnswer&)
{
    Hero& hero = me.need(me.mine<Heroes>().had.find(meal.hero_idu));
    const auto& levels = me.table<HeroLevel>();
    const std::int64_t gain =
        useUp(me, meal.item_id, meal.item_num, {ItemType::EXPH}).gives("hero_exp") * meal.item_num;
    hero.exp += std::min(gain, roomForExp(hero, levels, me.mine<Lord>().lv));
    hero.lv = levelAt(levels, hero.exp);
}

}

HeroMgr::HeroMgr(Game& its) : MgrBase(its, "app.hero.HeroMgr"), lvUp(*this, "HeroAction.lvUp", {.rule = feed})
{
    keep(heroes);
}

}
