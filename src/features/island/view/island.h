#pragma once

namespace vq
{

struct Features;

// The resource islands: their scene, and the windows about points.
void registerIslands(Features& features);

}
