#pragma once

#include "scene/pictures.h"

namespace vq
{

class WalkingMap;

// Gives a walking map the look of its plan, "towns/ID.json": a ground of floors that repeat, and props that are on the
// stage only while the camera is near. Throws when there is no plan.
void addTownscape(WalkingMap& map);

// Its whole ground as one small picture, so many pixels wide: for a MiniMap.
Picture sketchTown(WalkingMap& map, float pixels);

}
