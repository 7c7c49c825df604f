#pragma once

#include "scene/node.h"

namespace vq
{

// What moves over the loading picture of two armies that meet: clouds in the wind, dust at their feet, and sparks where
// their leaders clash. It is as large as that picture.
class TransitionSpineBg : public Node
{
public:
    TransitionSpineBg();
};

}
