#pragma once

namespace vq
{

struct Features;

// The windows of the diamond factory.
void registerFactory(Features& features);

}
