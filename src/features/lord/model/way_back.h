#pragma once

#include "game/game.h"

namespace vq
{

// The lord's windows from which the player sets out to find an item: the `way` of an ItemAccess.
enum class LordAccessWay { forgingHouseLvUp = 5, forgingHouseStreng, lordFashionStreng, lordMountStreng };

// Remembers from which of these windows he has set out to a stage.
class LordWayBack final : public ModuleBase
{
public:
    static constexpr const char* key = "lordWayBack";
    explicit LordWayBack(Game& its);

    // After the fight: opens that window again.
    void openAllRelevantView();

private:
    Event left_;
};

}
