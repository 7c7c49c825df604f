#pragma once

#include "ui/rich_text.h"

namespace vq
{

// Puts a node beside another one: at its right, its left, above or below it, where it first fits on the screen. Where
// it fits nowhere it stands below, moved into the screen. Both are on stage.
void placeBeside(Node& node, const Node& target);

// A text in a bubble beside something on the screen. There is one at a time, and a touch elsewhere takes it away, as
// does the end of what it speaks of.
class QEToolTip : public Node
{
public:
    static QEToolTip& open(Node& target, std::string_view keyOrText);

    explicit QEToolTip(std::string_view keyOrText);
    void close() { parent()->removeSelf(); }
};

}
