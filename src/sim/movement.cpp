#include "sim/battle_field.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

namespace vq::sim
{

namespace
{

constexpr int nobodyNear = 2 * teamWidthCell; // columns: there is room for a team between two that far apart

bool isEnemy(const BattleTeam& a, const BattleTeam& b)
{
    return a.enemy != b.enemy;
}

bool hasEnemy(const TeamList& row, const BattleTeam& team)
{
    return std::any_of(row.begin(), row.end(), [&](const BattleTeam* other) { return isEnemy(team, *other); });
}

// True when every block column of the team reaches the target, not just the first.
bool checkAttackDisWhole(const BattleTeam& team, const BattleTeam& target)
{
    return getTeamAttackDis(team, target) + (team.teamWidth - 1) * soldierWidth <= team.getAtkDis();
}

// The first enemy in a row, going from a place up or down.
BattleTeam* getRowDirectionEnemy(const TeamList& row, const BattleTeam& team, std::size_t place, int step)
{
    for (std::size_t i = place + step; i < row.size(); i += step)
        if (isEnemy(team, row[i]))
            return &row[i];
    return nullptr;
}

BattleTeam* nearestEnemy(const TeamList& row, const BattleTeam& team)
{
    BattleTeam* nearest = nullptr;
    for (BattleTeam* other : row)
        if (isEnemy(team, *other) && (!nearest || getTeamDis(team, *other) < getTeamDis(team, *nearest)))
            nearest = other;
    return nearest;
}

}

void BattleField::decide(BattleTeam& team, int row, std::size_t place)
{
    if (!team.checkMove() || team.checkMoving())
        return;
    if (team.changeRow)
        goOnToRow(team);
    else if (hasEnemy(rows[row], team))
        fightInRow(team, rows[row], place);
    else
        lookInOtherRows(team, row);
}

void BattleField::goOnToRow(BattleTeam& team)
{
    if (team.point.y == team.destination) {
        cells.mark(team.reserved.point, team.reserved.shape, -1);
        team.reserved = {};
        team.changeRow = 0;
        team.state = TeamState::stand;
    } else {
        setTeamCell(team, {team.point.x, team.point.y + (team.destination > team.point.y ? 1 : -1)});
    }
}

// Goes for the enemy beside the team. Between two friends it helps the one that fights, from behind.
void BattleField::fightInRow(BattleTeam& team, const TeamList& row, std::size_t place)
{
    auto at = [&](std::size_t i) { return i < row.size() ? &row[i] : nullptr; };
    auto nearer = [&](BattleTeam* next, BattleTeam* previous) {
        return getTeamDis(team, *next) < getTeamDis(team, *previous) ? next : previous;
    };
    BattleTeam* const next = at(place + 1);
    BattleTeam* const previous = at(place - 1);
    const bool nextIsEnemy = next && isEnemy(team, *next), previousIsEnemy = previous && isEnemy(team, *previous);
    BattleTeam* target = nullptr;
    if (nextIsEnemy && previousIsEnemy) {
        target = nearer(next, previous);
    } else if (nextIsEnemy) {
        target = next;
    } else if (previousIsEnemy) {
        target = previous;
    } else if (next && previous) {
        BattleTeam* const afterNext = at(place + 2);
        BattleTeam* const beforePrevious = at(place - 2);
        if (next->isAttacking() && previous->isAttacking() && afterNext && beforePrevious)
            target = nearer(afterNext, beforePrevious);
        else if (next->isAttacking() && afterNext)
            target = afterNext;
        else if (previous->isAttacking() && beforePrevious)
            target = beforePrevious;
        else
            target = nearestEnemy(row, team);
    } else {
        target = next ? getRowDirectionEnemy(row, team, place, 1) : getRowDirectionEnemy(row, team, place, -1);
    }
    if (target && isEnemy(team, *target))
        checkAttack(team, *target);
}

// Heads for a free place beside a team of the nearest row with an enemy, first along its own row and then across.
// Without such a place it goes on the way it faces.
void BattleField::lookInOtherRows(BattleTeam& team, int row)
{
    faceOneWay(rows[row]);
    const std::optional<int> target = nearestRowWithEnemy(team, row);
    if (!target)
        return;
    const std::optional<int> x = findEnemy(team, rows[*target], rows[row].size() > 1);
    const bool goesBack = x ? *x < team.point.x : team.direction == TeamDirection::back;
    const int dx = goesBack ? -1 : 1;
    if (x != team.point.x && checkMove(team, dx))
        setTeamCell(team, {team.point.x + dx, team.point.y});
    else if (x)
        changeRow(team, row, *target);
    else
        team.state = TeamState::stand;
}

// A row without a fight faces the way that most of its members face, so that they move on together.
void BattleField::faceOneWay(const TeamList& row)
{
    const auto isBack = [](const BattleTeam* team) { return team->direction == TeamDirection::back; };
    const auto back = static_cast<std::size_t>(std::count_if(row.begin(), row.end(), isBack));
    if (back == 0 || back == row.size())
        return;
    for (BattleTeam* team : row)
        if (team->isTeam())
            turn(*team, row.size() - back < back ? TeamDirection::back : TeamDirection::front);
}

std::optional<int> BattleField::nearestRowWithEnemy(const BattleTeam& team, int row) const
{
    for (int distance : {1, 2})
        for (int side : {-1, 1}) {
            const int other = row + side * distance;
            if (other >= 0 && other < static_cast<int>(rows.size()) && hasEnemy(rows[other], team))
                return row + side;
        }
    return std::nullopt;
}

// The column to head for in a row: beside one of its teams, where there is room. Close fighters like a gap between two
// teams, far fighters an end of the row; company makes a team keep to the side it faces.
std::optional<int> BattleField::findEnemy(const BattleTeam& team, const TeamList& row, bool company) const
{
    if (!hasEnemy(row, team))
        return team.point.x;

    struct Candidate {
        int x;
        bool inReach, between;
    };
    std::array<Candidate, 2 * TeamList::capacity> candidates;
    std::size_t count = 0;
    auto add = [&](int x) {
        bool inReach = false, lower = false, higher = false;
        for (const BattleTeam* other : row) {
            inReach |= isEnemy(team, *other) &&
                       std::abs(x - other->point.x) - teamWidthCell + soldierWidth <= team.getAtkDis();
            lower |= other->point.x < x;
            higher |= other->point.x > x;
        }
        candidates[count++] = {x, inReach, lower && higher};
    };
    for (std::size_t i = 0; i < row.size(); ++i) {
        const int x = row[i].point.x;
        if (i == 0 || getTeamDis(row[i], row[i - 1]) >= nobodyNear)
            add(x - teamWidthCell);
        if (i + 1 == row.size() || getTeamDis(row[i], row[i + 1]) >= nobodyNear)
            add(x + teamWidthCell);
    }

    auto pick = [&](bool ahead, bool inReach, bool between) -> std::optional<int> {
        const bool left = ahead == (team.direction == TeamDirection::back);
        std::optional<int> best;
        int bestDistance = columns;
        for (std::size_t i = 0; i < count; ++i) {
            const auto& [x, reaches, isBetween] = candidates[i];
            const int distance = std::abs(team.point.x - x);
            if ((left ? x <= team.point.x : x >= team.point.x) && reaches == inReach && isBetween == between &&
                distance < bestDistance && x != -1) {
                best = x;
                bestDistance = distance;
            }
        }
        return best;
    };
    struct Choice {
        bool ahead, inReach;
    };
    // Of places behind it, a team that faces front prefers those in reach, any other the rest.
    const bool isFront = team.direction == TeamDirection::front;
    const Choice withCompany[] = {{true, true}, {true, false}, {false, isFront}, {false, !isFront}};
    constexpr Choice alone[] = {{true, true}, {false, true}, {true, false}, {false, false}};
    const bool likesGaps = team.getAtkDis() < teamWidthCell;
    for (const auto& [ahead, inReach] : company ? withCompany : alone)
        for (bool between : {likesGaps, !likesGaps})
            if (const auto x = pick(ahead, inReach, between))
                return x;
    return std::nullopt;
}

void BattleField::checkAttack(BattleTeam& team, BattleTeam& target)
{
    const int dx = team.point.x > target.point.x ? -1 : 1;
    if (checkAttackDisWhole(team, target))
        startAttack(team, target);
    else if (checkMove(team, dx))
        setTeamCell(team, {team.point.x + dx, team.point.y});
    else if (checkAttackDis(team, target))
        startAttack(team, target);
    else
        team.state = TeamState::stand;
}

// A fight with a target in reach. The weaker side lets a stronger one that can reach it strike first.
void BattleField::startAttack(BattleTeam& team, BattleTeam& target)
{
    const bool waits =
        target.isTeam() && (target.changeRow || (!target.isAttacking() && team.totalFighting < target.totalFighting &&
                                                 checkAttackDis(target, team)));
    team.state = TeamState::stand;
    if (waits)
        return;
    team.state = TeamState::attack;
    const TeamDirection towards = team.point.x < target.point.x ? TeamDirection::front : TeamDirection::back;
    if (team.point.x != target.point.x && team.direction != towards)
        turn(team, towards);
    attack(team, target);
    const auto isThis = [&](const AttackPair& pair) { return pair.attacker == &team && pair.target == &target; };
    if (std::none_of(attackPairs.begin(), attackPairs.end(), isThis))
        attackPairs.push_back({&team, &target});
    if (target.isTeam())
        tell(&BattleObserver::dispatchMeet, team, target);
}

// Turns the team that way and tells whether the cell before it is free. Nobody leaves the field.
bool BattleField::checkMove(BattleTeam& team, int dx)
{
    const TeamDirection towards = dx < 0 ? TeamDirection::back : TeamDirection::front;
    if (team.direction != towards)
        turn(team, towards);
    const int width = team.getFrontCellWidth(), y = team.point.y;
    const int x = dx < 0 ? team.point.x - width : team.point.x + width + 1;
    return cells.has(x, y) && !cells.taken(x, y);
}

// Sets out for another row when the whole block is free there. The team already counts as a member of that row, and the
// cells at its end are kept for it.
void BattleField::changeRow(BattleTeam& team, int row, int target)
{
    const Cell end{team.point.x, rowLine[target]};
    for (int x = end.x - 2; x <= end.x + 3; ++x)
        for (int y = end.y - 3; y <= end.y + 2; ++y)
            if (cells.taken(x, y))
                return;
    TeamList& list = rows[target];
    rows[row].erase(team);
    const auto next =
        std::find_if(list.begin(), list.end(), [&](const BattleTeam* other) { return other->point.x > end.x; });
    const auto place = static_cast<std::size_t>(next - list.begin());
    list.insert(place, team);
    team.reserved = {end, team.getStruct()};
    cells.mark(team.reserved.point, team.reserved.shape, 1);
    team.changeRow = end.y < team.point.y ? 1 : 2;
    team.destination = end.y;
    tell(&BattleObserver::dispatchSurround, team);
    if (place == 0 && team.direction == TeamDirection::back)
        turn(team, TeamDirection::front);
    else if (place + 1 == list.size() && team.direction == TeamDirection::front)
        turn(team, TeamDirection::back);
}

void BattleField::setTeamCell(BattleTeam& team, Cell point)
{
    takeCells(team, point);
    team.moveLeftTime = team.spdM;
    tell(&BattleObserver::setPosition, team, std::ceil(team.spdM) * stepsPerDecision * stepTime);
    team.state = TeamState::run;
}

// The cells under the team's present shape, instead of those that it had.
void BattleField::takeCells(BattleTeam& team, Cell point)
{
    cells.mark(team.placed.point, team.placed.shape, -1);
    team.placed = {point, team.getStruct()};
    cells.mark(team.placed.point, team.placed.shape, 1);
    team.point = point;
}

// Its figures change places so that those in front stay in front. Every turn ends with the team standing.
void BattleField::turn(BattleTeam& team, TeamDirection direction)
{
    if (team.direction != direction) {
        team.direction = direction;
        team.getStruct();
        team.exchangeColumns();
        if (observer)
            for (int human : team.alive)
                tell(&BattleObserver::setIndex, team, human);
        checkAbleCover(team);
    }
    team.state = TeamState::stand;
}

}
