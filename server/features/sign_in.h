#pragma once

#include "server/engine/call.h"

namespace vq::server
{

// Makes a new account whose player the call goes on as. He has no lord yet, which shows in a level of 0.
void makePlayer(Call& call, std::string_view account, std::string_view secret, const std::string& name);

// Gives the player his lord, of one of the looks to begin with, and all that a new account gets.
void giveLord(Call& call, int look);

}
