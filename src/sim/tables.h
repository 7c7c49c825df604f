#pragma once

#include "core/levels.h"
#include "sim/coordinate.h"

#include <array>
#include <functional>
#include <optional>
#include <string>
#include <vector>

// The figures that the fight reads: units, skills, buffs, lord skills, and the constants between them. The same files
// serve the client, the game server and the screens that show heroes and soldiers; each row type here names only the
// columns that decide a fight. Numbers are points, seconds, or fractions (0.24 is 24 %) unless a comment says
// otherwise.

namespace vq::sim
{

enum class AttackKind { physical, magic };
constexpr auto wordsOf(AttackKind)
{
    return std::array{"p", "m"};
}

// What flies from a unit to its target. The fight only passes it on to the display.
enum class Trajectory { none, arrow, magic, effect, general };
constexpr auto wordsOf(Trajectory)
{
    return std::array{"none", "arrow", "magic", "effect", "general"};
}

// What a hero or a soldier brings to the fight. A team's own record from the server is laid over it.
struct UnitStats {
    AttackKind atkType = AttackKind::physical;
    double atkP = 0, atkM = 0, defP = 0, defM = 0;
    double hp = 0;
    std::optional<double> hpMax; // without it the maximum is hp / hpRate, or hp
    std::optional<double> hpRate;
    double crit = 0, critR = 0;   // rating of critical blows, and resistance to them
    double aegis = 0, aegisR = 0; // rating of blocks, and what pierces them
    double hit = 0, hitR = 0;     // accuracy, and what evades it
    int lv = 1;
    double ranH = 0; // reach in cells; above 4 it strikes from afar
    int range = 0;   // 1 close, 2 from afar: which of the target's damage bonuses counts
    double spdA = 0; // seconds between two blows
    double spdM = 0; // state steps for each cell walked
    Trajectory tra = Trajectory::none;

    static void fields(auto& f)
    {
        f("atk_type", &UnitStats::atkType);
        f("atk_p", &UnitStats::atkP);
        f("atk_m", &UnitStats::atkM);
        f("def_p", &UnitStats::defP);
        f("def_m", &UnitStats::defM);
        f("hp", &UnitStats::hp);
        f("hp_max", &UnitStats::hpMax);
        f("hp_rate", &UnitStats::hpRate);
        f("crit", &UnitStats::crit);
        f("crit_r", &UnitStats::critR);
        f("aegis", &UnitStats::aegis);
        f("aegis_r", &UnitStats::aegisR);
        f("hit", &UnitStats::hit);
        f("hit_r", &UnitStats::hitR);
        f("lv", &UnitStats::lv);
        f("ran_h", &UnitStats::ranH);
        f("range", &UnitStats::range);
        f("spd_a", &UnitStats::spdA);
        f("spd_m", &UnitStats::spdM);
        f("tra", &UnitStats::tra);
    }
};

struct HeroRow : UnitStats {
    int sort = 0; // 1 for heroes that players own: only they turn the stats below into health and soldiers' bonuses
    double str = 0, intel = 0, con = 0, cmd = 0;
    std::string sk1, sk2;     // active skills, used as the attack order says
    std::string sk3;          // the ultimate skill, used at full anger
    std::string sk4;          // the passive skill
    std::string loop1, loop2; // the attack order: 0 a blow, 1 sk1, 2 sk2; loop1 once, then loop2 again and again

    static void fields(auto& f)
    {
        UnitStats::fields(f);
        f("sort", &HeroRow::sort, needed);
        f("str", &HeroRow::str);
        f("int", &HeroRow::intel);
        f("con", &HeroRow::con);
        f("cmd", &HeroRow::cmd);
        f("sk1", &HeroRow::sk1);
        f("sk2", &HeroRow::sk2);
        f("sk3", &HeroRow::sk3);
        f("sk4", &HeroRow::sk4);
        f("loop_1", &HeroRow::loop1, needed);
        f("loop_2", &HeroRow::loop2, needed);
    }
};

struct SoldierStats : UnitStats {
    double dmgelse = 0;     // points added to a blow on a soldier
    double dmgrateHero = 1; // factor of a blow on a hero

    static void fields(auto& f)
    {
        UnitStats::fields(f);
        f("dmgelse", &SoldierStats::dmgelse);
        f("dmgrate_hero", &SoldierStats::dmgrateHero);
    }
};

// How a soldier fares against each soldier class: damage added to its blows, and taken from theirs. Both are below 0
// for the class that it fears, for a fight knows these figures of the attacking camp alone, from the records of its
// teams.
struct SoldierFeature {
    double dmgAdd1 = 0, dmgAdd2 = 0, dmgAdd3 = 0, dmgAdd4 = 0, dmgAdd5 = 0;
    double dmgRdu1 = 0, dmgRdu2 = 0, dmgRdu3 = 0, dmgRdu4 = 0, dmgRdu5 = 0;

