/*
 * Turns passing time into fixed simulation steps and fits the wind-ups of skills between them.
 * update adds to the owed time or shortens the running wind-up; goOn then works off skills and
 * steps until the battle rests, is over or has less than a step owed. A skill of the player's goes
 * from useSkill through asked_ to beginWindUp and reaches the battle in endWindUp.
 */
#include "battle/model/battle_run.h"

#include "sim/skill_script.h"

namespace vq
{

namespace
{
constexpr double mostOwed = 6 * sim::stepTime; // a device that can't keep up shows the battle more slowly
}

BattleRun::BattleRun(std::shared_ptr<const sim::BattleTables> tables, sim::BattleStartData start,
                     sim::BattleSwitches switches)
    : tables_(std::move(tables)), battle_(*tables_, std::move(start), switches)
{
}

void BattleRun::update(double seconds)
{
    if (paused())
        return;
    // owed_ stands still during a wind-up, and what was left in it is stepped afterwards.
    if (!winding_)
        owed_ = std::min(owed_ + seconds, mostOwed);
    else if ((windUpLeft_ -= seconds) <= 0)
        endWindUp();
    goOn();
}

// What was asked for comes before the next step, and so does what the replay has for this one.
void BattleRun::goOn()
{
    while (!rests() && !state().over) {
        if (!asked_.empty()) {
            // The id stays in front while its wind-up runs, so isAsked holds until endWindUp takes
            // it out.
            if (!beginWindUp(asked_.front()))
                asked_.pop_front();
        } else if (const auto due = battle_.dueReplay(); !due.empty()) {
            // A use with a lordId, or one that finds no target now, is replayed at once without a
            // wind-up.
            if (!due.front().lordId.empty() || !beginWindUp(due.front().teamId))
                battle_.replayNext();
        } else if (owed_ >= sim::stepTime) {
            owed_ -= sim::stepTime;
            battle_.mainLoop();
            if (autoFight)
                for (const sim::BattleTeam* team : battle_.army(1))
                    if (team->record && team->checkUseSkill())
                        useSkill(*team);
        } else {
            return;
        }
    }
}

bool BattleRun::useSkill(const sim::BattleTeam& team)
{
    if (isAsked(team))
        return true;
    if (team.enemy || battle_.skillFindTarget(team.teamId).empty())
        return false;
    asked_.push_back(team.teamId);
    return true;
}

bool BattleRun::isAsked(const sim::BattleTeam& team) const
{
    return !team.enemy && std::ranges::count(asked_, team.teamId) > 0;
}

bool BattleRun::beginWindUp(const std::string& teamId)
{
    // Looked up anew, since the skills of heroes ahead in the queue may have changed who can be
    // reached. The id must belong to a team in army(1).
    const sim::SeenTeams targets = battle_.skillFindTarget(teamId);
    if (targets.empty())
        return false;
    const sim::SeenTeams army = battle_.army(1);
    const sim::BattleTeam& team = **std::ranges::find(army, teamId, &sim::BattleTeam::teamId);
    winding_ = true;
    windUpLeft_ = sim::getDuration1To2(*team.sk3->script);
    windUpBegan.raise(team, targets);
    return true;
}

void BattleRun::endWindUp()
{
    winding_ = false;
    windUpEnded.raise();
    if (asked_.empty())
        return battle_.replayNext();
    const std::string teamId = std::move(asked_.front());
    asked_.pop_front();
    battle_.useSkill(teamId);
}

void BattleRun::skip()
{
    battle_.setObserver(nullptr);
    // A wind-up under way still lands its skill; those that only wait are dropped below.
    if (winding_)
        endWindUp();
    asked_.clear();
    while (!state().over)
        battle_.mainLoop();
}

}
