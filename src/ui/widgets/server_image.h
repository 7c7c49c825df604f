#pragma once

#include "scene/sprite.h"

namespace vq
{

class Game;

// A picture from a server. Another one stands in for it until it has come, and when it doesn't come at all.
class ServerImage : public Sprite
{
public:
    // An address, or a path on the game server, "/heads/7.png". It fills the size that the node has now.
    ServerImage& show(Game& game, std::string_view address, std::string_view standIn);

private:
    Owner asked_;
};

}
