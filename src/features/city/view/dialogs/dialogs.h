#pragma once

namespace vq
{

struct Features;

// The city's manager, its facts and red dot, and all its windows. The map has a function of its own.
void registerCity(Features& features);

}
