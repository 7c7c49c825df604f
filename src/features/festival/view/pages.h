#pragma once

#include "activity/view/steps_page.h"
#include "festival/model/theme_mgr.h"
#include "ui/view.h"

// The pages of the festival's window.

namespace vq
{

inline constexpr const char *topicPage = "app.View.ThemeActivity.ThemeTopic",
                            *shopPage = "app.View.ThemeActivity.ThemeActivityShop",
                            *collectionPage = "app.View.ThemeActivity.ThemeactivityCollection",
                            *themeRankPage = "app.View.ThemeActivity.themeactivityRank",
                            *eggPage = "app.View.ThemeActivity.ThemeActivityNewLottery",
                            *wheelPage = "app.View.ThemeActivity.ThemeActivityLottery",
                            *kingPage = "app.View.ThemeActivity.themeactivityGiftFromKing";
std::string taskPage(int kind);
// Lit while the reward of the player's place waits.
inline const RedDotId placeDot{RedDot::THEME_ACTIVITY, "theme_rank"};
// The tasks of a kind as an activity. Each has a page by itself, but for the common goal, whose tasks stand on
// `collectionPage`.
Activity themeTask(int kind);

// What is said of a festival's time, and until when: it runs, or only its rewards are left, or all is over.
struct ThemeClock {
    const char* says;
    double until = 0;
};
ThemeClock clockOf(const ThemeTimes& period, double now);
// Shows it in a page's parts "phase" and "left". `turned` follows when it has run out.
void showThemeClock(View& page, const ThemeTimes& period, std::function<void()> turned);

void registerThemeTasks(Features& features);
void registerThemeGames(Features& features);
void registerThemeGatherings(Features& features);

}
