#pragma once

#include "game/features.h"

namespace vq
{

inline constexpr const char* accountPage = "app.View.setting.AccountPage";

// The page with which a guest links his game to a network.
void registerAccount(Features& features);

}
