/*
 * Makes a new hero from its kind; `sk3`, when there is one, becomes a skill at level 1.
 */
#include "hero/rules/hero.h"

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

}
