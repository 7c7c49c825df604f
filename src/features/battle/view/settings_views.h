/*
 * The names by which the two battle settings views are opened, and their registration.
 */
#pragma once

#include "game/features.h"

namespace vq
{

inline constexpr const char* battleSetView = "app.View.Battle.BattleSetView";
inline constexpr const char* battleSoundView = "app.View.Battle.BattleMusicSettingView";

void registerBattleSettings(Features& features);

}
