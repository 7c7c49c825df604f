/*
 * Declares two server requests: one only reads the list of worlds, the other claims the update
 * reward and grants it in the ledger.
 */
#pragma once

#include "login/rules/servers.h"
#include "session/rules/agreed.h"
#include "session/rules/session.h"

// What is asked around the sign-in.

namespace vq::action
{

inline constexpr AgreedView<NoParams, Worlds> viewWorlds{"UserAction.serverInfo"};
inline constexpr Agreed<UpdateClaim, UpdateReward> thankForUpdate{
    "FeedAction.getUpdateReward",
    [](Ledger& me, const UpdateClaim&, const UpdateReward& thanks) { me.grant(thanks.reward); }};

}
