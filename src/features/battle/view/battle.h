#pragma once

#include "game/features.h"

namespace vq
{

// The battle on the screen; battle/model/battle_args.h tells how it is entered.
void registerBattle(Features& features);

}
