#pragma once

#include "session/rules/agreed.h"
#include "world_boss/rules/world_boss.h"

// What can be asked about the giants. Their map has a line of its own: messages.h.

namespace vq::action
{

inline constexpr AgreedView<NoParams, WorldBosses> viewWorldBosses{"WorldBossAction.view"};
inline constexpr Agreed<NoParams> inspireHunter{"WorldBossAction.inspire"};
inline constexpr Agreed<NoParams> reviveHunter{"WorldBossAction.revive", payRevival};

inline constexpr AgreedView<OfWorldBoss, BossRecord> viewBossRecord{"WorldBossAction.ranking"};
inline constexpr AgreedView<OfWorldBoss, BossSpoils> viewBossSpoils{"WorldBossAction.rewardView"};
inline constexpr AgreedView<NoParams, ChestsAllotted> viewChestsAllotted{"WorldBossAction.rewardLog"};
inline constexpr Agreed<AllotChest> allotChest{"WorldBossAction.rewardAllot"};

}
