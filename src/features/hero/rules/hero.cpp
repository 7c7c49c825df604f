#include "hero/rules/hero.h"

#include "core/exp_levels.h"

namespace vq
{

Hero newHero(const std::string& id, const HeroKind& kind)
{
    Hero hero;
    hero.id = id;
    hero.star = kind.star;
    hero.quality = kind.quality;
    hero.job = kind.job;
    hero.type = kind.type;
    hero.name = kind.name;
    if (!kind.sk3.empty())
        hero.skills.set(kind.sk3, 1);
    return hero;
}

std::int64_t roomForExp(const Hero& hero, const Table<HeroLevel>& levels, int lordLevel)
{
    const bool atTop = lordLevel >= static_cast<int>(levels.size());
    return std::max<std::int64_t>(0, expAt(levels, lordLevel + 1) - (atTop ? 0 : 1) - hero.exp);
}

}
