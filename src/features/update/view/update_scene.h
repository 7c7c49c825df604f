#pragma once

#include "game/device.h"

namespace vq
{

// Where the player gets the program's next version.
void openStorePage(Device& device);

void registerUpdateScene(Features& features);

}
