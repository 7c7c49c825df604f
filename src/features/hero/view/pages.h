#pragma once

#include "hero/view/windows.h"

// The three pages of a hero's window.

namespace vq
{

std::unique_ptr<HeroWindow> makeSkillsPage(Game& game);
std::unique_ptr<HeroWindow> makeAttributesPage(Game& game);
std::unique_ptr<HeroWindow> makeTeamSkillsPage(Game& game);

}
