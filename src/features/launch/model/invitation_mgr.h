#pragma once

#include "game/server_action.h"
#include "launch/rules/actions.h"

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

    const Request<action::viewInvitations> getFriendView;
    const Request<action::claimInvitation> getInviteReward;

    const Request<action::viewInvited> getCheckFriend{*this};
    const Request<action::cheerFriend> sendFriEmail{*this};

    const Request<action::enterCode> enterCode;
};

}
