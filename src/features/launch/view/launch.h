#pragma once

namespace vq
{

struct Features;

// What a young world offers: a window of its own, and pages among the activities.
void registerLaunch(Features& features);

}
