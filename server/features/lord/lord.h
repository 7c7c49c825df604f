#pragma once

#include "lord/rules/growth.h"
#include "server/engine/actions.h"

// What other features may do to a lord. They need nothing for stamina, experience and power: `pay` and `grant` know
// "P" and "EXPL", and every reply tells `stamina` and `lord_sword` when those have changed.

namespace vq::server
{

// His power, worked out anew, for the replies that name it.
std::int64_t newSword(Call& call);
// The handler of an action that makes him stronger or weaker, made of its rule.
template <class Asked>
auto weighing(void (*rule)(Ledger&, const Asked&))
{
    return [rule](Call& call, const Asked& asked) {
        rule(call, asked);
        return NewSword{newSword(call)};
    };
}

// The key of the text that says why no lord of his may be called so; empty if he may.
std::string_view whyNoName(Call& call, std::string_view name);
// The same for what neither a lord nor a guild may be called: names with signs that would spoil a line of text, and
// those under which the game itself speaks.
std::string_view whyNobodysName(Call& call, std::string_view name);

// The level of the world: the mean of its highest lords, worked out once an hour.
int serverLevel(Call& call);

// Gives him the titles for a deed that has come so far: grantTitles(call, "arena_rank", 1). One that lasts for a time
// begins anew. Those for achievements come by themselves.
void grantTitles(Call& call, const std::string& deed, int level);
// How far he has come with an achievement, from 0. What the lord can't tell by himself is counted from the deeds that
// were noted under that name: call.note("arena_score", "", 20).
int achievementLevel(Call& call, const std::string& id);

// For prepared accounts: he stands at the beginning of this level.
void setLordLevel(Call& call, int level);
// Gives him what lords usually have at a level: a whole set of equipment, and a skill of each open tier.
void outfitLord(Call& call, int level);

// ---- The parts of addLord
void addForge(Actions& actions);
void addTitles(Actions& actions);
void addProfiles(Actions& actions);

}
