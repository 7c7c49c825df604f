#pragma once

#include "game/features.h"

namespace vq
{

inline constexpr auto monthCardView = "app.newServerActivity.view.monthCardView";
inline constexpr auto inviteFriendView = "app.newServerActivity.view.InviteFriendView";
inline constexpr auto codeView = "app.newServerActivity.view.CodeView";

// ---- The parts of registerLaunch
void registerGoals(Features& features);
void registerRaces(Features& features);
void registerOpeningDays(Features& features);
void registerMonthCards(Features& features);
void registerInvitations(Features& features);

// The page of an activity of the new realm's window, and that of a race.
std::string goalPage(const std::string& launch);
std::string racePage(const std::string& launch);

}
