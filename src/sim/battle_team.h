#pragma once

#include "sim/constants.h"
#include "sim/coordinate.h"
#include "sim/start_data.h"
#include "sim/tables.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cstdint>
#include <cstdlib>
#include <span>
#include <string>
#include <vector>

namespace vq::sim
{

// Figures of one team, walked in the order in which every rule counts them: the soldiers as they were made, then the
// hero.
class HumanSet
{
public:
    static constexpr int size = 16, hero = 15;

    class Iterator
    {
    public:
        explicit Iterator(std::uint32_t rest) : rest_(rest) {}
        int operator*() const { return std::countr_zero(rest_); }
        void operator++() { rest_ &= rest_ - 1; }
        bool operator!=(const Iterator& other) const { return rest_ != other.rest_; }

    private:
        std::uint32_t rest_;
    };

    constexpr HumanSet(std::uint32_t bits = 0) : bits_(bits) {}
    bool has(int human) const { return bits_ >> human & 1; }
    void add(int human) { bits_ |= 1u << human; }
    void add(HumanSet others) { bits_ |= others.bits_; }
    void remove(int human) { bits_ &= ~(1u << human); }
    bool empty() const { return bits_ == 0; }
    int count() const { return std::popcount(bits_); }
    int first() const { return std::countr_zero(bits_); }
    HumanSet soldiers() const { return bits_ & ~(1u << hero); }
    HumanSet without(HumanSet others) const { return bits_ & ~others.bits_; }
    HumanSet among(HumanSet others) const { return bits_ & others.bits_; }
    Iterator begin() const { return Iterator(bits_); }
    Iterator end() const { return Iterator(0); }

private:
    std::uint32_t bits_;
};

// What a hero, or every soldier of a team alike, fights with.
struct Unit {
    SoldierStats stats;
    Bonuses bonuses;        // from the team's record, its buffs and passive skills
    LordProperty lord;      // heroes only
    double atkParams = 1e5; // weighs plain blows against critical ones, blocks and dodges
    double maxHp = 0;
    bool isHero = false;
    int type = 0;                             // soldier class, 1 to 5
    std::array<double, 6> dmgAdd{}, dmgRdu{}; // soldiers only: against and from soldiers of each class
};

// A hero's skill at its level, with everything that it names looked up.
struct Skill {
    struct Side {
        const SkillEffect* effect = nullptr; // none: the skill does nothing to this side
        const BuffRow* buff = nullptr;
        Target target{};
    };
    std::optional<SkillRow> row;         // none: there is no such level, and the skill does nothing
    const SkillScript* script = nullptr; // passive skills have none
    Side own, enemy;
};

// The block columns of a team in which somebody stands: bit 0 for column 1.
using Shape = std::uint8_t;

struct Block {
    Cell point;
    Shape shape = 0;
};

// What stands in a row of the field: a hero with soldiers, a summoned monster (a hero alone), or a wall.
struct BattleTeam {
    enum class Kind : std::uint8_t { team, monster, wall };

    static constexpr int nobody = -1;

    Kind kind = Kind::team;
    bool enemy = false; // fights for camp 2
    std::string teamId; // no other team of its army has it
    std::string heroId;
    const BattleTeamRecord* record = nullptr; // what the server sent; monsters and walls have none
    double totalFighting = 0;
    bool autoSkill = false; // uses its ultimate skill as soon as it can

    // The figures. Each stands on a place of the block; `humanAt` finds it there. A place that a soldier has left goes
    // on naming him until somebody else takes it.
    Unit hero, soldier;
    HumanSet alive, covering; // covering: on the way to a gap
    std::array<double, HumanSet::size> hp{}, attackInterval{};
    std::array<std::int8_t, HumanSet::size> slot{};
    std::array<std::int8_t, 16> humanAt = noHumans();
    std::array<HumanSet, 4> inColumn; // who has a place in each block column, from 1
    double wallHp = 0, wallMaxHp = 0;
    int leavesAt = 0; // a wall or a monster: about the step in which its time is over

    // The hero's skills and anger.
    const Skill *sk1 = nullptr, *sk2 = nullptr; // the active ones
    const Skill* sk3 = nullptr;                 // the ultimate one
    const Skill* sk4 = nullptr;                 // the passive one
    std::vector<std::uint8_t> atkOrder;         // 0 a blow, 1 and 2 an active skill
    std::size_t atkIndex = 0, loopStart = 0;
    double anger = 0, skillDuration = 0;
    bool isUsingSkill = false;
    int shakes = 0; // how often its prepared skills were broken off

