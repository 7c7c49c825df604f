#pragma once

namespace vq
{

struct Features;

// The lord's fashion and his suits of armour.
void registerWardrobe(Features& features);
// Its second half.
void registerSuits(Features& features);

}