    static void fields(auto& f)
    {
        f("dmgAdd_1", &SoldierFeature::dmgAdd1);
        f("dmgAdd_2", &SoldierFeature::dmgAdd2);
        f("dmgAdd_3", &SoldierFeature::dmgAdd3);
        f("dmgAdd_4", &SoldierFeature::dmgAdd4);
        f("dmgAdd_5", &SoldierFeature::dmgAdd5);
        f("dmgRdu_1", &SoldierFeature::dmgRdu1);
        f("dmgRdu_2", &SoldierFeature::dmgRdu2);
        f("dmgRdu_3", &SoldierFeature::dmgRdu3);
        f("dmgRdu_4", &SoldierFeature::dmgRdu4);
        f("dmgRdu_5", &SoldierFeature::dmgRdu5);
    }
};

enum class SoldierClass { footman = 1, bowman, cavalryman, magicman, pikeman };

struct SoldierRow {
    SoldierClass type = SoldierClass::footman;
    int grade = 1;
    SoldierStats property;
    SoldierFeature feature;

    static void fields(auto& f)
    {
        f("type", &SoldierRow::type, needed);
        f("grade", &SoldierRow::grade, needed);
        f("property", &SoldierRow::property, needed);
        f("feature", &SoldierRow::feature);
    }
};

// What raises or lowers a unit's figures while it lasts: a buff, a passive skill, or what a team brings along.
struct Bonuses {
    double atkP = 0, atkM = 0, defP = 0, defM = 0;
    double crit = 0, critDmg = 0;     // chance of a critical blow, and what it adds to its factor
    double dmg = 0;                   // to every blow dealt
    double ph = 0, mh = 0;            // to physical and to magic blows taken
    double meleeDmg = 0, distDmg = 0; // to blows taken from close and from afar
    double vampire = 0;               // share of the damage dealt that heals
    double spdA = 0;                  // to the time between two blows: above 0 is slower

    static void fields(auto& f)
    {
        f("atk_p", &Bonuses::atkP);
        f("atk_m", &Bonuses::atkM);
        f("def_p", &Bonuses::defP);
        f("def_m", &Bonuses::defM);
        f("crit", &Bonuses::crit);
        f("crit_dmg", &Bonuses::critDmg);
        f("dmg", &Bonuses::dmg);
        f("ph", &Bonuses::ph);
        f("mh", &Bonuses::mh);
        f("melee_dmg", &Bonuses::meleeDmg);
        f("dist_dmg", &Bonuses::distDmg);
        f("vampire", &Bonuses::vampire);
        f("spd_a", &Bonuses::spdA);
    }
};

// Whom a skill strikes or helps, written "team_near": which units of a team, and which teams.
enum class TargetUnits { hero, team, team1, team2 };
constexpr auto wordsOf(TargetUnits)
{
    return std::array{"hero", "team", "team1", "team2"};
}

enum class TargetTeams {
    all,
    self,
    near,
    far,
    front,
    string,
    strong,
    weak,
    weak1,
    weak2,
    weak3,
    random1,
    random2,
    random3
};
constexpr auto wordsOf(TargetTeams)
{
    return std::array{"all",  "self",  "near",  "far",   "front",   "string",  "strong",
                      "weak", "weak1", "weak2", "weak3", "random1", "random2", "random3"};
}

struct Target {
    TargetUnits units;
    TargetTeams teams;
};
Target readTarget(std::string_view text, std::string_view place = "target");

// What a hero's skill does to one side. In a passive skill the bonuses last for the whole fight and hp raises health.
struct SkillEffect : Bonuses {
    std::string target;
    AttackKind atkType = AttackKind::magic;
    std::optional<double> dmgBase; // without it the skill does no damage
    double dmgR = 1;               // factor of attack less defence
    double doubleRate = 0;         // a heavy blow when the spread (0.904 to 1.098) is at most this
    double dmgMultiple = 1;        // its factor
    double hp = 0;                 // healing: times the caster's magic attack; 10 or less is a share of the maximum
    std::string buffId;
    double occurRate = 1; // the buff's chance

    static void fields(auto& f)
    {
        Bonuses::fields(f);
        f("target", &SkillEffect::target, needed);
        f("atk_type", &SkillEffect::atkType);
        f("dmg_base", &SkillEffect::dmgBase);
        f("dmg_r", &SkillEffect::dmgR);
        f("doulble_rate", &SkillEffect::doubleRate);
        f("dmg_multiple", &SkillEffect::dmgMultiple);
        f("hp", &SkillEffect::hp);
        f("buff_id", &SkillEffect::buffId);
        f("occur_rate", &SkillEffect::occurRate);
    }
};

struct SkillRow {
    static constexpr int passive = 4;

