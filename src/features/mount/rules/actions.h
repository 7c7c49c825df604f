/*
 * Pairs each server call of the stable with its order, its answer and the rule that carries it out
 * in the ledger.
 */
#pragma once

#include "lord/rules/growth.h"
#include "mount/rules/mounts.h"
#include "session/rules/agreed.h"

// What can be done in the stable.

namespace vq::action
{

inline constexpr AgreedRecord<NoParams, Stable> viewStable{"RideAction.view"};
inline constexpr Agreed<TrainMount, MountTrained> trainMount{"RideAction.train", strongerBy<vq::trainMount>};
inline constexpr Agreed<NoParams, MountAdvanced> advanceMount{"RideAction.inhance", strongerBy<vq::advanceMount>};
inline constexpr Agreed<ExchangeMount, NewSword> exchangeMount{"RideAction.exchange", strongerBy<vq::exchangeMount>};
inline constexpr Agreed<RaiseMount, MountRaised> raiseMount{"RideAction.specialStar", strongerBy<vq::raiseMount>};
// Goes without `strongerBy`, since mountBonus doesn't depend on which mount is ridden.
inline constexpr Agreed<RideMount> rideMount{"RideAction.mounts", vq::rideMount};

}
