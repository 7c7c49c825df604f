#include "sim/battle.h"

#include "sim/battle_field.h"

#include <algorithm>

namespace vq::sim
{

namespace
{

class Busy
{
public:
    explicit Busy(BattleField& field) : isBusy_(field.isBusy), before_(std::exchange(field.isBusy, true)) {}
    ~Busy() { isBusy_ = before_; }

private:
    bool& isBusy_;
    const bool before_;
};

}

Battle::Battle(const BattleTables& tables, BattleStartData start, BattleSwitches switches)
    : field_(std::make_unique<BattleField>(tables, std::move(start), switches))
{
}

Battle::~Battle() = default;

const BattleState& Battle::state() const
{
    return *field_;
}

void Battle::setObserver(BattleObserver* observer)
{
    field_->observer = observer;
    field_->showAll();
    field_->throwObserverFault();
}

std::span<const BattleReplayEvent> Battle::dueReplay() const
{
    const std::vector<BattleReplayEvent>& uses = field_->start.replay;
    std::size_t end = replayed_;
    while (end < uses.size() && uses[end].frameIndex <= field_->frameIndex)
        ++end;
    return {uses.begin() + static_cast<std::ptrdiff_t>(replayed_), end - replayed_};
}

// The recorded uses of the last step come first, since they were made after it.
void Battle::mainLoop()
{
    if (!isReady())
        return;
    for (const BattleReplayEvent& use : dueReplay()) {
        ++replayed_;
        if (use.lordId.empty())
            tryUseSkill(use.teamId);
        else
            tryReleaseLord(use.lordId, use.target);
    }
    {
        const Busy busy(*field_);
        field_->mainLoop();
    }
    field_->throwObserverFault();
}

bool Battle::useSkill(std::string_view teamId)
{
    const bool used = tryUseSkill(teamId);
    field_->throwObserverFault();
    return used;
}

bool Battle::releaseLord(std::string_view lordId, const LordTarget& target)
{
    const bool used = tryReleaseLord(lordId, target);
    field_->throwObserverFault();
    return used;
}

void Battle::autoBattle()
{
    const TeamList army = field_->selfArmy; // a copy: a skill for the weakest sorts the army
    for (const BattleTeam* team : army)
        tryUseSkill(team->teamId);
    field_->throwObserverFault();
}

// Observers hear of things in the middle of a step, where nobody may lend a hand.
bool Battle::isReady() const
{
    return !field_->over && !field_->isBusy;
}

// The player's team of that id, if it can use its skill now.
BattleTeam* Battle::readyTeam(std::string_view teamId) const
{
    for (BattleTeam* team : field_->selfArmy)
        if (isReady() && team->teamId == teamId && field_->canUseSkill(*team))
            return team;
    return nullptr;
}

bool Battle::tryUseSkill(std::string_view teamId)
{
    BattleTeam* const team = readyTeam(teamId);
    const Busy busy(*field_);
    if (!team || !field_->useSkill(*team))
        return false;
    field_->statistics.replay.push_back({.teamId = team->teamId, .frameIndex = field_->frameIndex});
    return true;
}

bool Battle::tryReleaseLord(std::string_view lordId, const LordTarget& target)
{
    if (!isReady() || !checkLordEnergy(lordId))
        return false;
    const Busy busy(*field_);
    const LordSkill& skill = field_->lordSkills.find(lordId)->second;
    LordTarget reached = target;
    if (!field_->releaseLord(skill, reached))
        return false;
    if (!field_->switches.freeSkills)
        field_->lordEnergy -= std::abs(skill.row->mp);
    field_->statistics.replay.push_back(
        {.lordId = skill.row->skid, .frameIndex = field_->frameIndex, .target = reached});
    return true;
}

TeamList Battle::skillFindTarget(std::string_view teamId) const
{
    BattleTeam* const team = readyTeam(teamId);
    return team ? field_->preview(*team) : TeamList();
}

bool Battle::checkLordEnergy(std::string_view lordId) const
{
    const auto found = field_->lordSkills.find(lordId);
    return found != field_->lordSkills.end() && found->second.row &&
           (field_->switches.freeSkills || field_->lordEnergy >= std::abs(found->second.row->mp));
}

bool Battle::checkLordWall(Cell cell) const
{
    return field_->checkLordWall(cell);
}

std::string verification(const BattleTables& tables, const Value& startData)
{
    Battle battle(tables, readStartData(startData));
    while (!battle.state().over)
        battle.mainLoop();
    return writeExact(writeStatistics(battle.state().statistics));
}

}
