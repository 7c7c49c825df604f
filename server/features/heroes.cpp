#include "hero/rules/requests.h"
#include "hero/rules/team.h"

#include "core/exp_levels.h"

#include "server/features/features.h"

namespace vq::server
{

namespace
{

void feed(Call& call)
{
    const auto meal = call.read<FeedHero>();
    Hero* hero = call.mine<Heroes>().had.find(meal.hero_idu);
    call.require(hero != nullptr);
    const auto& levels = call.table<HeroLevel>();
    const std::int64_t room = roomForExp(*hero, levels, call.mine<Lord>().lv);
    call.require(room > 0, "hero_full");
    const ItemKind& draught = useUp(call, meal.item_id, meal.item_num, {ItemType::EXPH});
    hero->exp = hero->exp + std::min(room, draught.gives("hero_exp") * meal.item_num);
    hero->lv = levelAt(levels, hero->exp);
    call.answer({{"sword", hero->sword}});
}

}

void addHeroes(Actions& actions)
{
    actions.block<Heroes>();
    actions.on("HeroAction.lvUp", feed);
    actions.prepared("lord60", [](Call& call) {
        for (const auto& [id, kind] : call.table<HeroKind>())
            if (kind.sort == 1)
                call.mine<Heroes>().had.set(id, newHero(call.tables(), id));
    });
}

}
