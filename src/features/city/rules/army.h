#pragma once

#include "city/rules/requests.h"

// What the city gives to battles and takes back from them. Counts are by soldier id.

namespace vq
{

class Ledger;
struct SoldierKind;
struct Town;

// The record of a kind, made when the player never had one of them.
Soldiers& soldiersOf(Ledger& me, const std::string& id);
// Soldiers who join the army fit for battle.
void addSoldiers(Ledger& me, const std::string& id, int count);

struct Casualties {
    Items wounded, dead;
};
// Takes the fallen out of the ranks. This share of them is only wounded, as far as the hospital has beds; the higher
// grades get theirs first.
Casualties loseSoldiers(Ledger& me, const Items& fallen, double woundedShare = 1);

// The kinds that lie in the hospital, the most valuable first, and how many of them the purse can heal in that order.
// A kind of which it can heal none is left out, as a server refuses an order that names it.
std::vector<SoldierKind> woundedKinds(const Town& town);
Items affordableCure(const Town& town);

// What research adds to a kind's atk_p, atk_m, def_p, def_m and hp at its present level.
Properties researchBonus(Ledger& me, const std::string& id);
// That and the lord's share together: what "UserAction.getSoldierAddition" tells.
Properties soldierAddition(Ledger& me, const std::string& id);

// The shares by which those five rise for the whole army: from running buffs, and from the war chariot when it attacks
// or the wall when it defends.
enum class Stance { attacking, defending };
Properties armyShares(const Town& town, Stance stance);

// What raiders can take of a resource: all that the warehouse doesn't protect.
std::int64_t unprotected(const Town& town, const std::string& letter);

}
