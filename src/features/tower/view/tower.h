#pragma once

namespace vq
{

struct Features;

// The challenge dungeons: twelve towers that are climbed floor by floor.
void registerTowers(Features& features);

// Its parts.
void registerTowerClimb(Features& features);
void registerTowerLists(Features& features);
void registerTowerSummit(Features& features);

}
