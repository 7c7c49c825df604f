#pragma once

namespace vq::server
{

class Actions;
class Call;

// How far a city has come.
struct CityState {
    int castle = 1;
    int producers = 1; // of each kind
    int behind = 4;    // the research, behind the institute
    int soldiers = 60; // of each kind
};
// Gives the player such a city, in place of the one that he has.
void raiseCity(Call& call, const CityState& state);

// The city of a new player, and those of the prepared accounts:
//
//     "lord60"      castle 20 with all that it allows, a large army and much research; nothing is under way
//     "city_busy"   the same with every kind of job running, recruits who wait, wounded, a buff and two crews
//     "city_young"  castle 7 and little in the purse; an island attack is in the log
void addPreparedCities(Actions& actions);

}
