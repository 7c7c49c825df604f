#pragma once

#include "ui/widgets/rich_text.h"

namespace vq
{

// A short message that floats in the upper half of the screen and goes by itself.
class Toast : public Node
{
public:
    Toast(std::string_view keyOrText, Size screen);
};

}
