#pragma once

#include "app/player.h"

namespace vq
{

// Plays off screen: a new guest's first visit, then a stop at every screen there is, each written as a numbered
// picture. Returns the exit status of the program: 0 when no picture, text or sound was missing and nothing went wrong.
int takeTour(Device& device, const std::filesystem::path& folder, const std::string& only);

}
