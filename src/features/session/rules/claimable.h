#pragma once

#include "session/rules/ledger.h"

namespace vq
{

enum class ClaimState { locked, ready, taken };

// A reward that waits at a goal and is taken once: a chapter's box, a tower's floor, a day's points. Its feature works
// it out from its own records, and marks it there:
//
//     claim(me, starBox(me, chapter, 6));
//     mark(me.mine<Campaign>(), chapter, 6);
struct Claimable {
    Items reward;
    std::int64_t progress = 0;
    std::int64_t goal = 1;
    bool taken = false;

    ClaimState state() const
    {
        return taken ? ClaimState::taken : progress >= goal ? ClaimState::ready : ClaimState::locked;
    }
    bool ready() const { return state() == ClaimState::ready; }
};

// What the server has put into the bag for one.
struct Claimed {
    Items reward_list;
    static void fields(auto& f) { f("reward_list", &Claimed::reward_list, within(0, mostOfAnything)); }
};

// Grants it, or refuses with why it isn't ready.
inline void claim(Ledger& me, const Claimable& it)
{
    me.require(it.ready(), it.taken ? "claim_taken" : "claim_locked");
    me.grant(it.reward);
}

}
