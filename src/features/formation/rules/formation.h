#pragma once

#include "core/enums.h"
#include "hero/rules/hero.h"
#include "session/rules/ledger.h"

// Formations as they are kept and sent. A hero stands on one of nine slots: 1 to 3 face the enemy, 7 to 9 are at the
// back. Whom he leads, and in which row of his team he stands, is in his own record.

namespace vq
{

inline constexpr int formationSlots = 9, presetFormations = 5, teamRows = 3, lordSkillSlots = 3;
inline constexpr int SOLDIER_MAX_NUM = 12; // make a full team

using Placement = std::map<int, std::string>; // the hero by slot

struct TeamChoice {
    std::string heroidu;
    std::optional<std::string> soldier_id;
    int hero_pos = 0;

    static void fields(auto& f)
    {
        f("heroidu", &TeamChoice::heroidu, needed);
        f("soldier_id", &TeamChoice::soldier_id);
        f("hero_pos", &TeamChoice::hero_pos);
    }
};
using SlotArrangement = std::map<int, TeamChoice>;
Placement placementOf(const SlotArrangement& arrangement);

struct FormationEntry {
    std::map<std::string, Value> order; // by hero: his slot, or a record whose team_pos it is
    static void fields(auto& f) { f("order", &FormationEntry::order); }
};
FormationEntry entryOf(const Placement& placement);
Placement placementOf(const FormationEntry& entry);

using SkillSlots = std::map<int, std::string>;

struct LordSkillRecord {
    std::map<std::string, int> had; // levels
    SkillSlots used;
    std::map<std::string, Value> unused; // the skills to choose from, also those that stand in a slot

    static void fields(auto& f)
    {
        f("had", &LordSkillRecord::had);
        f("used", &LordSkillRecord::used, orZero);
        f("unused", &LordSkillRecord::unused, clientOnly);
    }
};

// All formations of one mode.
struct FormationRecord {
    std::map<int, FormationEntry> formation;
    LordSkillRecord lord_skill;
    std::optional<int> soldier_num;                                           // an expedition's pool
    Value war_formation_data, expedition_herolist, theme_expedition_herolist; // the heroes' states in these modes

    static void fields(auto& f)
    {
        f("formation", &FormationRecord::formation);
        f("lord_skill", &FormationRecord::lord_skill);
        f("soldier_num", &FormationRecord::soldier_num, within(0, 1'000'000));
        f("war_formation_data", &FormationRecord::war_formation_data);
        f("expedition_herolist", &FormationRecord::expedition_herolist);
        f("theme_expedition_herolist", &FormationRecord::theme_expedition_herolist);
    }
};

// The heroes of the first formation, who stand on parade.
std::vector<std::string> heroesOnParade(const FormationRecord& record);

// A team as it is drawn. Without a hero's id it consists of soldiers alone.
struct TeamLook {
    std::string id;
    std::string soldier_id = Hero::noSoldiers;
    int hero_pos = 0;
    int lv = 0;
    std::optional<int> soldier_num;
    std::optional<double> rate_hp;

    static void fields(auto& f)
    {
        f("id", &TeamLook::id, orZero);
        f("soldier_id", &TeamLook::soldier_id, orZero);
        f("hero_pos", &TeamLook::hero_pos, within(0, teamRows - 1));
        f("lv", &TeamLook::lv);
        f("soldier_num", &TeamLook::soldier_num);
        f("rate_hp", &TeamLook::rate_hp);
    }
};
TeamLook lookOf(const Hero& hero);

struct EnemyFormation {
    std::map<int, TeamLook> teams;     // by slot
    std::optional<std::int64_t> sword; // shown as "???" without one
};
// From {hformation: {order}, hsword}, as servers and spies tell it.
EnemyFormation readEnemyFormation(const Value& record);

// ---- Requests

struct OfMode {
    FormationProxyType type = FormationProxyType::PRESET;
    static void fields(auto& f) { f("type", &OfMode::type, needed); }
};

struct SetFormation {
    FormationProxyType type = FormationProxyType::PRESET;
    int form = 1;
    SlotArrangement form_json;
    std::optional<int> s_hp;

    static void fields(auto& f)
    {
        f("type", &SetFormation::type, needed);
        f("form", &SetFormation::form, needed);
        f("form_json", &SetFormation::form_json, needed);
        f("s_hp", &SetFormation::s_hp);
    }
};
struct FormationSaved {
    int form = 0;
    std::map<int, FormationEntry> formation;

    static void fields(auto& f)
    {
        f("form", &FormationSaved::form);
        f("formation", &FormationSaved::formation);
    }
};

struct SetLordSkill {
    std::string skill_id;
    int numero = 1;

    static void fields(auto& f)
    {
        f("skill_id", &SetLordSkill::skill_id, needed);
        f("numero", &SetLordSkill::numero, needed);
    }
};

struct BuySoldiers {
    int num = 0;
    FormationProxyType mode = FormationProxyType::EXPEDITION; // whose pool grows; it doesn't travel
    static void fields(auto& f) { f("num", &BuySoldiers::num, needed); }
};
struct SoldiersBought {
    int add_num = 0;
    static void fields(auto& f) { f("add_num", &SoldiersBought::add_num, within(0, 1'000'000)); }
};

// ---- Rules

// The number under which a mode saves the formation that is shown as `shown`.
int saveNumber(FormationProxyType mode, int shown);
// How many heroes the player may place.
int heroLimit(Ledger& me);
// The key of the text that says so, and how to get more.
const std::string& limitTip(Tables& tables, int limit);

// What a saved formation changes in the heroes' records: soldiers and rows, and with the first preset who stands in
// the field.
void assignTeams(Ledger& me, const SetFormation& saved);

// The same on the client, where no answer tells the power that the first preset brings.
void followTeams(Ledger& me, const SetFormation& saved);

// Forgotten skills leave their slots, and a new one takes the first that is open and empty.
SkillSlots fillSkillSlots(Ledger& me, SkillSlots used);

}
