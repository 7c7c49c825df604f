/*
 * Steps a battle and lets skills into it, whether used by hand, by a recording or by force. The
 * BattleField does the work, while Battle decides when a use is allowed. Both share the field's
 * isBusy flag: Busy sets it while the field works, and isReady then refuses steps and uses that an
 * observer asks for. Uses that succeed are written to the statistics with their frame, in the same
 * form in which start.replay feeds them back in.
 */
#include "sim/battle.h"

#include "sim/battle_field.h"

#include <algorithm>

namespace vq::sim
{

namespace
{

// Marks the field as busy for one scope. It puts back the earlier value and not simply false,
// since guards nest: if an observer calls useSkill during a step, that call's own guard ends first
// and must leave the flag set for the rest of the step.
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

// Defined here because the unique_ptr needs the complete BattleField to delete it.
Battle::~Battle() = default;

const BattleState& Battle::state() const
{
    // The field is itself the state, so the reference shows later steps too and holds as long as
    // the Battle does.
    return *field_;
}

SeenTeams Battle::army(int camp) const
{
    const TeamList& teams = field_->army(camp == 2);
    return {teams.begin(), teams.end()};
}

void Battle::setObserver(BattleObserver* observer)
{
    // Setting the same observer again shows nothing anew.
    if (std::exchange(field_->observer, observer) == observer)
        return;
    const Busy busy(*field_);
    field_->showAll();
    field_->throwObserverFault();
}

// The recorded uses from replayed_ up to the current frame. The search stops at the first later
// one, so the recording must be sorted by frame: with uses at 3, 3 and 7 and the battle at frame
// 5, two are due.
std::span<const BattleReplayEvent> Battle::dueReplay() const
{
    const std::vector<BattleReplayEvent>& uses = field_->start.replay;
    std::size_t end = replayed_;
    while (end < uses.size() && uses[end].frameIndex <= field_->frameIndex)
        ++end;
    return {uses.begin() + static_cast<std::ptrdiff_t>(replayed_), end - replayed_};
}

void Battle::replayNext()
{
    if (isReady() && !dueReplay().empty())
        tryNextUse();
    field_->throwObserverFault();
}

void Battle::tryNextUse()
{
    // The counter moves on before the use is tried, so a refused use is passed over and not tried
    // again. The caller must have made sure that one is due.
    const BattleReplayEvent& use = field_->start.replay[replayed_++];
    if (use.lordId.empty())
        tryUseSkill(use.teamId, SkillCause::replay);
    else
        tryReleaseLord(use.lordId, use.target);
}

// The recorded uses of the last step come first, since they were made after it.
void Battle::mainLoop()
{
    if (!isReady())
        return;
    // The number is taken once, because each use shortens what dueReplay returns. Asking again on
    // every round while counting up would stop after two of four.
    for (std::size_t due = dueReplay().size(); due > 0; --due)
        tryNextUse();
    {
        const Busy busy(*field_);
        field_->mainLoop();
    }
    field_->throwObserverFault();
}

bool Battle::useSkill(std::string_view teamId)
{
    const bool used = tryUseSkill(teamId, SkillCause::hand);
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
    // Teams that can't use their skill now are simply refused, so the whole army can be offered.
    for (const BattleTeam* team : army)
        tryUseSkill(team->teamId, SkillCause::hand);
    field_->throwObserverFault();
}

// Observers are called in the middle of a step, and then nobody may use a skill.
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

bool Battle::tryUseSkill(std::string_view teamId, SkillCause cause)
{
    BattleTeam* const team = readyTeam(teamId);
    // Must come after readyTeam, which finds nobody once the flag is set.
    const Busy busy(*field_);
    if (!team || !field_->useSkill(*team, cause))
        return false;
    field_->statistics.replay.push_back({.teamId = team->teamId, .frameIndex = field_->frameIndex});
    return true;
}

bool Battle::tryReleaseLord(std::string_view lordId, const LordTarget& target)
{
    // checkLordEnergy also fails for an unknown skill or one without a row, so the lookup and the
    // uses of row below can rely on both.
    if (!isReady() || !checkLordEnergy(lordId) || lordCoolDown(lordId) > 0)
        return false;
    const Busy busy(*field_);
    LordSkill& skill = field_->lordSkills.find(lordId)->second;
    LordTarget reached = target;
    if (!field_->releaseLord(skill, reached))
        return false;
    // Only an aimed skill notes its frame here, and without one lordCoolDown answers 0.
    if (skill.row->needsAim())
        skill.usedAt = field_->frameIndex;
    // The cost counts by its size, as in checkLordEnergy: an mp of -30 and one of 30 both take 30.
    if (!field_->switches.freeSkills)
        field_->lordEnergy -= std::abs(skill.row->mp);
    field_->statistics.replay.push_back(
        {.lordId = skill.row->skid, .frameIndex = field_->frameIndex, .target = reached});
    return true;
}

// Asks under the same conditions as a real use, so the answer is empty while the team couldn't use
// its skill.
SeenTeams Battle::skillFindTarget(std::string_view teamId) const
{
    BattleTeam* const team = readyTeam(teamId);
    const TeamList reached = team ? field_->preview(*team) : TeamList();
    return {reached.begin(), reached.end()};
}

const LordSkillRow* Battle::lordSkill(std::string_view lordId) const
{
    const auto found = field_->lordSkills.find(lordId);
    return found != field_->lordSkills.end() && found->second.row ? &*found->second.row : nullptr;
}

bool Battle::checkLordEnergy(std::string_view lordId) const
{
    const LordSkillRow* row = lordSkill(lordId);
    return row && (field_->switches.freeSkills || field_->lordEnergy >= std::abs(row->mp));
}

double Battle::lordCoolDown(std::string_view lordId) const
{
    const auto found = field_->lordSkills.find(lordId);
    if (found == field_->lordSkills.end() || !found->second.usedAt)
        return 0;
    const double whole = field_->switches.quickLord ? 1 : found->second.row->coolTime;
    // With a coolTime of 10 and steps worth 4 seconds since the use, 6 remain. Once the time is up
    // the result stays at 0.
    return std::max(whole - (field_->frameIndex - *found->second.usedAt) * stepTime, 0.0);
}

bool Battle::checkLordWall(Cell cell) const
{
    return field_->checkLordWall(cell);
}

void Battle::setSwitches(const BattleSwitches& switches)
{
    field_->switches = switches;
}

void Battle::forceSkill(int camp, std::string_view heroId, int number)
{
    const TeamList& army = field_->army(camp == 2);
    if (!isReady() || army.empty())
        return;
    // An id that no team has falls back to the first team, and a number other than 1 or 2 means
    // sk3. Neither canUseSkill nor the replay list is involved here.
    const auto named = std::ranges::find(army, heroId, &BattleTeam::heroId);
    BattleTeam& team = named != army.end() ? **named : army[0];
    const Skill* skill = number == 1 ? team.sk1 : number == 2 ? team.sk2 : team.sk3;
    if (skill && team.hasHero()) {
        const Busy busy(*field_);
        if (skill == team.sk3)
            field_->teamUseSkill(team);
        else
            field_->prepareActiveSkill(team, *skill);
    }
    field_->throwObserverFault();
}

void Battle::forceBuff(const std::string& buffId)
{
    // The row at level 1 is checked first, because the result of findBuff is dereferenced below.
    if (isReady() && !field_->selfArmy.empty() && findRow(field_->tables.buffs, buffId, 1)) {
        const Busy busy(*field_);
        field_->addBuff(field_->selfArmy[0], *field_->findBuff(buffId), false);
    }
    field_->throwObserverFault();
}

std::string verification(const BattleTables& tables, const Value& startData)
{
    Battle battle(tables, readStartData(startData));
    // No observer is set and nobody uses a skill by hand, so only the uses recorded in the start
    // data enter the battle, through mainLoop.
    while (!battle.state().over)
        battle.mainLoop();
    return writeExact(writeStatistics(battle.state().statistics));
}

}
