#pragma once

#include "ui/widgets/rich_text.h"

namespace vq
{

// A short message that drops in at the upper edge of the screen and goes by itself. There it hides no more of a window
// than its title.
class Toast : public Node
{
public:
    Toast(std::string_view keyOrText, Size screen);

    const std::string& said() const { return said_; }
    // For the same message once more: it nods and stays as long as a new one.
    void repeat();

private:
    void stayAwhile();

    std::string said_;
    Vec2 place_;
};

}
