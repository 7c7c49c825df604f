#pragma once

namespace vq
{

struct Features;

// The shop that sells diamonds and packs for real money.
void registerCharge(Features& features);

}
