#pragma once

namespace vq
{

struct Features;

// The jeweller's workshop with its three pages, the sale of gems, and their red dots.
void registerGems(Features& features);

}
