#pragma once

#include "ui/widgets/label.h"

namespace vq
{

// A gain that floats over the place where it was made: "+120".
class QEShowMsg : public QELabel
{
public:
    explicit QEShowMsg(Options options);

    // Grows to its full size, drifts to a place beside its parent's origin, and fades away there.
    void motion(Vec2 target);
    // Swells where it stands and fades away, for a hit that counts double.
    void motion2();
};

// "+3" rises into a number that has grown while the player was away, as in a battle, once he looks there.
void showGainOf(Node& number, std::int64_t gain);

}
