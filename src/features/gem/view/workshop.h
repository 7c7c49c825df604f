#pragma once

#include "gem/model/gem_mgr.h"
#include "lord/view/parts.h"

// What the pages of the jeweller's workshop share.

namespace vq
{

inline constexpr const char* gemInsertPage = "app.View.Gem.GemInsertView";
inline constexpr const char* gemComposePage = "app.View.Gem.GemComposeView";
inline constexpr const char* gemForgePage = "app.View.Gem.GemForgeView";

// What the player has chosen on a page. Pages go with their tabs, so the window keeps this and shows the page with it.
struct WorkshopChoice {
    std::string piece;
    std::set<int> unfolded{2}; // levels in the list of gems
    GemGrade marked{0, 2};     // what he last touched in that list
    GemGrade target{1, 2};     // on the cutter's table
    Vec2 scrolled;
};
using KeptChoice = std::shared_ptr<WorkshopChoice>;

void registerSocketPages(Features& features);
void registerGemComposing(Features& features);

}
