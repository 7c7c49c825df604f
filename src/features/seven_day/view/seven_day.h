#pragma once

namespace vq
{

struct Features;

// The two seven-day events.
void registerSevenDays(Features& features);

}
