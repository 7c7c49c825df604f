#pragma once

namespace vq
{

struct Features;

// The surprise boxes: the moment in which one is won, its window, the list of all, and the button that leads there.
void registerSurpriseBoxes(Features& features);

}
