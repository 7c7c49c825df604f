#pragma once

#include "guild_war/rules/war.h"
#include "session/rules/agreed.h"

// What is asked about a guild war off its map.

namespace vq::action
{

inline constexpr AgreedView<NoParams, WarView> viewWar{"GroupResAction.view"};
inline constexpr Agreed<WarVote> voteForWarHour{"GroupResAction.chooseTime"};
inline constexpr AgreedView<NoParams> mayEnterWar{"GroupResAction.checkLogin"}; // a refusal may bring a WarWait
inline constexpr AgreedView<NoParams, WarRoster> viewWarriors{"GroupResAction.checkWarriors"};
inline constexpr Agreed<SetWarriors> chooseWarriors{"GroupResAction.setWarriors"};
inline constexpr Agreed<KickWarrior> removeWarrior{"GroupResAction.doKickeGame"};
inline constexpr AgreedView<NoParams, WarRanking> rankWar{"GroupResAction.ranking"};

}
