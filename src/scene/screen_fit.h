#pragma once

#include "scene/geometry.h"

namespace vq
{

// How a window of so many pixels is filled: the size in design units that the game sees, and the pixels a unit takes.
struct ScreenFit {
    Size design;
    float scale = 1;
    Insets covered; // design units at the edges that the phone covers; as many left as right, so that the middle stays
};

// `covered` are the pixels at each edge that lie under a notch, a rounded corner or a sign of the system. Between them
// there is still room for what is laid out for the smallest screen.
ScreenFit fitScreen(int pixelWidth, int pixelHeight, const Insets& covered = {});

}
