#pragma once

namespace vq
{

struct Features;

// The windows at the end of a battle. They show the battle manager's last one.
void registerResult(Features& features);
void registerDamageAnalysis(Features& features);

}
