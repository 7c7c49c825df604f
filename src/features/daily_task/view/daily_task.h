#pragma once

namespace vq
{

struct Features;

// The day's tasks, and the checks that count for them.
void registerDailyTasks(Features& features);

}
