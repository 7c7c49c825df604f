#pragma once

#include "scene/node.h"

namespace vq
{

// Makes a node grow or shrink when two fingers move apart or together: by 2 % for every 10 units, never beyond `least`
// and `most`. The point that lay between the fingers stays there. It has to see every touch of its handler.
class Pinch
{
public:
    void scaleNode(Node& node, const Touch& touch, float least, float most);

private:
    float distance_ = 0; // up to where the fingers have been followed
    Vec2 middle_;        // the point of the node that stays where it is
};

}
