#pragma once

#include "server/engine/actions.h"

namespace vq::server
{

// The midnight before the world was opened. The launch activities count from there, and its first day ends with the
// next midnight.
std::int64_t launchStart(Call& call);

// ---- The parts of addLaunch
void addLaunchActivities(Actions& actions);
void addInvitations(Actions& actions);

}
