/*
 * Keeps a team's figures, their places in the block and the team's outline in agreement, and holds
 * teams in ordered lists. Places and columns change through setIndex; getStruct then derives shape
 * and widths from the columns of the living.
 */
#include "sim/battle_team.h"

#include <algorithm>

namespace vq::sim
{

// Only the living count in the whole: a hero with 500 health and a maximum of 1000, beside ten
// soldiers of 100, gives 500 / 2000 = 0.25, and more as soldiers die.
double BattleTeam::getHpRate() const
{
    double whole = 0;
    for (int human : alive)
        whole += unit(human).maxHp;
    return whole > 0 ? getHp() / whole : 0;
}

double BattleTeam::getDefByType(AttackKind attack, bool ofHero) const
{
    if (ofHero ? !hasHero() : alive.soldiers().empty())
        return 1;
    const UnitStats& stats = ofHero ? hero.stats : soldier.stats;
    return attack == AttackKind::physical ? stats.defP : stats.defM;
}

bool BattleTeam::checkUseSkill() const
{
    return hasHero() && anger >= fullAnger && sk3 && noSkill == 0;
}

void BattleTeam::addHpLimit(int human, double value)
{
    hp[human] += value < 10 ? hp[human] * value : value;
}

void BattleTeam::setIndex(int human, int place)
{
    slot[human] = place;
    humanAt[place] = human;
    for (HumanSet& column : inColumn)
        column.remove(human);
    inColumn[columnOf(place)].add(human);
}

void BattleTeam::removeHuman(int human)
{
    // `inColumn` still names him, so getStruct has to filter it by `alive`.
    for (std::int8_t& named : humanAt)
        if (named == human)
            named = nobody;
    alive.remove(human);
    covering.remove(human);
}

Shape BattleTeam::getStruct()
{
    if (removeTag || !isTeam())
        return shape;
    shape = 0;
    for (int column = 1; column <= 3; ++column)
        if (!inColumn[column].among(alive).empty())
            shape |= 1 << (column - 1);
    if (shape == 0)
        return shape;
    // Counted from the team's point, block column 1 reaches 3 cells down, and column 3 as many up.
    const int low = std::countr_zero(shape) + 1, high = std::bit_width(shape);
    // With columns 2 and 3 occupied, low is 2 and high is 3: lowWidth 1, highWidth 3, teamWidth 2.
    lowWidth = 5 - 2 * low;
    highWidth = 2 * high - 3;
    teamWidth = high - low + 1;
    firstRow = direction == TeamDirection::back ? low : high;
    return shape;
}

void BattleTeam::exchangeColumns()
{
    const int low = std::countr_zero(shape) + 1, high = std::bit_width(shape);
    if (shape == 0 || low == high)
        return;
    for (int place = 1; place <= 5; ++place) {
        const int lower = (low - 1) * 5 + place, higher = (high - 1) * 5 + place;
        // Both are read before either moves, as setIndex overwrites the other's place. With
        // columns 1 and 3, place 2 swaps with place 12.
        const int a = humanAt[lower], b = humanAt[higher];
        if (a != nobody)
            setIndex(a, higher);
        if (b != nobody)
            setIndex(b, lower);
    }
}

std::array<std::int8_t, 16> BattleTeam::noHumans()
{
    std::array<std::int8_t, 16> places;
    // 0 is a soldier's number, so zeroed places would all name him.
    places.fill(nobody);
    return places;
}

void TeamList::insert(std::size_t place, BattleTeam& team)
{
    require(size_ < capacity, "no room for another team");
    // Copies from the back, since the ranges overlap; the check above keeps end() + 1 within the
    // array.
    std::copy_backward(begin() + place, end(), end() + 1);
    teams_[place] = &team;
    ++size_;
}

void TeamList::erase(const BattleTeam& team)
{
    size_ = static_cast<std::size_t>(std::remove(begin(), end(), &team) - begin());
}

}
