#pragma once

#include "scene/geometry.h"

namespace vq
{

// How a window of so many pixels is filled: the size in design units that the game sees, and the pixels a unit takes.
struct ScreenFit {
    Size design;
    float scale = 1;
};

ScreenFit fitScreen(int pixelWidth, int pixelHeight);

}
