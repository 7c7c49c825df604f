#pragma once

namespace vq
{

struct Features;

// The two windows that lead to other features: what makes the lord stronger, and what can be won again and again.
// Either shows a feature once its route leads anywhere.
void registerHubs(Features& features);

}
