#pragma once

#include "arena/rules/actions.h"
#include "server/engine/dice.h"
#include "server/features/battle/battles.h"

// The ladder of an arena: who holds which place, how strong he is there, and the battles that all can read of.

namespace vq::server
{

// A battle of the arena. One that nobody has watched yet is only known by its end.
struct ArenaBout {
    std::int64_t time = 0;
    std::string key;                // under which it can be watched
    bool stored = false;            // it has been fought
    std::string attacker, defender; // without a uid, the computer's fighter
    int from = 0, to = 0;           // the places of the two before it
    bool won = false;               // by the attacker
    bool climbed = false;           // to the defender's place

    static void fields(auto& f)
    {
        f("time", &ArenaBout::time);
        f("key", &ArenaBout::key);
        f("stored", &ArenaBout::stored);
        f("attacker", &ArenaBout::attacker);
        f("defender", &ArenaBout::defender);
        f("from", &ArenaBout::from);
        f("to", &ArenaBout::to);
        f("won", &ArenaBout::won);
        f("climbed", &ArenaBout::climbed);
    }
};
using ArenaBouts = std::vector<ArenaBout>; // the latest last

// One for each arena, under the name of its feature.
struct ArenaLadder {
    static constexpr auto block = "arenaLadder";

    std::map<int, std::string> lords; // by place; all others are held by the computer
    std::map<std::string, int> admired;
    ArenaBouts top, latest; // those of the first three, and of everybody
    std::int64_t bouts = 0; // ever

    int placeOf(const std::string& uid) const; // 0 for none
    std::string holderOf(int place) const;     // empty for the computer

    static void fields(auto& f)
    {
        f("lords", &ArenaLadder::lords);
        f("admired", &ArenaLadder::admired);
        f("top", &ArenaLadder::top);
        f("latest", &ArenaLadder::latest);
        f("bouts", &ArenaLadder::bouts);
    }
};
// As it stands. At first the strongest lords hold the first hundred places, and the others some below.
ArenaLadder& standingLadder(Call& call, const ArenaKind& arena);
// Only lords stand in the arena of all worlds, without a gap; at home there are as many places as the rules say.
int lastPlace(Call& call, const ArenaKind& arena);

// Somebody has won against whoever holds a better place, and takes it. The other gets his; or, from somebody who had
// none, the next that the computer holds.
void takePlace(Call& call, const ArenaKind& arena, const std::string& uid, int place);

// ---- Who fights

// His army as the arena's formation has it, full and without the lord's skills.
BattleSide arenaArmy(Call& call, const std::string& uid);
// Whoever holds a place defends it.
BattleSide defenceAt(Call& call, const ArenaKind& arena, int place, const std::string& holder);
AvatarLook npcLook(Call& call, int place);
// The power of the heroes, and nothing else.
std::int64_t arenaPower(Call& call, const std::string& uid);
std::int64_t powerAt(Call& call, const ArenaKind& arena, int place);
// How far the computer's fighter has come who stands there.
int levelAt(Call& call, const ArenaKind& arena, int place);

// ---- Battles to read of

// Adds it to what everybody reads.
void enterBout(Call& call, const ArenaKind& arena, const ArenaBout& bout);
ArenaBattle told(Call& call, const ArenaBout& bout);
// Fights one that nobody has watched yet, so that it ends as it has ended.
Fight refight(Call& call, const ArenaKind& arena, const AutoFight& fightOut, const ArenaBout& bout);

// What the lords do whom nobody plays: he tries to take the place of somebody above him. `meetsPlayer` decides whether
// he beats one who plays.
using MeetsPlayer = std::function<void(Call& call, Dice& dice, int place)>;
void climbLadder(Call& call, Dice& dice, const ArenaKind& arena, const MeetsPlayer& meetsPlayer);

}
