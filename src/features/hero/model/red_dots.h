#pragma once

namespace vq
{

struct Features;

// Six dots, each by hero: he can be called, gain a star, wear something ("H1_3" for his third place), rise in rank,
// raise a skill, or activate a team skill.
void addHeroRedDots(Features& features);

}
