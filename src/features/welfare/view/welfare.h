#pragma once

namespace vq
{

struct Features;

// What the player gets for coming, staying and growing, beside the month cards and the lord's two meals.
void registerWelfare(Features& features);

}
