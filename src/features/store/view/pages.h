/*
 * Names two pages of the store and declares the functions that register them.
 */
#pragma once

namespace vq
{

struct Features;

inline constexpr auto soulStonePage = "app.View.store.SoulStoneStoreView";
void registerSoulStonePage(Features& features);

inline constexpr auto cardPanel = "app.View.store.MonthCardPanel";
void registerCardPanel(Features& features);

}
