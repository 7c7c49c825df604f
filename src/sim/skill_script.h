#pragma once

#include "sim/tables.h"

// How long the parts of a skill's script last, in seconds. The fight and its display count alike.

namespace vq::sim
{

// The wind-up: from the hero's first move until the skill is on its way.
double getDuration1To2(const SkillScript& script);

// From a step, counted from 1, until the skill lands, when it flies between two points of the layer.
double getPlayingTime(const SkillScript& script, int firstStep, Point from, Point to);

}
