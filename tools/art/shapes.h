#pragma once

#include "puppets.h"

// The two kinds of strokes that figures are drawn with, so that all have the same line, light and shadow.
namespace vq::art
{

// An inked shape with light from the top left and a shadow at its lower right, as an open group: what follows until
// "</g>" is painted inside it. It has a path "d", or rounds "at": "x y r, x y rx ry"; several melt into one. "line" and
// "shade" are the widths of its outline and its shadow. `id` is new in the document.
std::string shape(const Parameters& tag, const Parameters& tones, const std::string& id);

// An inked line along the path "d", "width" wide: a staff, a horn, a tail.
std::string cord(const Parameters& tag, const Parameters& tones);

}
