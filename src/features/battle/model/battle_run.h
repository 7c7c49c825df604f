#pragma once

#include "core/holds.h"
#include "core/signal.h"
#include "sim/battle.h"

#include <deque>

namespace vq
{

// A battle at the pace of the screen: a step for every 0.033 s that pass, none while anybody holds it up. Before a
// skill of the player's, replayed or not, it rests for the hero's wind-up; the skill then lands on the step at which it
// was asked for. So time, pauses and speed never reach the record.
class BattleRun
{
public:
    BattleRun(std::shared_ptr<const sim::BattleTables> tables, sim::BattleStartData start,
              sim::BattleSwitches switches);

    const sim::BattleTables& tables() const { return *tables_; }
    sim::Battle& battle() { return battle_; }
    const sim::BattleState& state() const { return battle_.state(); }

    void update(double seconds);
    // Fights to the end at once, unseen: the observer is gone afterwards.
    void skip();

    [[nodiscard]] Hold pause() { return pauses_.take(); }
    bool paused() const { return pauses_.held(); }
    bool rests() const { return paused() || winding_; }

    // False when the skill can't be used or would reach nobody. Heroes who are asked together take turns.
    bool useSkill(const sim::BattleTeam& team);
    bool isAsked(const sim::BattleTeam& team) const;
    bool autoFight = false; // every hero who can is asked after each step

    Signal<const sim::BattleTeam&, const sim::SeenTeams& /*targets*/> windUpBegan;
    Signal<> windUpEnded;

private:
    void goOn();
    bool beginWindUp(const std::string& teamId);
    void endWindUp();

    std::shared_ptr<const sim::BattleTables> tables_;
    sim::Battle battle_;
    Holds pauses_;
    std::deque<std::string> asked_; // team ids; without any, a wind-up is that of the replay's next use
    bool winding_ = false;
    double windUpLeft_ = 0;
    double owed_ = 0; // seconds that have passed and aren't stepped yet
};

}
