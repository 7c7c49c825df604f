#pragma once

namespace vq
{

struct Features;

// The story's tasks and the growth tasks: their window, the banner and the novice's gift, their facts and red dots.
void registerTasks(Features& features);

}
