#pragma once

namespace vq
{

struct Features;

// The road along which treasure is taken. Only the developers' console leads there.
void registerEscort(Features& features);

}
