#pragma once

#include "game/features.h"

namespace vq
{

// Dialogs and boxes in all their kinds, for the tour.
void registerDialogShowcase(Features& features);

}
