#include "sim/battle.h"

#include "sim/battle_field.h"

#include <algorithm>

namespace vq::sim
{

Battle::Battle(const BattleTables& tables, BattleStartData start, BattleSwitches switches)
    : field_(std::make_unique<BattleField>(tables, std::move(start), switches))
{
}

Battle::~Battle() = default;

void Battle::setObserver(BattleObserver* observer)
{
    field_->observer = observer;
    field_->showAll();
    field_->throwObserverFault();
}

// The recorded uses of the last step come first, since they were made after it.
void Battle::mainLoop()
{
    BattleField& field = *field_;
    if (field.over || field.isStepping)
        return;
    const std::vector<BattleReplayEvent>& uses = field.start.replay;
    for (; replayed_ < uses.size() && uses[replayed_].frameIndex <= field.frameIndex; ++replayed_) {
        const BattleReplayEvent& use = uses[replayed_];
        if (use.lordId.empty())
            useSkill(use.teamId);
        else
            releaseLord(use.lordId, use.target);
    }
    field.isStepping = true;
    field.mainLoop();
    field.isStepping = false;
    field.throwObserverFault();
}

bool Battle::isOver() const
{
    return field_->over;
}

// Summoned monsters can share a name, so this is the first team of it that is ready.
bool Battle::useSkill(std::string_view teamId)
{
    BattleField& field = *field_;
    for (BattleTeam* team : field.selfArmy) {
        if (field.over || field.isStepping || team->teamId != teamId || !field.canUseSkill(*team))
            continue;
        const bool used = field.useSkill(*team);
        if (used)
            field.statistics.replay.push_back({.teamId = team->teamId, .frameIndex = field.frameIndex});
        field.throwObserverFault();
        return used;
    }
    return false;
}

void Battle::autoBattle()
{
    const TeamList army = field_->selfArmy; // a copy: a skill for the weakest sorts the army
    for (const BattleTeam* team : army)
        useSkill(team->teamId);
}

bool Battle::releaseLord(std::string_view lordId, const LordTarget& target)
{
    BattleField& field = *field_;
    if (field.over || field.isStepping || !checkLordEnergy(lordId))
        return false;
    const LordSkill& skill = field.lordSkills.find(lordId)->second;
    LordTarget reached = target;
    if (!field.releaseLord(skill, reached))
        return false;
    if (!field.switches.freeSkills)
        field.lordEnergy -= std::abs(skill.row->mp);
    field.statistics.replay.push_back({.lordId = skill.row->skid, .frameIndex = field.frameIndex, .target = reached});
    field.throwObserverFault();
    return true;
}

bool Battle::checkLordEnergy(std::string_view lordId) const
{
    auto found = field_->lordSkills.find(lordId);
    return found != field_->lordSkills.end() && found->second.row &&
           (field_->switches.freeSkills || field_->lordEnergy >= std::abs(found->second.row->mp));
}

bool Battle::checkLordWall(Cell cell) const
{
    return field_->checkLordWall(cell);
}
int Battle::frameIndex() const
{
    return field_->frameIndex;
}
double Battle::battleLeftTime() const
{
    return field_->battleLeftTime;
}
double Battle::lordEnergy() const
{
    return field_->lordEnergy;
}
double Battle::lordMaxEnergy() const
{
    return field_->lordMaxEnergy;
}
const TeamList& Battle::selfArmy() const
{
    return field_->selfArmy;
}
const TeamList& Battle::enemyArmy() const
{
    return field_->enemyArmy;
}
const BattleStatistics& Battle::statistics() const
{
    return field_->statistics;
}

Value verification(const BattleTables& tables, const Value& startData)
{
    Battle battle(tables, readStartData(startData));
    while (!battle.isOver())
        battle.mainLoop();
    return writeStatistics(battle.statistics());
}

}
