#pragma once

namespace vq
{

struct Features;

// The affairs of state.
void registerInterior(Features& features);

}
