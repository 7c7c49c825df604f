#pragma once

namespace vq
{

struct Features;

// The windows of the flash sale and the random boxes.
void registerOffers(Features& features);

}
