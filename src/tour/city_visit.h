#pragma once

#include "tour/visit.h"

// The city's map for any feature's walks and tests:
//
//     tapRing(visit, "B22", "strengthen");
//
// A place is a kind of building, of which the best one is meant, or the number of a slot: "B7", "41".

namespace vq
{

class CityView;

CityView& cityMap(Visit& visit);
int slotAt(Visit& visit, std::string_view place);

// The camera jumps there; without a scale it keeps its own.
void lookAtBuilding(Visit& visit, std::string_view place, float scale = 0);
// Looks at it and taps it, or the plot if that is free.
void tapBuilding(Visit& visit, std::string_view place);
// Opens its ring and taps a button. Every building has "buildingInfo", "upgrade" or, while it is busy, "speedUp_imme"
// and "speedUp_item"; the others stand in building_offers.cpp.
void tapRing(Visit& visit, std::string_view place, std::string_view entry);
// Taps what floats over it: "harvest", "free", "help", "collect", "cure", "pour", "summon".
void tapBubble(Visit& visit, std::string_view place, std::string_view bubble);
// Lets a young lord begin to raise his castle, for which he needs a mint first. Its ring has five buttons meanwhile.
void raiseCastle(Visit& visit);

}
