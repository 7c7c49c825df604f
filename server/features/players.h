#pragma once

#include <string>
#include <vector>

namespace vq::server
{

// The uids of the players whom nobody plays, the weakest first.
std::vector<std::string> inventedLords();

}
