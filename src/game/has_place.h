#pragma once

#include <string_view>

namespace vq
{

class Device;

// Whether this program has the place to which a route leads, open or not. What names one that it lacks needn't be
// shown. With a game at hand, `game.routes.leadsAnywhere` is the same.
bool hasPlace(Device& device, std::string_view route);

}
