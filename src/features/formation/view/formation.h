#pragma once

namespace vq
{

struct Features;

// The formation screens, and the manager that leads from them through a battle.
void registerFormation(Features& features);

}
