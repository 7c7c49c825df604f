#pragma once

#include "game/game.h"

namespace vq
{

inline constexpr const char* revealView = "app.city.view.summon.SummonCardHero";

// What the view that presents a hero is opened with. It only shows: he, or his soul stones, are the player's already.
struct HeroReveal {
    std::string id;
    std::int64_t num = 0; // soul stones that came in his place, for he was there before
    std::function<void()> done;
};

// Presents a hero who has just been summoned, found in a card or given as a gift.
void playHeroAction(Game& game, HeroReveal reveal);

}
