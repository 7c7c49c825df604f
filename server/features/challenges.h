#pragma once

#include "activity/rules/actions.h"
#include "server/engine/actions.h"

namespace vq::server
{

// What the list of challenges tells of one, where it isn't simply open from a level on. A feature adds itself when it
// is registered:
//
//     (*actions.common<ChallengeHours>())["WORLDBOSS"] = [](Call& call, ActivityEntry& entry) {
//         entry.time = …;
//     };
struct ChallengeHours : std::map<std::string, std::function<void(Call&, ActivityEntry&)>> {
};

}
