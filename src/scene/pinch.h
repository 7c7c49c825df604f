#pragma once

#include "scene/node.h"

namespace vq
{

// Makes a node take all fingers and grow or shrink when two of them move apart or together: by a part of `step` for
// every 10 units, never beyond `least` and `most`. The point that lay between the fingers stays there. `handler` sees
// every touch first, with the fingers' last distance, 0 for a single one.
using PinchHandler = std::function<void(Touch&, float distance)>;
void scaleNode(Node& node, PinchHandler handler, float least, float most, float step = 0.02f);

// The same for a node that wants to hear of single fingers only.
void applyMultiTouchScale(Node& node, std::function<void(Touch&)> onSingle, float least, float most);

}
