#pragma once

namespace vq
{

struct Features;

void registerVip(Features& features);

// Its parts.
void registerVipLevels(Features& features);
void registerVipGifts(Features& features);
void registerVipItems(Features& features);
void registerVipNews(Features& features);

}
