/*
 * Declares the function that registers the city scene.
 */
#pragma once

#include "game/features.h"

namespace vq
{

void registerHome(Features& features);

}
