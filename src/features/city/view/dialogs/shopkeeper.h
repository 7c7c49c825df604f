#pragma once

#include "scene/node.h"

namespace vq
{

class Game;

// The pedlar before the gate. Once he sells he cries his wares for five seconds out of fifteen, and a tap on him leads
// to the shop. His feet stand at his position.
class Shopkeeper : public Node
{
public:
    static constexpr Size DEF_SIZE{40, 60};
    static constexpr Vec2 place{1472, 1672}; // on the map

    explicit Shopkeeper(Game& game);

private:
    std::string whyClosed() const;
    void openShop();

    Game& game_;
};

}
