/*
 * Opens the view that presents a hero, handing over the reveal.
 */
#include "hero/model/reveal.h"

namespace vq
{

void playHeroAction(Game& game, HeroReveal reveal)
{
    game.scenes.openSeq(revealView, std::move(reveal));
}

}
