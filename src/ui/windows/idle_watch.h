#pragma once

#include "game/game.h"

namespace vq
{

// Lies over a scene, lets every touch through, and tells the guide when the player hasn't touched anything for long.
class QEMaskForLongStandby : public Node
{
public:
    static constexpr double SECOND_STANDBY = 300;

    explicit QEMaskForLongStandby(Game& game);

private:
    void handleStandby();

    Game& game_;
    Owner waiting_;
};

// Places the watch on the scene that the player is in, unless it is there already.
void watchForIdle(Game& game);

}
