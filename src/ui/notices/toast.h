#pragma once

#include "ui/widgets/rich_text.h"

namespace vq
{

// A short message that drops in from the upper edge of the screen and goes by itself.
class Toast : public Node
{
public:
    // It hangs at the upper edge of its room and wraps to its width.
    Toast(std::string_view keyOrText, const Rect& room);

    const std::string& said() const { return said_; }
    // For the same message once more: it nods and stays as long as a new one.
    void repeat();

private:
    void stayAwhile();

    std::string said_;
    Vec2 place_;
};

}
