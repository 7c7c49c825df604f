#pragma once

#include "guild_war/rules/actions.h"
#include "guild_war/rules/messages.h"
#include "server/features/battle/battles.h"
#include "server/features/guild/guild.h"
#include "walking/rules/path_finder.h"

// The guild war. docs/guild_war.md tells its rules.
//
// A war is one record, which goes on by itself: whoever asks for it brings it up to the present (follow). While players
// are on its map a job does so every second. Nobody's word is taken for where he is: the server walks all paths itself.

namespace vq::server
{

// ---- What is kept

// A lord who fights for his guild.
struct Warrior {
    int group = 0;
    int place = 0;          // in his guild's roster
    std::int64_t sword = 0; // when he was chosen
    bool isHere = false;    // on the map; players come and go

    // ---- Where he is: he stood at x, y at some moment and walks on from there.
    int x = 1, y = 1;
    std::vector<std::array<int, 2>> path; // the turns ahead
    std::int64_t since = 0, arrives = 0;

    // ---- How he is
    double health = 1;                             // the part of his army that is left
    std::map<std::string, std::int64_t> blessings; // until when
    std::int64_t safeUntil = 0, revivesAt = 0;
    int tower = 0; // that he is taking
    std::int64_t seizes = 0;
    int score = 0, streak = 0; // streak: fights that he has won since he fell last

    // ---- A player's
    int speeds = 0, revivals = 0; // that he has bought
    std::int64_t speedAgain = 0;
    std::int64_t watchesUntil = 0; // he is shown his fight, and comes back
    std::int64_t goneSince = 0;    // his line has ended
    std::int64_t mayEnter = 0;

    // ---- An invented lord's
    std::int64_t thinks = 0;
    int aim = 0;     // the place that he is on his way to,
    std::string foe; // or the lord

    bool isDead() const { return health <= 0; }
    int hp() const { return isDead() ? 0 : std::max(1, int(std::lround(health * 100))); }
    bool isSafe(std::int64_t now) const { return safeUntil > now || watchesUntil > now; }

    static void fields(auto& f)
    {
        f("group", &Warrior::group);
        f("place", &Warrior::place);
        f("sword", &Warrior::sword);
        f("isHere", &Warrior::isHere);
        f("x", &Warrior::x);
        f("y", &Warrior::y);
        f("path", &Warrior::path);
        f("since", &Warrior::since);
        f("arrives", &Warrior::arrives);
        f("health", &Warrior::health);
        f("blessings", &Warrior::blessings);
        f("safeUntil", &Warrior::safeUntil);
        f("revivesAt", &Warrior::revivesAt);
        f("tower", &Warrior::tower);
        f("seizes", &Warrior::seizes);
        f("score", &Warrior::score);
        f("streak", &Warrior::streak);
        f("speeds", &Warrior::speeds);
        f("revivals", &Warrior::revivals);
        f("speedAgain", &Warrior::speedAgain);
        f("watchesUntil", &Warrior::watchesUntil);
        f("goneSince", &Warrior::goneSince);
        f("mayEnter", &Warrior::mayEnter);
        f("thinks", &Warrior::thinks);
        f("aim", &Warrior::aim);
        f("foe", &Warrior::foe);
    }
};

struct WarSide {
    std::int64_t gid = 0;
    std::string name, flag;
    int vote = 0;
    std::int64_t score = 0;

    static void fields(auto& f)
    {
        f("gid", &WarSide::gid);
        f("name", &WarSide::name);
        f("flag", &WarSide::flag);
        f("vote", &WarSide::vote);
        f("score", &WarSide::score);
    }
};

// A blessing or a guard at its place, or the moment when the next one comes.
struct WarSpot {
    std::string id;
    std::int64_t comes = 0;

    static void fields(auto& f)
    {
        f("id", &WarSpot::id);
        f("comes", &WarSpot::comes);
    }
};

// Seconds until this guild's next war begins; 0 while that isn't settled.
std::int64_t untilWar(Call& call, std::int64_t gid);

struct War {
    static constexpr auto block = "guild_war";

    std::int64_t id = 0;
    int index = 1; // the first is 1
    std::map<int, WarSide> sides;
    std::int64_t voteFrom = 0, voteUntil = 0;
    std::int64_t start = 0;           // 0 before it is settled
    std::vector<std::string> removed; // by their leaders, for this war
    WarRanking last;                  // standings

    // ---- While it is fought
    std::int64_t fought = 0; // up to this moment; 0 before
    std::int64_t ticks = 0;  // when the job comes next that lets it go on
    std::map<std::string, Warrior> warriors;
    std::map<int, int> towers; // the group that holds each, or 0
    std::map<int, WarSpot> blessings, guards;

    static constexpr std::int64_t lasts = 1200;
    std::int64_t end() const { return start + lasts; }
    bool isOn(std::int64_t now) const { return start > 0 && start <= now && now < end(); }
    int groupOf(std::int64_t gid) const;
    bool isRemoved(const std::string& uid) const { return std::ranges::count(removed, uid) > 0; }

    static void fields(auto& f)
    {
        f("id", &War::id);
        f("index", &War::index);
        f("sides", &War::sides);
        f("voteFrom", &War::voteFrom);
        f("voteUntil", &War::voteUntil);
        f("start", &War::start);
        f("removed", &War::removed);
        f("last", &War::last);
        f("fought", &War::fought);
        f("ticks", &War::ticks);
        f("warriors", &War::warriors);
        f("towers", &War::towers);
        f("blessings", &War::blessings);
        f("guards", &War::guards);
    }
};

// ---- Its timetable

// That of the caller's guild, up to the present. A guild's first war is arranged when somebody asks for it.
struct WarHost;
War& ownWar(Call& call, WarHost& host);
// Brings a war up to the present.
void follow(Call& call, War& war, WarHost& host);
// Lets it go on every second while players are on its map, and to its end in any case.
void keepGoing(Call& call, War& war);
// Whether the caller may fight in it now. A player who has come to his guild since it began is taken in.
bool joinRoster(Call& call, War& war, WarHost& host);

// Who fights for a guild: its players, and then the strongest.
std::vector<std::string> rosterOf(Call& call, const War& war, const Guild& guild);
// The part of the caller's army that is left while his guild's war goes on.
double armyLeftInWar(Call& call);

// ---- What all wars of a server share and no record needs

// The map as lords walk it.
struct WarGround {
    WarGround(const Packs& packs, const WarMap& map);

    WalkGrid grid;
    PathFinder finder{grid};
    std::map<int, Cell> places; // by position id

    // Where somebody can stand, by lot: near a cell, or in the camp of a group but beside its exit.
    Cell freeNear(Cell cell, int reach) const;
    Cell inCamp(int group) const;

private:
    std::map<int, std::vector<Cell>> camps_;
};

struct WarHost {
    std::shared_ptr<Premises> premises;
    std::unique_ptr<WarGround> ground; // laid out for the first war
    std::optional<sim::BattleTables> tables;
    std::map<std::string, BattleSide> armies; // of invented lords, as they set out

    WarGround& groundOf(Call& call);
};

// ---- The parts of addGuildWar
void addWarLine(Actions& actions, const std::shared_ptr<WarHost>& host);

}
