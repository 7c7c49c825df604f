#pragma once

#include "server/engine/call.h"

namespace vq::server
{

// The uids of the players whom nobody plays, the weakest first.
std::vector<std::string> inventedLords();
bool isInvented(std::string_view uid);

// When a player was last there. Those whom nobody plays look in now and then, each at his own pace.
std::int64_t lastSeen(Call& call, const std::string& uid);
// Who was there so shortly ago still is.
inline constexpr std::int64_t stillThere = 300;

}
