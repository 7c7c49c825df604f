#pragma once

#include "scene/gpu/texture.h"

#include <string_view>

// Looks for nodes:
//
//     icon.filter(greyFilter());   // on
//     icon.filter({});             // off

namespace vq
{

// Each grey is the sum of the picture's red, green, blue and alpha, times these.
Filter greyFilter(std::array<float, 4> weights = {0.2f, 0.3f, 0.5f, 0.1f});

// Turns all colours around the colour circle.
Filter hueFilter(float degrees = 90);

// A line around everything the node shows. Of twelve points that lie `radius` units around a pixel, more than
// `threshold` have to be covered for it to belong to the line.
Filter outlineFilter(Color colour = rgb(0xf9bf38), float radius = 2, float threshold = 1.75f);

// A shader from the packs, "shaders/NAME.fsh", with its values p0 to p3; how it is written says Shader. Without a good
// file the node looks as ever, and the log says why.
Filter shaderFilter(std::string_view name, std::array<std::array<float, 4>, 4> values = {});

}
