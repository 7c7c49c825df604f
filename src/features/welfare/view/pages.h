/*
 * Declares the calls that add this feature's pages to Features.
 */
#pragma once

#include "game/features.h"

namespace vq
{

void registerRewardPages(Features& features);
void registerFeast(Features& features);
void registerTopUpRanking(Features& features);

}
