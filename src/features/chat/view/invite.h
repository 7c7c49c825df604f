#pragma once

#include "core/local_data.h"

namespace vq
{

struct Features;

// Kept on the device: the city has greeted the day's first visit, so the hub may ask the player to bring his friends.
inline constexpr LocalKey<int> firstEnterCamelot{"FIRST_ENTER_CAMLOT", 0};

void registerInvite(Features& features);

}
