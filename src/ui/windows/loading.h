#pragma once

#include "scene/node.h"

namespace vq
{

// Lies over everything while the player has to wait. It takes all touches at once, but shows itself only when the wait
// gets long, so that quick answers don't flicker.
class QELoading : public Node
{
public:
    explicit QELoading(Size screen);
};

}
