#include "hero/model/reveal.h"

#include "bag/model/gained.h"
#include "game/features.h"

namespace vq
{

void playHeroAction(Game& game, HeroReveal reveal)
{
    if (game.device.features.views.contains(revealView))
        return game.scenes.openSeq(revealView, std::move(reveal));
    const Rewards hero{{{reveal.id, 1}}, tr("bag_hero_joins", tr("hero_name_" + reveal.id)), IconType::HERO};
    reveal.done ? showRewards(game, hero, game, reveal.done) : showRewards(game, hero);
}

}
