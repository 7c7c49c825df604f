#pragma once

#include "gift/model/gift_mgr.h"

// What only this folder uses.

namespace vq
{

void registerFirstTopUp(Features& features);
void registerTotalLogin(Features& features);
void registerTarget(Features& features);

}
