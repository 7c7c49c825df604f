#pragma once

#include "server/engine/actions.h"

// When players were last there.

namespace vq::server
{

std::int64_t lastSeen(Call& call, const std::string& uid);
// Who was there so shortly ago still is.
inline constexpr std::int64_t stillThere = 300;

// Whether it is a lord whom nobody plays.
bool playsByItself(std::string_view uid);

void addVisits(Actions& actions);

}
