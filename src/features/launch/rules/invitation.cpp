/*
 * Joins the invitation tables with the states that the server tells. A tier has no number of its
 * own: its place in the list, from 1, is the index in the states, in the steps and in claims, so
 * the order of the table must match the server's.
 */
#include "launch/rules/invitation.h"

namespace vq
{

const std::vector<InviteTiers::Tier>& inviteTiers(Tables& tables, InviteReward kind)
{
    return tables.get<InviteTiers>().at(std::to_string(int(kind))).list;
}

const InviteRules& inviteRules(Tables& tables)
{
    return tables.get<InviteRules>().at("all");
}

std::vector<ActivityStep> inviteSteps(Tables& tables, InviteReward kind, const InvitationInfo& told)
{
    const auto& states = kind == InviteReward::number ? told.invite_num_state : told.friend_lv_state;
    std::vector<ActivityStep> steps;
    for (const InviteTiers::Tier& tier : inviteTiers(tables, kind)) {
        const int index = int(steps.size()) + 1;
        const auto state = states.find(index);
        // A tier that the server doesn't mention is not reached yet.
        const int code = state == states.end() ? 0 : state->second;
        steps.push_back({.index = index,
                         .target = kind == InviteReward::number ? tier.num : tier.condition,
                         .rewards = tier.reward,
                         .state = code == 2   ? StepState::taken
                                  : code == 1 ? StepState::ready
                                              : StepState::locked});
    }
    return steps;
}

int firstOpenTier(const std::vector<ActivityStep>& steps)
{
    const auto open = std::ranges::find_if(steps, [](auto& step) { return step.state != StepState::taken; });
    // When all are taken, or there are none, it falls back to 1, so callers must not take the
    // result as proof of an open tier.
    return open == steps.end() ? 1 : open->index;
}

Items inviteReward(Tables& tables, const ClaimInvite& asked, std::int64_t rebate)
{
    if (asked.type == InviteReward::rebate)
        return {{"D", rebate}};
    const auto& tiers = inviteTiers(tables, asked.type);
    // Index 1 is place 0. A missing index gives -1, which becomes a huge unsigned number, fails
    // the test below and brings no reward.
    const auto index = std::size_t(asked.index.value_or(0) - 1);
    return index < tiers.size() ? tiers[index].reward : Items();
}

}
