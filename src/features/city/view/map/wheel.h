#pragma once

#include "scene/node.h"

namespace vq
{

// Things on an arc down the middle of the screen, which a drag turns from one to the next. Its children are the things,
// the first lowest.
class Wheel : public Node
{
public:
    struct Options {
        static void fields(auto&) {}
    };
    explicit Wheel(const Options&);

    Signal<int> chosen;
    // Brings one to the middle; it counts as chosen at once.
    void turnTo(int index, bool softly);

protected:
    void onResize() override { arrange(turned_); }

private:
    bool touched(const Touch& touch);
    void arrange(float turned);

    float turned_ = 0; // the one in the middle; between two while it turns
};

}
