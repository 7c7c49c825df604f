#pragma once

#include "game/features.h"

namespace vq
{

// The same choice as User::lordChoice, on a carousel. No way of the game leads to it at present.
inline constexpr const char* heroSelectView = "app.loginStory.HeroSelectView";

void registerLordChoice(Features& features);

}
