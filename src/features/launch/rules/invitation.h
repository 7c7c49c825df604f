#pragma once

#include "activity/rules/steps.h"

// Who brings friends into the realm with his code is rewarded for their number, for the levels that they reach, and
// with a share of the diamonds that they pay for.

namespace vq
{

enum class InviteReward { number = 1, level, rebate };

struct InviteTiers {
    static constexpr auto table = "payment_friend_invite"; // by the kind of reward

    struct Tier {
        int condition = 0; // the level that friends have to reach
        int num = 1;       // so many friends
        Items reward;

        static void fields(auto& f)
        {
            f("condition", &Tier::condition);
            f("num", &Tier::num, needed);
            f("reward", &Tier::reward, needed);
        }
    };
    std::vector<Tier> list; // the lowest first

    static void fields(auto& f) { f("list", &InviteTiers::list, needed); }
};
const std::vector<InviteTiers::Tier>& inviteTiers(Tables& tables, InviteReward kind);

struct InviteRules {
    static constexpr auto table = "payment_friend_invite_general";

    int code_use_num = 0;                            // so many players can use one code
    std::int64_t feedback_limit = 0, week_limit = 0; // of the rebate: in all, and in a week
    double feedback_rate = 0;                        // its share of what friends pay for
    int lord_lv_limit = 0;                           // whoever is above it is no newcomer any more
    Items be_invited_reward;

    static void fields(auto& f)
    {
        f("code_use_num", &InviteRules::code_use_num, needed);
        f("feedback_limit", &InviteRules::feedback_limit, needed);
        f("week_limit", &InviteRules::week_limit, needed);
        f("feedback_rate", &InviteRules::feedback_rate, needed);
        f("lord_lv_limit", &InviteRules::lord_lv_limit, needed);
        f("be_invited_reward", &InviteRules::be_invited_reward, needed);
    }
};
const InviteRules& inviteRules(Tables& tables);

// How the player's invitations stand.
struct InvitationInfo {
    int invite_num = 0;                                   // friends who have come
    std::map<int, int> invite_num_state, friend_lv_state; // of each tier: 0 not reached, 1 can be claimed, 2 was
    std::int64_t can_get = 0, already_got = 0;            // of the rebate
    std::int64_t last_time = 0;                           // seconds until its week ends
    int code_num = 0;                                     // how often his code was used
    std::string invite_code;

    static void fields(auto& f)
    {
        f("invite_num", &InvitationInfo::invite_num, within(0, 1'000'000));
        f("invite_num_state", &InvitationInfo::invite_num_state);
        f("friend_lv_state", &InvitationInfo::friend_lv_state);
        f("can_get", &InvitationInfo::can_get, within(0, mostOfAnything));
        f("already_got", &InvitationInfo::already_got, within(0, mostOfAnything));
        f("last_time", &InvitationInfo::last_time, within(0, 1'000'000'000));
        f("code_num", &InvitationInfo::code_num, within(0, 1'000'000));
        f("invite_code", &InvitationInfo::invite_code);
    }
};
// One after the other; a step's target is the number of friends, or their level.
std::vector<ActivityStep> inviteSteps(Tables& tables, InviteReward kind, const InvitationInfo& told);
// The tier that a player wants to see: the first one that he hasn't taken.
int firstOpenTier(const std::vector<ActivityStep>& steps);

struct ClaimInvite {
    InviteReward type = InviteReward::number;
    std::optional<int> index; // the tier, from 1

    static void fields(auto& f)
    {
        f("type", &ClaimInvite::type, needed);
        f("index", &ClaimInvite::index);
    }
};
// The rewards of tiers stand in the table; the rebate is what the player was told of.
Items inviteReward(Tables& tables, const ClaimInvite& asked, std::int64_t rebate);

// ---- The friends themselves

struct InvitedFriend {
    std::string name;
    int lv = 1;
    int s_id = 1;      // his world
    int send_mail = 0; // 1: he can be cheered on today

    static void fields(auto& f)
    {
        f("name", &InvitedFriend::name);
        f("lv", &InvitedFriend::lv);
        f("s_id", &InvitedFriend::s_id);
        f("send_mail", &InvitedFriend::send_mail);
    }
};
struct InvitedFriends {
    std::map<std::string, InvitedFriend> f_arr; // by uid
    static void fields(auto& f) { f("f_arr", &InvitedFriends::f_arr); }
};

struct AskInvited {
    int type = 1;
    static void fields(auto& f) { f("type", &AskInvited::type); }
};
struct CheerFriend {
    std::string fid_w;
    static void fields(auto& f) { f("fid_w", &CheerFriend::fid_w, needed); }
};

}
