#pragma once

#include "game/features.h"

namespace vq
{

// Letters to read, to write and to empty, and the player's friends.
void registerMail(Features& features);

}
