#pragma once

namespace vq
{

struct Features;

// The window of activities. A feature puts its panel there with a row in activity_tab.
void registerActivities(Features& features);

}
