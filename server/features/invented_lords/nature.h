#pragma once

#include "server/engine/call.h"
#include "server/engine/dice.h"

// What lies in an invented lord's nature, and follows from his uid alone.

namespace vq::server
{

// His luck with one thing that he does, and the so-manieth time of it.
Dice diceOf(std::string_view lord, std::string_view what, std::int64_t number = 0);

// How much he plays: 1 is an hour a day.
double zealOf(std::string_view lord);

// One of his heroes; those come first who have been with him longest.
struct Companion {
    std::string id;
    int lv = 1;
    int slot = 0; // in his first formation; 0 for whom there is no room
};
std::vector<Companion> companionsOf(Tables& tables, std::string_view lord, int level);

// ---- The parts of addInventedLords
void noteVisit(Call& call);

}
