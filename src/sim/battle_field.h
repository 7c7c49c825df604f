#pragma once

#include "sim/battle.h"
#include "sim/battle_timer.h"
#include "sim/random.h"

#include <deque>
#include <exception>
#include <utility>
#include <variant>

// The machinery behind Battle, one group of functions for each source file. Callers use battle.h.

namespace vq::sim
{

// The cells on which teams stand. Each counts how many blocks cover it, so that taking one away never frees another's.
class CellGrid
{
public:
    void mark(Cell point, Shape shape, int change);
    bool has(int x, int y) const { return x >= 1 && x <= columns && y >= 1 && y <= lines; }
    bool taken(int x, int y) const { return has(x, y) && cells_[x][y] > 0; }

private:
    std::array<std::array<std::int8_t, lines + 1>, columns + 1> cells_{};
};

// A lord skill, with everything that it names looked up.
struct LordSkill {
    enum class Use : std::uint8_t { aimed, wall, lastingArea, summon };

    std::optional<LordSkillRow> row;     // none: there is no such level
    const SkillScript* script = nullptr; // walls have none
    const BuffRow* ownBuff = nullptr;
    const BuffRow* enemyBuff = nullptr;
    Use use = Use::aimed;
    std::optional<int> usedAt; // the step after which it began to cool down
};

struct LordRelease {
    BattleTeam* team;
    const LordSkill* skill;
};

struct AreaRelease {
    const LordSkill* skill;
    Cell centre;
    double left; // strikes to come, the last one counted as a part
};

struct AttackPair {
    BattleTeam* attacker;
    BattleTeam* target;
};

enum class BuffMoment : std::uint8_t { start, tick, end };

// The teams of an army that a skill's choice names. Choosing the weakest sorts the army, which stays so.
SkillTargets selectTeams(BattleTeam& caster, TargetTeams choice, TeamList& army, BattleRandom& random);

class BattleField : public BattleState
{
public:
    BattleField(const BattleTables& tables, BattleStartData start, BattleSwitches switches);

    // battle_field.cpp: the steps, what waits for its time, and the end.
    void mainLoop();
    void checkBattleState();
    void checkEnd();
    void updateTimers();
    void addAction(double seconds, const TimedAction& action);
    void run(const TimedAction& action);
    void seedRandom();
    TeamList& army(bool enemy) { return enemy ? enemyArmy : selfArmy; }
    void sortTeam();
    void removeTeam(BattleTeam& team);
    void recordRest(const BattleTeam& team);
    BattleStatistics::Team* statisticsOf(const BattleTeam& team);
    void showAll();
    void showRunning(const BattleTeam& team);
    void throwObserverFault();

    // team_setup.cpp: teams as the tables and the server describe them.
    void checkRecord(const BattleTeamRecord& record, bool enemy);
    void createTeam(const BattleTeamRecord& record, bool enemy);
    void createMonster(const LordEffect& effect, Cell point);
    void createWall(const LordEffect& effect, Cell point);
    void equipHero(BattleTeam& team, const HeroRow& row, int slot);
    void equipSoldiers(BattleTeam& team, const SoldierRow& row, const HeroRow* hero, int heroSlot);
    void enter(BattleTeam& team, Cell point);
    void leaveAfter(BattleTeam& team, double seconds);
    const Skill* findSkill(const std::string& id, int level);
    const BuffRow* findBuff(const std::string& id);

    // movement.cpp: whom to fight and where to go.
    void decide(BattleTeam& team, int row, std::size_t place);
    void goOnToRow(BattleTeam& team);
    void fightInRow(BattleTeam& team, const TeamList& row, std::size_t place);
    void lookInOtherRows(BattleTeam& team, int row);
    void faceOneWay(const TeamList& row);
    std::optional<int> nearestRowWithEnemy(const BattleTeam& team, int row) const;
    std::optional<int> findEnemy(const BattleTeam& team, const TeamList& row, bool company) const;
    void checkAttack(BattleTeam& team, BattleTeam& target);
    void startAttack(BattleTeam& team, BattleTeam& target);
    bool checkMove(BattleTeam& team, int dx);
    void changeRow(BattleTeam& team, int row, int target);
    void setTeamCell(BattleTeam& team, Cell point);
    void takeCells(BattleTeam& team, Cell point);
    void turn(BattleTeam& team, TeamDirection direction);

    // attack.cpp: blows, wounds, deaths, and soldiers who close the gaps.
    void fight();
    void attack(BattleTeam& team, BattleTeam& target);
    void strike(BattleTeam& team, int human, BattleTeam& target, int slot);
    void rest(BattleTeam& team, int human);
    void hurtWall(BattleTeam& wall, double damage);
    void humanHurt(BattleTeam& team, int human, double damage, double delay, BattleTeam* attacker, HitKind kind,
                   bool physical);
    void land(const TimedAction& hit);
    void teamHurt(BattleTeam& team, double damage, TargetUnits units, HitKind kind);
    void dropBlood(BattleTeam& team, int human, double damage, HitKind kind);
    void addBlood(BattleTeam& team, int human, double health);
    void updateHp(BattleTeam& team, double value, bool heroOnly);
    double absorbHurt(BattleTeam& team, double damage);
    void checkHumanDead(BattleTeam& team);
    void humanDead(BattleTeam& team, int human);
    void removeHuman(BattleTeam& team, int human);
    void allDead(BattleTeam& team);
    void checkAbleCover(BattleTeam& team);
    void coverPos(BattleTeam& team, int slot);
    int moveUp(BattleTeam& team, int slot);
    void endCover(BattleTeam& team, int human);

