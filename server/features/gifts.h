#pragma once

#include "server/engine/call.h"

namespace vq::server
{

// Whom a growth target asks for; empty when none does, or he is there.
std::string heroOfTarget(Call& call);

}