    std::string skid; // also the name of its script
    int type = 0;
    std::optional<SkillEffect> effectSelf, effectEnemy;

    static void fields(auto& f)
    {
        f("skid", &SkillRow::skid, needed);
        f("type", &SkillRow::type, needed);
        f("effect_self", &SkillRow::effectSelf);
        f("effect_enemy", &SkillRow::effectEnemy);
    }
};

enum class BuffType { buff, state };
constexpr auto wordsOf(BuffType)
{
    return std::array{"buff", "state"};
}

enum class BuffState { none, coma, floating, ice, imp, invincible, sleep, stone, twine };
constexpr auto wordsOf(BuffState)
{
    return std::array{"none", "coma", "float", "ice", "imp", "invincible", "sleep", "stone", "twine"};
}

struct BuffEffect : Bonuses {
    double hp = 0;    // at every tick: above 10 points, otherwise a share of the maximum
    double anger = 0; // at every tick
    double ab = 0;    // a shield of this times the hero's magic attack

    static void fields(auto& f)
    {
        Bonuses::fields(f);
        f("hp", &BuffEffect::hp);
        f("anger", &BuffEffect::anger);
        f("ab", &BuffEffect::ab);
    }
};

struct BuffRow {
    std::string buffId; // what stackLimit counts
    BuffType type = BuffType::buff;
    BuffState state = BuffState::none;
    double dTime = 0;
    std::optional<double> interval; // between two ticks; without it the buff acts once
    bool positive = true;           // harmful buffs are refused by a shield and ended by a dispel
    int stackLimit = 1;
    int ppLv = 0;                                     // a state of 10 or more never takes hold
    bool move = false, attack = false, skill = false; // what the team may still do
    bool attackedReact = false;                       // the ranks close again when it ends
    bool breakAct = false;                            // every tick breaks off the skill that the team prepares
    bool inbuff = false;                              // a shield from harmful buffs
    bool nonPh = false, nonMh = false;                // immune to physical and to magic blows
    BuffEffect effect;

    static void fields(auto& f)
    {
        f("buff_id", &BuffRow::buffId, needed);
        f("type", &BuffRow::type, needed);
        f("state", &BuffRow::state);
        f("d_time", &BuffRow::dTime, needed);
        f("interval", &BuffRow::interval);
        f("positive", &BuffRow::positive, needed);
        f("stack_limit", &BuffRow::stackLimit, needed);
        f("pp_lv", &BuffRow::ppLv);
        f("move", &BuffRow::move);
        f("attack", &BuffRow::attack);
        f("skill", &BuffRow::skill);
        f("attacked_react", &BuffRow::attackedReact);
        f("break_act", &BuffRow::breakAct);
        f("inbuff", &BuffRow::inbuff);
        f("non_ph", &BuffRow::nonPh);
        f("non_mh", &BuffRow::nonMh);
        f("effect", &BuffRow::effect);
    }
};

struct LordEffect {
    std::string target; // of the summoning skill: the hero id of the monster
    AttackKind atkType = AttackKind::magic;
    std::optional<double> dmgBase; // without it the skill does no damage
    double dmgR = 1;
    double h = 0;                      // more damage to a team in one of the skill's states
    int areaWidth = 0, areaLength = 0; // cells along the row and across the rows
    std::string buffId;
    double occurRate = 1;
    double hp = 0;              // healing, or the health of the wall
    std::optional<double> time; // how long the wall stands or the area is struck
    std::optional<double> interval;
    double atkPCoff = 1, defPCoff = 1, defMCoff = 1, hpCoff = 1, atkjudgeCoff = 1, atkParamsCoff = 1; // of the monster

