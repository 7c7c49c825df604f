#pragma once

namespace vq
{

struct Features;

// The window with the daily deals, the hero shop, the soul-stone shop and the mystery shop.
void registerStore(Features& features);

}
