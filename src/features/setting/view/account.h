#pragma once

#include "game/features.h"

namespace vq
{

inline constexpr const char* accountPage = "app.View.setting.AccountPage";

void registerAccount(Features& features);

}
