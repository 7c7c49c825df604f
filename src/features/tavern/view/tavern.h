#pragma once

namespace vq
{

struct Features;

inline constexpr const char* summonView = "app.city.view.summon.SummonView";
// Opened with true for what diamonds can bring, with false for gold.
inline constexpr const char* prizeListView = "app.city.view.summon.SummonCheckRewardView";

// The tavern's window with its cards and its list of prizes, and the reveal of a hero, wherever he comes from.
void registerTavern(Features& features);

void registerPrizeList(Features& features);
void registerReveal(Features& features);

}
