#pragma once

namespace vq
{

struct Features;

// The ladder of titles, their store, and the news of a gain of prestige.
void registerPeerage(Features& features);

}
