#include "hero/rules/hero.h"

#include "server/features/features.h"

namespace vq::server
{

void addHeroes(Actions& actions)
{
    actions.block<Heroes>();
    actions.prepared("lord60", [](Call& call) {
        for (const auto& [id, kind] : call.table<HeroKind>())
            if (kind.sort == 1)
                call.mine<Heroes>().had.set(id, newHero(id, kind));
    });
}

}
