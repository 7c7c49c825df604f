#pragma once

#include "game/server_action.h"
#include "launch/rules/invitation.h"
#include "launch/rules/requests.h"

namespace vq
{

// The friends whom the player has brought into the realm, and what he gets for them; and the codes that he enters
// himself.
class InvitationMgr final : public MgrBase
{
public:
    static constexpr const char* key = "invitationMgr";
    explicit InvitationMgr(Game& its);

    Observable<InvitationInfo> info;
    Observable<double> weekEnds{0}; // of the rebate, on the server's clock

    const ServerAction<NoParams, InvitationInfo> getFriendView;
    const ServerAction<ClaimInvite> getInviteReward;

    const ServerAction<AskInvited, InvitedFriends> getCheckFriend;
    const ServerAction<CheerFriend> sendFriEmail;

    const ServerAction<EnterCode, LaunchWon> enterCode;
};

}
