#pragma once

namespace vq
{

struct Features;

// VIP and SVIP: their window, what brings time and points, the gifts and draws, and the news of a new level.
void registerVip(Features& features);

// Its parts.
void registerVipLevels(Features& features);
void registerVipGifts(Features& features);
void registerVipItems(Features& features);
void registerVipNews(Features& features);

}