    // buffs.cpp: what lasts for a while, or for the rest of the battle.
    int getBuffStack(const BattleTeam& team, const BuffRow& row) const;
    void addBuff(BattleTeam& team, const BuffRow& row, bool heroOnly);
    void updateBuffs();
    void endBuffs(BattleTeam& team, bool harmfulOnly);
    void handleBuff(const BuffTicker& buff, BuffMoment moment);
    void handleState(const BuffTicker& buff, int sign);
    void showFrozen(const BuffTicker& buff);
    void addPlusBuff(BattleTeam& team, const SkillEffect& effect, bool heroOnly);

    // hero_skills.cpp: anger, and the four skills of a hero.
    void addAnger(BattleTeam& team, double amount, bool reactive);
    void teamUseSkill(BattleTeam& team);
    bool canUseSkill(const BattleTeam& team) const;
    bool useSkill(BattleTeam& team, SkillCause cause);
    void setUseSkill(BattleTeam& team, bool isUsing);
    void useActiveSkill(BattleTeam& team);
    void prepareActiveSkill(BattleTeam& team, const Skill& skill);
    void startPassive(BattleTeam& team);
    SkillRelease skillFindTarget(BattleTeam& team, const Skill& skill);
    TeamList preview(BattleTeam& team);
    const TeamList& targets(const SkillRelease& release, bool enemies);
    bool hasTargets(const SkillRelease& release);
    double flightTime(const SkillRelease& release);
    void releaseSkill(const SkillRelease& release);
    void land(const SkillRelease& release);
    void applySkill(const SkillRelease& release, const Skill::Side& side, BattleTeam& target);

    // lord_skills.cpp
    LordSkill findLordSkill(const std::string& id, int level);
    bool checkLordWall(Cell cell) const;
    bool releaseLord(const LordSkill& skill, LordTarget& target);
    void releaseToTeam(const LordSkill& skill, BattleTeam& team);
    void land(const LordRelease& release);
    void land(const AreaRelease& release);
    void strikeArea(const LordSkill& skill, Cell centre);
    void handleSkillEffect(BattleTeam& team, const LordSkillRow& row, const LordEffect& effect, const BuffRow* buff);
    double calculateSkillHurt(const BattleTeam& team, const LordSkillRow& row, const LordEffect& effect,
                              bool ofHero) const;

    // Tells the display, if there is one. What it throws waits until the step is done.
    template <class... Known, class... Args>
    void tell(void (BattleObserver::*what)(Known...), Args&&... args)
    {
        if (!observer) [[likely]]
            return;
        try {
            (observer->*what)(std::forward<Args>(args)...);
        } catch (...) {
            if (!observerFault)
                observerFault = std::current_exception();
        }
    }

    const BattleTables& tables;
    const BattleStartData start;
    BattleSwitches switches;
    const bool arena; // the heroes of camp 1 use their ultimate skills by themselves, too
    BattleObserver* observer = nullptr;
    std::exception_ptr observerFault;

    std::deque<Skill> skills;
    std::map<std::string, BuffRow> buffRows;
    std::map<std::string, LordSkill, std::less<>> lordSkills; // what the lord of camp 1 can use

    std::deque<BattleTeam> teams; // everybody who ever took part
    TeamList selfArmy, enemyArmy; // camp 1 and camp 2
    std::array<TeamList, 3> rows; // from low to high columns
    CellGrid cells;
    std::vector<AttackPair> attackPairs;

    double loopTime = 0; // seconds since the last decisions
    bool isBusy = false;
    BattleRandom random;

    // With room for the fullest battles, so that no step has to ask for memory.
    WaitList<TimedAction> actions{512};
    WaitList<SkillRelease> preparedSkills{32};
    std::vector<BuffTicker> buffs;
    WaitList<std::variant<SkillRelease, LordRelease, AreaRelease>> landings{64};
};

inline int getTeamDis(const BattleTeam& a, const BattleTeam& b)
{
    return std::abs(a.point.x - b.point.x);
}

// Columns between two teams, as far as the first block column's reach is concerned, and whether it reaches.
inline int getTeamAttackDis(const BattleTeam& team, const BattleTeam& target)
{
    const int width = team.direction == target.direction ? target.getBackCellWidth() : target.getFrontCellWidth();
    return getTeamDis(team, target) - team.getFrontCellWidth() - width + 2;
}
inline bool checkAttackDis(const BattleTeam& team, const BattleTeam& target)
{
    return getTeamAttackDis(team, target) <= team.getAtkDis();
}

}
