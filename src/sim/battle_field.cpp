/*
 * Runs a battle in fixed steps. The constructor builds both camps from the start data; mainLoop
 * then lets whatever waits come due and, on decision steps, looks for the end before teams strike
 * and move. Teams that leave the field stay in memory, marked invalid, because waiting actions
 * still point to them. Random numbers start afresh from the seed and the step number in each step,
 * so changing the order of draws within a step changes the record.
 */
#include "sim/battle_field.h"

#include <algorithm>
#include <cmath>

namespace vq::sim
{

namespace
{
constexpr int stepsPerEnergy = 33; // about 1.09 s
// Energy grows by 1 at step 1 and at each multiple of 33. A lord who starts with 50 and spends
// nothing would reach 150 at step 33 * 99 = 3267, after about 108 s.
constexpr double energyAtStart = 50, maxEnergy = 150, endlessEnergy = 9999;

bool isArena(std::optional<BattleType> type)
{
    return type == BattleType::pvpArena || type == BattleType::pvpCrossArena || type == BattleType::pvpGuildwar ||
           type == BattleType::pveBoss || type == BattleType::pvpWorldBoss;
}
}

// Adds `change` to the count of each cell under the block columns in `shape`, over the six lines
// from point.y - 3 to point.y + 2; cells beyond the field are left out. A block must be taken away
// with the same point and shape with which it was put down, or counts stay behind.
void CellGrid::mark(Cell point, Shape shape, int change)
{
    for (int column = 1; column <= 3; ++column) {
        if (!(shape >> (column - 1) & 1))
            continue;
        const int left = point.x - 2 + (column - 1) * soldierWidth;
        for (int x = std::max(left, 1); x <= std::min(left + soldierWidth - 1, columns); ++x)
            for (int y = std::max(point.y - 3, 1); y <= std::min(point.y + 2, lines); ++y)
                cells_[x][y] = static_cast<std::int8_t>(cells_[x][y] + change);
    }
}

// `arena` reads the member `start`, since `startData` has been moved from by then, so `start` must
// stay declared before it.
BattleField::BattleField(const BattleTables& allTables, BattleStartData startData, BattleSwitches chosen)
    : tables(allTables), start(std::move(startData)), switches(chosen), arena(isArena(start.battleType))
{
    lordMaxEnergy = switches.unlimitedEnergy ? endlessEnergy : maxEnergy;
    lordEnergy = switches.unlimitedEnergy || switches.freeSkills ? lordMaxEnergy : energyAtStart;
    buffs.reserve(128);
    attackPairs.reserve(64);
    seedRandom();
    statistics.seed = start.seed;
    if (!arena) // in an arena, lords use no skills
        for (const auto& [id, level] : start.lords[0].lordSkills)
            lordSkills.emplace(id, findLordSkill(id, level));
    for (bool enemy : {false, true})
        for (const BattleTeamRecord& record : start.camps[enemy])
            createTeam(record, enemy);
    sortTeam();
    // A camp without teams ends the battle here, before its first step.
    checkEnd();
}

// Everything that waits goes one step on: blows land and soldiers arrive, heroes let go of their skills, buffs tick,
// and skills reach their targets, in this order. So a skill that a hero lets go of flies its first step at once.
void BattleField::updateTimers()
{
    actions.update([this](const TimedAction& action) { run(action); });
    preparedSkills.update([this](const SkillRelease& release) {
        if (release.team->invalid)
            return;
        tell(&BattleObserver::setNormalScale, *release.team);
        // A release that carries 2 shakes is dropped when its team counts 3 by now: the wind-up
        // was broken off. The display hears of its end either way.
        if (release.shakes == release.team->shakes)
            releaseSkill(release);
    });
    updateBuffs();
    landings.update(
        [this](const auto& landing) { std::visit([this](const auto& release) { this->land(release); }, landing); });
}

// An action with no time to wait runs now, and once more at the next update.
void BattleField::addAction(double seconds, const TimedAction& action)
{
    if (seconds <= 0)
        run(action);
    actions.add(seconds, action);
}

void BattleField::run(const TimedAction& action)
{
    BattleTeam& team = *action.team;
    // What waits can outlive its team or figure, and is dropped then. An action for `nobody`
    // concerns the whole team and needs no living figure.
    if (team.invalid || (action.human != BattleTeam::nobody && !team.alive.has(action.human)))
        return;
    switch (action.what) {
    case TimedAction::What::hit:
        return land(action);
    case TimedAction::What::endCover:
        return endCover(team, action.human);
    case TimedAction::What::endSkill:
        return setUseSkill(team, false);
    case TimedAction::What::startPassive:
        return startPassive(team);
    case TimedAction::What::leave:
        team.removeTag = true;
        if (team.hasHero())
            removeHuman(team, HumanSet::hero);
        return;
    }
}

void BattleField::mainLoop()
{
    ++frameIndex;
    seedRandom();
    updateTimers();
    loopTime += stepTime;
    if (frameIndex % stepsPerDecision == 0) {
        checkEnd();
        if (over)
            return;
        checkBattleState();
    }
    if (frameIndex == 1 || frameIndex % stepsPerEnergy == 0) {
        lordEnergy = std::min(lordEnergy + 1, lordMaxEnergy);
        // The clock moves only here, so checkEnd reads the value of an earlier step. Time is
        // rounded up: at step 33, 1.089 s count as 2 s gone.
        battleLeftTime = battleTime - std::ceil(frameIndex * stepTime);
        tell(&BattleObserver::updateUI);
    }
}

void BattleField::checkBattleState()
{
    // Collected first, because removeTeam erases from the rows that this loop walks.
    TeamList gone;
    const double passed = loopTime;
    for (TeamList& row : rows) {
        for (BattleTeam* team : row) {
            if (team->removeTag) {
                gone.push_back(*team);
                continue;
            }
            if (team->isAttacking())
                for (double& interval : team->attackInterval)
                    interval += passed;
            if (team->moveLeftTime > 0)
                --team->moveLeftTime;
        }
    }
    for (BattleTeam* team : gone)
        removeTeam(*team);
    fight();
    if (switches.noMove)
        return;
    // A team that leaves its row moves those behind it up, and one that enters a later row decides there once more.
    for (int row = 0; row < static_cast<int>(rows.size()); ++row)
        for (std::size_t place = 0; place < rows[row].size(); ++place)
            decide(rows[row][place], row, place);
    loopTime = 0;
    if (!observer)
        return;
    // `teams` also holds those who have left the field, with the state they had then.
    const auto isFighting = [](const BattleTeam& team) { return !team.invalid && team.isAttacking(); };
    tell(&BattleObserver::setAttackingNum, static_cast<int>(std::count_if(teams.begin(), teams.end(), isFighting)));
}

// Camp 1 wins a battle that runs out of time, camp 2 one in which nobody is left.
void BattleField::checkEnd()
{
    if (!selfArmy.empty() && !enemyArmy.empty() && battleLeftTime > 0)
        return;
    over = true;
    statistics.winner = selfArmy.empty() ? 2 : 1;
    for (const TeamList* army : {&selfArmy, &enemyArmy})
        for (BattleTeam* team : *army) {
            // Buffs end first, so that the record holds whatever their end does to health or
            // anger. Teams that left earlier were recorded by removeTeam.
            endBuffs(*team, false);
            recordRest(*team);
        }
    for (const TeamList& row : rows)
        for (BattleTeam* team : row)
            team->state = TeamState::stand;
    tell(&BattleObserver::battleEnd);
}

void BattleField::recordRest(const BattleTeam& team)
{
    if (BattleStatistics::Team* counts = statisticsOf(team)) {
        counts->residualHp = team.getHp();
        counts->residualAnger = team.getAnger();
    }
}

// Monsters and walls have no place in the record.
BattleStatistics::Team* BattleField::statisticsOf(const BattleTeam& team)
{
    return team.record ? &statistics.camps[team.enemy][team.record->teamPos] : nullptr;
}

void BattleField::removeTeam(BattleTeam& team)
{
    cells.mark(team.placed.point, team.placed.shape, -1);
    cells.mark(team.reserved.point, team.reserved.shape, -1);
    // Erasing from a list that doesn't hold the team changes nothing, so nobody needs to know its
    // row.
    for (TeamList& row : rows)
        row.erase(team);
    (team.enemy ? enemyArmy : selfArmy).erase(team);
    recordRest(team);
    team.invalid = true;
    tell(&BattleObserver::removeTeam, team);
}

void BattleField::seedRandom()
{
    random.seed(static_cast<std::uint64_t>(start.seed) + static_cast<std::uint64_t>(frameIndex));
}

// For a display that comes to a battle: everybody on the field.
void BattleField::showAll()
{
    for (const BattleTeam& team : teams)
        if (!team.invalid) {
            tell(&BattleObserver::createTeam, team);
            showRunning(team);
        }
    if (arena)
        tell(&BattleObserver::setArena);
    tell(&BattleObserver::updateUI);
    if (over)
        tell(&BattleObserver::battleEnd);
}

// What has begun for a team before the display came, and hasn't ended yet.
void BattleField::showRunning(const BattleTeam& team)
{
    if (team.leavesAt > 0)
        tell(&BattleObserver::showCountDown, team, (team.leavesAt - frameIndex) * stepTime);
    for (const BuffTicker& buff : buffs) {
        if (buff.team != &team || buff.ended)
            continue;
        tell(&BattleObserver::addBuff, team, *buff.row, buff.heroOnly);
        // The rest of the current interval and the whole ones after it: 0.5 s left, 3 times and an
        // interval of 1 s give 0.5 + 2 * 1 = 2.5 s.
        if (!buff.row->skill)
            tell(&BattleObserver::setSkillUnable, team, true, buff.left + (buff.times - 1) * buff.interval);
        showFrozen(buff);
    }
}

void BattleField::throwObserverFault()
{
    // Emptied before it is thrown, so that the same fault isn't thrown again after the next step.
    if (observerFault)
        std::rethrow_exception(std::exchange(observerFault, nullptr));
}

void BattleField::sortTeam()
{
    for (TeamList& row : rows)
        row.sort([](const BattleTeam& team) { return team.point.x; });
}

}
