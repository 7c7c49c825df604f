#pragma once

#include "server/engine/call.h"
#include "server/engine/dice.h"
#include "server/engine/home.h"

#include <functional>

// The lords whom nobody plays, and how the world goes on while nobody looks.

namespace vq::server
{

// ---- Who they are

// A lord's uid is his number and his world: "17_1" lives here, "17_2" in a neighbouring world. Worlds are numbered from
// homeWorld on. Those who play least come first, so they are the weakest.
inline constexpr int worlds = 4;
std::vector<std::string> inventedLords(int world = homeWorld);
bool isInvented(std::string_view uid);

// The Lord of each has name, level, looks and power at any time. Heroes, gear, castle, soldiers and formation follow
// from who he is and how far he has come, and are made when somebody needs them. `armyOf` and the profile see to it;
// whoever reads one of those records by himself calls this before: call.as(uid, makeWhole). It does nothing for a
// player, and hardly costs anything the second time.
void makeWhole(Call& call);
// How high the castle of such a lord is at a level, for lists in which nobody is made whole.
int castleOf(Call& call, int level);

// When a lord was last there, whether somebody plays him or not.
std::int64_t lastSeen(Call& call, const std::string& uid);
// Who was there so shortly ago still is.
inline constexpr std::int64_t stillThere = 300; // seconds

// ---- What they do

// Something that each of them does now and then.
//
//     void climb(Call& call, Dice& dice);                                       // the call stands for him
//     const Pastime climbing{.name = "arena", .timesADay = 3, .turn = climb};
//
//     Ladder& ladderOf(Call& call)
//     {
//         catchUp(call, climbing);
//         return call.shared<Ladder>();
//     }
//
// A turn takes place at its own moment, which is call.now(), and its dice are the lord's own: the same world goes the
// same way again, however often somebody has looked. So it doesn't ask Call::roll. What it isn't allowed it leaves.
//
// All turns come in their order within one call, where each record is read and written once: a thousand of them cost
// a millisecond as long as they change what all share, and 50 µs more for each lord who has a record of his own.
struct Pastime {
    std::string_view name; // no two have the same
    double timesADay =
        1; // of a lord who plays an hour a day; the keenest have three times as many turns, the laziest a quarter
    std::function<void(Call&, Dice&)> turn;
    bool abroad = false; // the lords of neighbouring worlds do it too
};

// Lets the lords do what they would have done since somebody last looked, but no more than a day of it.
void catchUp(Call& call, const Pastime& pastime);

// What a lord does because of a player, such as to answer his letter: the job runs for this lord, between one and
// fifteen minutes from now.
void answerSoon(Call& call, const std::string& lord, std::string_view job, const Value& params = Value::object());

// ---- Who is a match for whom

struct Match {
    std::string uid;
    std::int64_t heroes = 0; // the power of those in his first formation, and of nothing else
};
// So many lords of this world whose heroes are about as strong, the nearest first; never the player himself.
enum class Among { invented, everybody };
std::vector<Match> lordsAbout(Call& call, std::int64_t heroes, std::size_t count, Among among = Among::invented);
// The same figure for one lord.
std::int64_t heroesOf(Call& call, const std::string& uid);

// ---- The world's age

// When it was opened.
std::int64_t worldOpening(Call& call);
// For prepared accounts: it has been open for so many days at least.
void ageWorld(Call& call, int days);

}