    static void fields(auto& f)
    {
        f("target", &LordEffect::target);
        f("atk_type", &LordEffect::atkType);
        f("dmg_base", &LordEffect::dmgBase);
        f("dmg_r", &LordEffect::dmgR);
        f("h", &LordEffect::h);
        f("area_width", &LordEffect::areaWidth);
        f("area_length", &LordEffect::areaLength);
        f("buff_id", &LordEffect::buffId);
        f("occur_rate", &LordEffect::occurRate);
        f("hp", &LordEffect::hp);
        f("time", &LordEffect::time);
        f("interval", &LordEffect::interval);
        f("atk_p_coff", &LordEffect::atkPCoff);
        f("def_p_coff", &LordEffect::defPCoff);
        f("def_m_coff", &LordEffect::defMCoff);
        f("hp_coff", &LordEffect::hpCoff);
        f("atkjudge_coff", &LordEffect::atkjudgeCoff);
        f("atk_params_coff", &LordEffect::atkParamsCoff);
    }
};

// How the player aims a lord skill. The last two need no aim and reach every team.
enum class LordAim { enemyTeam, ownTeam, area, allTeams, allSoldiers };
constexpr auto wordsOf(LordAim)
{
    return std::array{"team_enemy", "team_friend", "area_select", "team_all", "soldier_all"};
}

// Three lord skills have rules of their own.
inline constexpr std::string_view lordWall = "SK8", lordLastingArea = "SK11", lordSummon = "SK14";

struct LordSkillRow {
    std::string skid;
    double mp = 0;       // the energy it costs, written as a negative number
    double coolTime = 0; // until an aimed skill can be used again
    LordAim select1 = LordAim::enemyTeam;
    BuffState premise1 = BuffState::none, premise2 = BuffState::none; // the states that LordEffect::h is for
    std::optional<LordEffect> effectSelf, effectEnemy;

    bool needsAim() const { return select1 != LordAim::allTeams && select1 != LordAim::allSoldiers; }

    static void fields(auto& f)
    {
        f("skid", &LordSkillRow::skid, needed);
        f("MP", &LordSkillRow::mp, needed);
        f("cool_time", &LordSkillRow::coolTime);
        f("select1", &LordSkillRow::select1, needed);
        f("premise_1", &LordSkillRow::premise1);
        f("premise_2", &LordSkillRow::premise2);
        f("effect_self", &LordSkillRow::effectSelf);
        f("effect_enemy", &LordSkillRow::effectEnemy);
    }
};

enum class ScriptAction { none, move, moveBezier };
constexpr auto wordsOf(ScriptAction)
{
    return std::array{"none", "move", "move_bezier"};
}

// One step of a skill's animation. The fight reads from it how long the step lasts; counts are frames of 1/24 s.
struct ScriptStep {
    std::optional<int> next;
    std::optional<int> hitTrigger; // the skill lands this many frames after the step begins
    std::string id;
    ScriptAction action = ScriptAction::none;
    double speed = 0; // of a moving step, layer units a second
    std::optional<Point> startPos;
    int repeatTimes = 1;
    double delay = 0;

    static void fields(auto& f)
    {
        f("next", &ScriptStep::next);
        f("hit_trigger", &ScriptStep::hitTrigger);
        f("id", &ScriptStep::id);
        f("action", &ScriptStep::action);
        f("speed", &ScriptStep::speed);
        f("startPos", &ScriptStep::startPos);
        f("repeatTimes", &ScriptStep::repeatTimes);
        f("delay", &ScriptStep::delay);
    }
};

struct SkillScript {
    std::vector<ScriptStep> steps; // the first is the wind-up and always has `next`
    std::string physics;           // "fall": the struck teams fall over, for the eye only

    static void fields(auto& f)
    {
        f("steps", &SkillScript::steps, needed);
        f("physics", &SkillScript::physics);
    }
};

struct FramesRow {
    int num = 0;
    static void fields(auto& f) { f("num", &FramesRow::num, needed); }
};

struct AtkParamsRow {
    double atkParams = 0;
    static void fields(auto& f) { f("atk_params", &AtkParamsRow::atkParams, needed); }
};

// Points of anger, of the 1000 that an ultimate skill takes.
struct AngerGains {
    double heroInitial = 0;       // every hero at the start
    double attackHero = 0;        // a hero that strikes a hero
    double beAttackedHero = 0;    // ... and the hero that it strikes
    double beAttackedSoldier = 0; // the team struck by any other blow
    double killHero = 0, killSoldier = 0;
};

// All tables of the fight, each row checked and every id in it known. They never change once loaded, so any number of
// battles on any number of threads can share them. Rows by level are found with findRow(table, id, level); soldiers
// named without a level, and all buffs, use level 1.
class BattleTables
{
public:
    // `table` gives a table by its name, such as "hero", or null. Throws DataError with table, row and column.
    explicit BattleTables(const std::function<Value(std::string_view name)>& table);

    Table<HeroRow> heroes;          // "H1", "CH1"
    Table<SoldierRow> soldiers;     // "S2_1": kind and level
    Table<SkillRow> skills;         // "SK501_H1_3": skill and level
    Table<BuffRow> buffs;           // "BF25_1"
    Table<LordSkillRow> lordSkills; // "SK1_2"
    Table<SkillScript> scripts;     // "SK501_H1", "Lord_SK1"
    Table<FramesRow> heroFrames;    // "H1_skill_back": how long an ultimate skill holds its team; 0, as none ships
    Table<AtkParamsRow> atkParams;  // "h7" for a hero's level, "s2_4" for a soldier's grade and level
    AngerGains anger;
};

}
