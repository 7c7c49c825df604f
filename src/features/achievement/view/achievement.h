#pragma once

namespace vq
{

struct Features;

// The page of the lord's achievements.
void registerAchievements(Features& features);

}