    // Where the team stands and what it does.
    Cell point;
    Block placed, reserved; // cells it takes: where it stands, and where its way to another row ends
    TeamDirection direction = TeamDirection::front;
    TeamState state = TeamState::stand;
    double spdM = 0, moveLeftTime = 0; // state steps for each cell, and until the next one
    int changeRow = 0;                 // on the way to another row: 1 towards lower lines, 2 towards higher ones
    int destination = 0;
    bool removeTag = false; // leaves the field with the next state step
    bool invalid = false;   // has left it

    // Its shape and how far it reaches, renewed by getStruct whenever the team takes its cells.
    Shape shape = 0;
    std::int8_t lowWidth = 3, highWidth = 3; // cells towards lower and higher columns
    std::int8_t teamWidth = 3, firstRow = 1;

    // What buffs do to it.
    int noMoving = 0, noAttacking = 0, noAction = 0, noSkill = 0, inbuff = 0, nonPh = 0, nonMh = 0;
    std::array<int, std::size(wordsOf(BuffState{}))> buffState{};
    double absorbHurt = 0;

    bool isTeam() const { return kind != Kind::wall; }
    bool hasHero() const { return alive.has(HumanSet::hero); }
    Unit& unit(int human) { return human == HumanSet::hero ? hero : soldier; }
    const Unit& unit(int human) const { return human == HumanSet::hero ? hero : soldier; }

    double getHp() const { return hasHero() ? hp[HumanSet::hero] : 0; }
    double getHpRate() const; // the hero's health in that of the whole team
    double getAnger() const { return hasHero() ? anger : 0; }
    double getDefByType(AttackKind attack, bool ofHero) const;
    bool checkUseSkill() const;
    bool checkNormalAtk() const { return atkOrder[atkIndex] == 0; }

    double getAtkDis() const { return alive.soldiers().empty() ? getHeroAtkDis() : soldier.stats.ranH; }
    double getHeroAtkDis() const { return hasHero() ? hero.stats.ranH : 0; }
    int getFrontCellWidth() const { return direction == TeamDirection::back ? lowWidth : highWidth; }
    int getBackCellWidth() const { return direction == TeamDirection::back ? highWidth : lowWidth; }
    // The reach that a figure loses because its block column stands behind the first one.
    int getAttackDisToFirst(int column) const
    {
        return teamWidth == 1 ? 0 : std::abs(firstRow - column) * soldierWidth;
    }

    // Who of them all has waited so many seconds since the last blow.
    HumanSet rested(double soldierRest, double heroRest) const
    {
        std::uint32_t bits = 0; // without branches, which the processor couldn't predict
        for (int human = 0; human < HumanSet::hero; ++human)
            bits |= static_cast<std::uint32_t>(attackInterval[human] >= soldierRest) << human;
        return bits | static_cast<std::uint32_t>(attackInterval[HumanSet::hero] >= heroRest) << HumanSet::hero;
    }

    bool isAttacking() const { return state == TeamState::attack; }
    bool checkMoving() const { return moveLeftTime > 0; }
    bool checkMove() const { return isTeam() && !isAttacking() && !isUsingSkill && noMoving == 0; }
    bool checkCover() const { return noMoving == 0 && noAction == 0; }

    void addHpLimit(int human, double value); // below 10 a share, otherwise points; the maximum stays
    void setIndex(int human, int place);
    void removeHuman(int human);
    Shape getStruct();
    void exchangeColumns(); // after a turn, so that those in front stay in front

private:
    static std::array<std::int8_t, 16> noHumans();
};

// A handful of teams in an order that matters, held in place.
class TeamList
{
public:
    static constexpr std::size_t capacity = 32;

    BattleTeam** begin() { return teams_.data(); }
    BattleTeam** end() { return teams_.data() + size_; }
    BattleTeam* const* begin() const { return teams_.data(); }
    BattleTeam* const* end() const { return teams_.data() + size_; }
    std::span<const BattleTeam* const> seen() const { return {teams_.data(), size_}; }
    std::size_t size() const { return size_; }
    bool empty() const { return size_ == 0; }
    BattleTeam& operator[](std::size_t i) const { return *teams_[i]; }

    void push_back(BattleTeam& team) { insert(size_, team); }
    void insert(std::size_t place, BattleTeam& team);
    void erase(const BattleTeam& team);

    // By what `key` says of each team, lowest first; equals stay as they were.
    template <class Key>
    void sort(Key key)
    {
        auto less = [&](const BattleTeam* a, const BattleTeam* b) { return key(*a) < key(*b); };
        for (BattleTeam** it = begin(); it != end(); ++it)
            std::rotate(std::upper_bound(begin(), it, *it, less), it, it + 1);
    }

private:
    std::array<BattleTeam*, capacity> teams_{};
    std::size_t size_ = 0;
};

}
