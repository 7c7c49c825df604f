#pragma once

#include "session/rules/agreed.h"
#include "world_boss/rules/world_boss.h"

// What can be asked about the giants. Their map has a line of its own: messages.h.

namespace vq::action
{

inline constexpr Agreed<NoParams, WorldBosses> viewWorldBosses{"WorldBossAction.view"};
inline constexpr Agreed<NoParams> inspireHunter{"WorldBossAction.inspire"};
inline constexpr Agreed<NoParams> reviveHunter{"WorldBossAction.revive", payRevival};

inline constexpr Agreed<OfWorldBoss, BossRecord> viewBossRecord{"WorldBossAction.ranking"};
inline constexpr Agreed<OfWorldBoss, BossSpoils> viewBossSpoils{"WorldBossAction.rewardView"};
inline constexpr Agreed<NoParams, ChestsAllotted> viewChestsAllotted{"WorldBossAction.rewardLog"};
inline constexpr Agreed<AllotChest> allotChest{"WorldBossAction.rewardAllot"};

}
