#pragma once

#include "gem/model/gem_mgr.h"
#include "lord/view/parts.h"

// What the pages of the jeweller's workshop share.

namespace vq
{

inline constexpr const char* gemInsertPage = "app.View.Gem.GemInsertView";
inline constexpr const char* gemComposePage = "app.View.Gem.GemComposeView";
inline constexpr const char* gemForgePage = "app.View.Gem.GemForgeView";

void registerSocketPages(Features& features);
void registerGemComposing(Features& features);

}
