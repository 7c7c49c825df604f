#pragma once

#include "guide/model/guide_step.h"

namespace vq
{

// All that a step of the tutorial can do, by the names that its table has for it.
GuideActions guideActions();
// Those of them that move the player about: in the city, the prologue and the hub.
GuideActions mapActions();

}
