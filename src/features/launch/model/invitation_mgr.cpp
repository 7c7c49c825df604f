/*
 * Connects the requests about invited friends and codes with what the player sees. The view's
 * answer fills info, from which a claim of the rebate takes its amount; a successful claim then
 * changes info here, without asking the server again. Entered codes leave info alone and only show
 * a reward or a message.
 */
#include "launch/model/invitation_mgr.h"

#include "bag/model/gained.h"

namespace vq
{

namespace
{

// What a claim has changed.
InvitationInfo after(const ClaimInvite& claimed, InvitationInfo info)
{
    // The rebate is claimed as a whole: with 30 to get and 100 already got, 0 and 130 remain.
    if (claimed.type == InviteReward::rebate) {
        info.already_got += info.can_get;
        info.can_get = 0;
    } else {
        auto& states = claimed.type == InviteReward::number ? info.invite_num_state : info.friend_lv_state;
        // 2 is the code that inviteSteps() reads as taken.
        states[claimed.index.value_or(0)] = 2;
    }
    return info;
}

}

InvitationMgr::InvitationMgr(Game& its)
    : MgrBase(its, "app.newServerActivity.InvitationMgr"),
      getFriendView(*this, {.done =
                                [this](auto&, auto& told) {
                                    weekEnds = double(game.books.now() + told.last_time);
                                    info = told;
                                },
                            .silent = true}),
      getInviteReward(*this, {.rule = [this](Ledger& me, auto& asked,
                                             auto&) { me.grant(inviteReward(me.tables(), asked, info->can_get)); },
                              .done =
                                  [this](auto& asked, auto&) {
                                      // The reward is worked out before info changes, because
                                      // after() sets can_get to 0 and a rebate would then be shown
                                      // as nothing.
                                      const Items reward = inviteReward(game.device.tables, asked, info->can_get);
                                      info = after(asked, info);
                                      showRewards(game, {reward});
                                  }}),
      enterCode(*this, {.done =
                            [this](auto& entered, auto& won) {
                                if (entered.type == EnterCode::ofFriend)
                                    game.prompts->showMsg("invited_thanks");
                                showRewards(game, {won.item_list});
                            },
                        .refused = [this](auto&, const ServerReply&) { game.prompts->showMsg("code_error"); }})
{
}

}
