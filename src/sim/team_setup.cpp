#include "sim/battle_field.h"

#include <cmath>

namespace vq::sim
{

namespace
{

constexpr double monsterTime = 15, wallTime = 15; // seconds
constexpr double passiveDelay = 0.2;
constexpr double heroHpWithoutRecord = 2000;

// What the server may lay over a hero's row.
struct HeroProperty : UnitStats {
    double anger = 0;

    static void fields(auto& f)
    {
        UnitStats::fields(f);
        f("anger", &HeroProperty::anger);
    }
};

// Lays what the server says over the row. Both sides fight with it, so nothing in it may be wrong.
template <class Stats>
void setStats(Stats& stats, const Value& told, const std::string& place)
{
    record::patch(stats, told, {.name = place, .fromWire = true});
}

// A hero that players can own makes health of its constitution, if its row gives it any.
double hpOf(const HeroRow& hero)
{
    if (hero.sort != 1)
        return 1000;
    return hero.con > 0 ? 20 * hero.con : hero.hp;
}

// It also lends each of its soldiers a part of its strength.
void addHeroBonus(SoldierStats& soldier, const HeroRow& hero)
{
    if (hero.sort != 1)
        return;
    soldier.atkP += 0.2 * hero.str + hero.cmd;
    soldier.defP += 0.05 * hero.str + 0.25 * hero.cmd;
    soldier.atkM += 0.2 * hero.intel + hero.cmd;
    soldier.defM += 0.05 * hero.intel + 0.25 * hero.cmd;
    soldier.hp += hero.con + 5 * hero.cmd;
}

// Soldiers are named by kind and level, or by their kind alone.
std::optional<SoldierRow> soldierRow(const BattleTables& tables, const std::string& id)
{
    auto row = findRow(tables.soldiers, id, 1);
    return row ? row : findRowOrHighest(tables.soldiers, id);
}

double maxHpOf(const UnitStats& stats, double hp)
{
    if (stats.hpMax)
        return *stats.hpMax;
    return stats.hpRate.value_or(0) != 0 ? hp / *stats.hpRate : hp;
}

// Skills are aimed and recorded by a team's id, so no two teams of an army share one: the second "CH1" is "CH1#2".
std::string freeId(const TeamList& army, const std::string& wanted)
{
    std::string id = wanted;
    const auto hasIt = [&](const BattleTeam* team) { return team->teamId == id; };
    for (int number = 2; std::any_of(army.begin(), army.end(), hasIt); ++number)
        id = fmt::format("{}#{}", wanted, number);
    return id;
}

std::string placeOf(bool enemy, int teamPos)
{
    return fmt::format("campList.{}, team_pos {}", enemy ? 2 : 1, teamPos);
}

void need(bool holds, const BattleTeamRecord& record, bool enemy, std::string_view what)
{
    if (!holds)
        throw DataError(fmt::format("{}: {}", placeOf(enemy, record.teamPos), what));
}

}

const Skill* BattleField::findSkill(const std::string& id, int level)
{
    Skill& skill = skills.emplace_back();
    skill.row = findRow(tables.skills, id, level);
    if (!skill.row)
        return &skill;
    skill.script = tables.scripts.find(skill.row->skid);
    auto look = [this](const std::optional<SkillEffect>& effect) {
        return effect ? Skill::Side{&*effect, findBuff(effect->buffId), readTarget(effect->target)} : Skill::Side();
    };
    skill.own = look(skill.row->effectSelf);
    skill.enemy = look(skill.row->effectEnemy);
    return &skill;
}

const BuffRow* BattleField::findBuff(const std::string& id)
{
    if (id.empty())
        return nullptr;
    auto found = buffRows.find(id);
    return &(found != buffRows.end() ? found : buffRows.emplace(id, findRow(tables.buffs, id, 1).value()).first)
                ->second;
}

// The hero's row with what the server sent laid over it.
void BattleField::equipHero(BattleTeam& team, const HeroRow& row, int slot)
{
    HeroProperty stats{row};
    stats.hp = hpOf(row);
    team.hero.maxHp = stats.hp;
    if (team.record && team.record->property)
        setStats(stats, *team.record->property, placeOf(team.enemy, team.record->teamPos) + ", property");
    else
        stats.hp = heroHpWithoutRecord;
    static_cast<UnitStats&>(team.hero.stats) = stats;
    team.hero.isHero = true;
    if (const auto params = findRow(tables.atkParams, fmt::format("h{}", stats.lv)))
        team.hero.atkParams = params->atkParams;

    team.alive.add(HumanSet::hero);
    team.setIndex(HumanSet::hero, slot);
    team.hp[HumanSet::hero] = stats.hp;
    team.anger = stats.anger > 0 ? stats.anger : stats.anger + tables.anger.heroInitial;
    if (const FramesRow* frames = tables.heroFrames.find(team.heroId + "_skill_back"))
        team.skillDuration = frames->num * frameTime;

    // Without levels the hero knows all its skills; the ultimate one it always knows.
    auto learned = [&](const std::string& id, int unknown = 0) -> const Skill* {
        const auto* levels = team.record && team.record->skills ? &*team.record->skills : nullptr;
        const int level = !levels ? 1 : levels->contains(id) ? levels->at(id) : unknown;
        return id.empty() || level <= 0 ? nullptr : findSkill(id, level);
    };
    team.sk1 = learned(row.sk1);
    team.sk2 = learned(row.sk2);
    team.sk3 = learned(row.sk3, 1);
    team.sk4 = learned(row.sk4);
    if (team.sk4)
        addAction(passiveDelay, {.what = TimedAction::What::startPassive, .team = &team});

    // An active skill that the hero hasn't learned is a blow instead.
    for (char digit : row.loop1 + row.loop2)
        team.atkOrder.push_back(digit == '1' && team.sk1 ? 1 : digit == '2' && team.sk2 ? 2 : 0);
    team.loopStart = row.loop1.size();
}

// The soldiers stand around the hero, who takes a place and the two beside it.
void BattleField::equipSoldiers(BattleTeam& team, const SoldierRow& row, const HeroRow* hero, int heroSlot)
{
    const BattleSoldierRecord& record = team.record->soldier;
    SoldierStats& stats = team.soldier.stats = row.property;
    if (hero)
        addHeroBonus(stats, *hero);
    if (record.property) {
        setStats(stats, *record.property, placeOf(team.enemy, team.record->teamPos) + ", soldier.property");
        if (const auto params = findRow(tables.atkParams, fmt::format("s{}_{}", row.grade, stats.lv)))
            team.soldier.atkParams = params->atkParams;
    }
    team.soldier.type = static_cast<int>(row.type);
    if (!team.enemy) {
        const SoldierFeature& f = team.record->soldierFeature;
        team.soldier.dmgAdd = {0, f.dmgAdd1, f.dmgAdd2, f.dmgAdd3, f.dmgAdd4, f.dmgAdd5};
        team.soldier.dmgRdu = {0, f.dmgRdu1, f.dmgRdu2, f.dmgRdu3, f.dmgRdu4, f.dmgRdu5};
    }

    int slot = 1;
    for (int human = 0; human < record.num; ++human, ++slot) {
        if (hero && slot == heroSlot - 1)
            slot += 3;
        team.alive.add(human);
        team.setIndex(human, slot);
        team.hp[human] = stats.hp;
    }
}

// What a record can't know by itself: that it goes together, with the other teams and with the tables.
void BattleField::checkRecord(const BattleTeamRecord& record, bool enemy)
{
    const bool hasHero = !record.heroid.empty();
    const int mostSoldiers = hasHero ? 12 : 15;
    auto check = [&](bool holds, std::string_view what) { need(holds, record, enemy, what); };
    check(record.teamPos >= 1 && record.teamPos <= formationPlaces, "a place from 1 to 9");
    for (const BattleTeam* other : army(enemy))
        check(other->record->teamPos != record.teamPos, "the place is taken");
    check(hasHero || record.hasSoldiers(), "a hero or soldiers are needed");
    if (hasHero) {
        check(tables.heroes.find(record.heroid), fmt::format("there is no hero {}", record.heroid));
        check(record.heroPos && *record.heroPos >= 0 && *record.heroPos <= 2, "hero_pos from 0 to 2");
    }
    if (record.hasSoldiers()) {
        check(soldierRow(tables, record.soldier.id).has_value(),
              fmt::format("there are no soldiers {}", record.soldier.id));
        check(record.soldier.num > 0 && record.soldier.num <= mostSoldiers,
              fmt::format("1 to {} soldiers", mostSoldiers));
    }
}

void BattleField::createTeam(const BattleTeamRecord& record, bool enemy)
{
    checkRecord(record, enemy);
    BattleTeam& team = teams.emplace_back();
    team.enemy = enemy;
    team.record = &record;
    team.heroId = record.heroid;
    team.teamId = !record.heroidu.empty()  ? record.heroidu
                  : !record.heroid.empty() ? record.heroid
                                           : std::to_string(record.teamPos); // so that skills can be aimed at soldiers
    team.totalFighting = start.lords[enemy].sword;
    team.autoSkill = enemy || arena || switches.allUseSkills;

    const HeroRow* hero = tables.heroes.find(record.heroid);
    int slot = 0;
    if (hero) {
        // Both camps face each other, so what is in front for one is behind for the other.
        slot = enemy ? 13 - 5 * *record.heroPos : 3 + 5 * *record.heroPos;
        equipHero(team, *hero, slot);
        team.hero.lord = start.lords[enemy].lordProperty;
        team.spdM = hero->spdM;
    }
    if (record.hasSoldiers()) {
        const SoldierRow soldier = *soldierRow(tables, record.soldier.id);
        equipSoldiers(team, soldier, hero, slot);
        team.spdM = std::max(team.spdM, soldier.property.spdM);
    }

    team.hero.bonuses = record.buff;
    team.soldier.bonuses = record.soldierBuff;
    for (int human : team.alive) {
        Unit& unit = team.unit(human);
        team.addHpLimit(human, record.buff.hp);
        if (!unit.isHero)
            team.addHpLimit(human, record.soldierBuff.hp);
        unit.maxHp = maxHpOf(unit.stats, team.hp[human]);
        need(team.hp[human] > 0 && unit.maxHp > 0 && unit.maxHp <= largestNumber, record, enemy, "health above 0");
    }
    const int depth = (record.teamPos - 1) / 3 * 7;
    enter(team, {enemy ? 20 - depth : 55 + depth, rowLine[(record.teamPos - 1) % 3]});
}

void BattleField::createMonster(const LordEffect& effect, Cell point)
{
    const HeroRow& row = tables.heroes.at(effect.target);
    BattleTeam& team = teams.emplace_back();
    team.kind = BattleTeam::Kind::monster;
    team.heroId = team.teamId = effect.target;
    team.autoSkill = switches.allUseSkills;
    equipHero(team, row, 8);
    team.spdM = row.spdM;
    team.hero.lord = start.lords[0].lordProperty;

    SoldierStats& stats = team.hero.stats;
    stats.atkP *= effect.atkPCoff;
    stats.defP *= effect.defPCoff;
    stats.defM *= effect.defMCoff;
    for (double* judged : {&stats.crit, &stats.critR, &stats.aegis, &stats.aegisR, &stats.hit})
        *judged *= effect.atkjudgeCoff;
    team.hero.atkParams *= effect.atkParamsCoff;
    team.hero.maxHp *= effect.hpCoff;
    team.hp[HumanSet::hero] *= effect.hpCoff;

    enter(team, point);
    leaveAfter(team, monsterTime);
}

void BattleField::createWall(const LordEffect& effect, Cell point)
{
    BattleTeam& wall = teams.emplace_back();
    wall.kind = BattleTeam::Kind::wall;
    wall.wallHp = wall.wallMaxHp = effect.hp;
    wall.shape = 0b010;
    enter(wall, point);
    leaveAfter(wall, effect.time.value_or(wallTime));
}

void BattleField::leaveAfter(BattleTeam& team, double seconds)
{
    team.leavesAt = frameIndex + static_cast<int>(std::ceil(std::min(seconds, battleTime) / stepTime));
    addAction(seconds, {.what = TimedAction::What::leave, .team = &team});
    tell(&BattleObserver::showCountDown, team, seconds);
}

// Places a new member of the field. Walls belong to no army, so that skills pass them by.
void BattleField::enter(BattleTeam& team, Cell point)
{
    team.attackInterval.fill(10); // seconds: everybody may strike at once
    team.direction = team.enemy ? TeamDirection::front : TeamDirection::back;
    team.moveLeftTime = team.spdM;
    takeCells(team, point);
    rows[static_cast<std::size_t>(std::find(rowLine.begin(), rowLine.end(), point.y) - rowLine.begin())].push_back(
        team);
    if (team.isTeam()) {
        team.teamId = freeId(army(team.enemy), team.teamId);
        army(team.enemy).push_back(team);
    }
    tell(&BattleObserver::createTeam, team);
}

}
