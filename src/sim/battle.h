#pragma once

#include "sim/battle_observer.h"
#include "sim/start_data.h"
#include "sim/statistics.h"

#include <memory>
#include <span>
#include <string_view>

// Fights a battle: two camps of up to nine teams, in fixed steps of 0.033 s, from the server's start data to a record.
//
//     const BattleTables tables(loadTable);              // once; any number of battles can share them
//     std::string record = verification(tables, start);  // the whole battle
//
//     Battle battle(tables, readStartData(start));       // or step by step
//     battle.setObserver(&display);
//     while (!battle.state().over)
//         battle.mainLoop();
//     std::string record = writeExact(writeStatistics(battle.state().statistics));
//
// The same start data gives the same record on every machine, bit for bit, with or without a display. A battle keeps
// everything in itself, reads no clock and no file, and can run on any thread. Bad start data throws DataError.

namespace vq::sim
{

// For developers, and off unless set.
struct BattleSwitches {
    bool noAttack = false, noHurt = false, noMove = false;
    bool freeSkills = false;      // hero skills need no anger, and lord skills cost no energy
    bool unlimitedEnergy = false; // for lord skills
    bool allUseSkills = false;    // every hero uses its ultimate skill by itself
    bool quickLord = false;       // lord skills cool down within a second
};

// How a battle stands.
struct BattleState {
    int frameIndex = 0; // the last step begun
    bool over = false;
    double battleLeftTime = battleTime; // seconds
    double lordEnergy = 0, lordMaxEnergy = 0;
    BattleStatistics statistics;
};

// Teams to look at.
using SeenTeams = std::vector<const BattleTeam*>;

class BattleField;

class Battle
{
public:
    Battle(const BattleTables& tables, BattleStartData start, BattleSwitches switches = {});
    ~Battle();

    // Shows the battle as it stands and then everything that happens, until another observer or none is set.
    void setObserver(BattleObserver* observer);

    void mainLoop(); // one step; nothing once the battle is over
    const BattleState& state() const;
    SeenTeams army(int camp) const; // 1 or 2; walls belong to neither

    // The recorded uses of skills that the next step begins with. A display takes them one at a time, to show the
    // wind-up of each.
    std::span<const BattleReplayEvent> dueReplay() const;
    void replayNext();

    // The player's own uses of skills, between two steps. Each is recorded. They answer false, and change nothing, when
    // the skill can't be used now: no anger or energy, nobody to aim at, a place that is taken.
    bool useSkill(std::string_view teamId);
    bool releaseLord(std::string_view lordId, const LordTarget& target);
    void autoBattle(); // every hero that can uses its ultimate skill

    // For the display while the player aims. Whom the hero's skill would reach now: nobody when it can't be used.
    SeenTeams skillFindTarget(std::string_view teamId) const;
    const LordSkillRow* lordSkill(std::string_view lordId) const; // at the lord's level; null unless he can use it here
    bool checkLordEnergy(std::string_view lordId) const;
    double lordCoolDown(std::string_view lordId) const; // seconds until it can be used again
    bool checkLordWall(Cell cell) const;                // room for a wall or a monster

    // For developers, between two steps. None of it is recorded, so no server agrees with such a battle.
    void setSwitches(const BattleSwitches& switches);
    // Skill 1, 2 or 3 of a hero, at no cost. The first team of the camp stands in for a hero who isn't there.
    void forceSkill(int camp, std::string_view heroId, int number);
    void forceBuff(const std::string& buffId); // on the first team of camp 1

private:
    bool isReady() const;
    void tryNextUse();
    bool tryUseSkill(std::string_view teamId, SkillCause cause);
    bool tryReleaseLord(std::string_view lordId, const LordTarget& target);
    BattleTeam* readyTeam(std::string_view teamId) const;

    std::unique_ptr<BattleField> field_;
    std::size_t replayed_ = 0; // recorded uses that are done with
};

// Fights the whole battle without a display, with the uses of skills that the start data records, and gives the text of
// its record.
std::string verification(const BattleTables& tables, const Value& startData);

}
