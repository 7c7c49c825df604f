#pragma once

#include "island/rules/actions.h"
#include "lord/rules/profile.h"
#include "server/features/battle/battles.h"
#include "server/features/invented_lords/lords.h"

// Each lord has a map of his own. What he sees of it is his IslandView; this is what he doesn't see.

namespace vq::server
{

// Who stands at a point of a lord's map.
struct PointKeeper {
    std::string uid;             // the lord who holds it; empty for guards, and for the lord whose map it is
    int level = 1;               // of the guards
    Placement guards;            // who of them stand there
    std::int64_t since = 0;      // his own point: from when on its yield waits for him
    std::int64_t stays = 0;      // until then nobody else comes, for he has just looked
    std::int64_t next_rival = 0; // from then on he may look for another rival
    std::int64_t round = 0;      // in which a gold point has got its holder

    static void fields(auto& f)
    {
        f("uid", &PointKeeper::uid);
        f("level", &PointKeeper::level);
        f("guards", &PointKeeper::guards);
        f("since", &PointKeeper::since);
        f("stays", &PointKeeper::stays);
        f("next_rival", &PointKeeper::next_rival);
        f("round", &PointKeeper::round);
    }
};

struct IslandKeep {
    static constexpr auto block = "islandKeep";

    std::map<std::string, PointKeeper> keepers; // of all points in sight
    std::map<std::string, double> waiting;      // by letter: what points have yielded that are no longer his
    bool feuds = false;                         // he has attacked another lord. Before that nobody attacks him
    std::vector<std::int64_t> raids;            // when others have come, the latest few
    bool awaited = false;                       // the next is on his way
    std::int64_t looked = 0;                    // when he has last looked at his islands
    std::int64_t watched = 0;                   // when he has last used an item that keeps others away
    int mines_lost = 0;                         // since then

    static void fields(auto& f)
    {
        f("keepers", &IslandKeep::keepers);
        f("waiting", &IslandKeep::waiting);
        f("feuds", &IslandKeep::feuds);
        f("raids", &IslandKeep::raids);
        f("awaited", &IslandKeep::awaited);
        f("looked", &IslandKeep::looked);
        f("watched", &IslandKeep::watched);
        f("mines_lost", &IslandKeep::mines_lost);
    }
};

// A player's map as time has made it by now. Whoever reads or changes one begins with this.
IslandView& islandsOf(Call& call);
// Who defends a point of his map, whoever holds it, and what a victory there brings.
BattleSide defenceOf(Call& call, const std::string& id);
// In the battle it is seen as this lord's army.
void showAs(BattleSide& side, const Lord& lord);
Items lootOf(Call& call, const std::string& id);
// Lords as lordsAbout tells them who may raid the player, or be raided by him: nobody does that within a guild.
std::vector<Match> enemiesAbout(Call& call, std::int64_t heroes, std::size_t count, Among among = Among::invented);
// Gives the point a new holder for whom the player is a match.
void findRival(Call& call, const std::string& id);
// The point is the player's from now on, or falls to another lord.
void takeHold(Call& call, const std::string& id);
void loseHold(Call& call, const std::string& id, const std::string& to);

// The power of the heroes who defend a point, or this lord's castle, and nothing else.
std::int64_t powerAt(Call& call, const std::string& id);
std::int64_t powerAtHome(Call& call, const std::string& uid);

// What a victory brings in medals; a lord who is beaten at home loses as many. And the part of a lord's open stores
// that one battle can cost him.
inline constexpr std::int64_t medalsOverGuards = 1, medalsOverLord = 3;
inline constexpr double mostOfAStore = 0.025;

// How many medals a lord has; those of an invented one follow from how far he has come.
std::int64_t medalsOf(Call& call, const std::string& uid);
// That of his guild; empty without one.
std::string guildNameOf(Call& call, const std::string& uid);

// What he holds, by letter: how many points, and what they yield in an hour.
std::map<std::string, Figures, std::less<>> islandFigures(Call& call);

// ---- Others on his islands (raids.cpp)

// How the journal calls the player's castle: it goes as a gold point.
inline constexpr auto castleInJournal = "IS_C";
// What one battle can cost him at home.
Items openStores(Call& call);
// Another lord has attacked the player's castle, or a mine of his, and what he takes is lost. It is entered, and the
// player told. Of an attacker who plays the `loot` is known already, and so is the battle in the journals.
void sufferAttack(Call& call, const std::string& attacker, const std::string& mine, const Fight& fight,
                  const std::optional<Items>& loot = {});
void lookAtIslands(Call& call);
// A lord whom the player has beaten may have something to say.
void letGrumble(Call& call, const std::string& beaten);

// ---- What the islands pay (prizes.cpp)

// What the player's points have yielded, and he hasn't fetched yet.
Items yieldOf(Call& call);
// A new day has begun: his medals bring a reward.
void settleMedals(Call& call);

// ---- The journal, and revenge for what it tells of (revenge.cpp)

SpyReport spyOnRaider(Call& call, const std::string& raider);

void addIslandBattles(Actions& actions);
void addIslandRaids(Actions& actions);
void addIslandPrizes(Actions& actions);
void addIslandRevenge(Actions& actions);
void addIslandContest(Actions& actions);
void addAutoRaids(Actions& actions);
void addGuildRevenge(Actions& actions);

}
