#pragma once

namespace vq
{

struct Features;

void registerCharge(Features& features);

}
