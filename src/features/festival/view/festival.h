#pragma once

namespace vq
{

struct Features;

// The festival's window with all its pages.
void registerFestival(Features& features);

}
