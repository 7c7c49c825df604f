/*
 * Binds each request of the launch and invitation managers to its server method and to the types
 * of its question and answer. Those with takeLaunchWon share one way of booking what was won. The
 * managers build their Request members from these constants, so a changed type here reaches their
 * callbacks.
 */
#pragma once

#include "launch/rules/invitation.h"
#include "launch/rules/launch.h"
#include "launch/rules/requests.h"
#include "session/rules/agreed.h"

// What a young world's first weeks offer, and what invited friends and codes bring.

namespace vq::action
{

inline constexpr AgreedView<NoParams, LaunchTold> viewLaunch{"FeedAction.newServerActView"};
inline constexpr AgreedView<NoParams, LaunchEntries> viewLaunchTopUps{"FeedAction.fourteenPayView"};
inline constexpr Agreed<ClaimLaunch, LaunchWon> claimLaunch{"FeedAction.getNewServerActReward", takeLaunchWon};

inline constexpr AgreedView<NoParams, OpeningDays> viewOpeningDays{"FeedAction.newServerRewardView"};
inline constexpr Agreed<ClaimOpeningDay, LaunchWon> claimOpeningDay{"FeedAction.getNewServerReward", takeLaunchWon};

inline constexpr AgreedView<NoParams, InvitationInfo> viewInvitations{"FriendAction.dimondView"};
// No booking is named here, because the rebate's amount stands only in the player's info.
// InvitationMgr gives its own rule, which grants it from there.
inline constexpr Agreed<ClaimInvite> claimInvitation{"FriendAction.getFriendReward"};
inline constexpr AgreedView<AskInvited, InvitedFriends> viewInvited{"FriendAction.checkFriend"};
inline constexpr Agreed<CheerFriend> cheerFriend{"FriendAction.sendFriendMail"};
inline constexpr Agreed<EnterCode, LaunchWon> enterCode{"FeedAction.activateSerialNumber", takeLaunchWon};

}
