#pragma once

namespace vq
{

struct Features;

// The stable: its window, its red dots, its page of a profile, and the news of a mount that can be had.
void registerMounts(Features& features);

}
