#pragma once

namespace vq
{

struct Features;

void registerWelfare(Features& features);

}
