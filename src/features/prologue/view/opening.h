#pragma once

#include "game/features.h"

namespace vq
{

inline constexpr const char* openingView = "app.login.OpeningView";

struct OpeningArgs {
    std::string film = "login";           // a row of story_film
    std::function<void(int shot)> began;  // for every shot after the first, counted from 1, and for the end
    std::function<void(int shot)> passed; // the player has skipped the rest at this one
    std::function<void()> over;           // once, when the view has gone
};

void registerOpening(Features& features);

}
