/*
 * Ties the request for the list of challenges to its reply.
 */
#pragma once

#include "activity/rules/challenges.h"
#include "session/rules/agreed.h"

namespace vq::action
{

inline constexpr AgreedView<NoParams, ActivityEntryList> viewChallenges{"AttackAction.ActivityView"};

}
