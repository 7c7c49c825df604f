#pragma once

#include "battle/rules/battle_kind.h"
#include "formation/rules/formation.h"

// What a player asks for when he wants a battle, and what the server says of it in the end.

namespace vq
{

inline constexpr int ownCamp = 1, enemyCamp = 2;

// The row of its kind says which of these travel, and under which names.
struct BattleOrder {
    BattleType battle_type = BattleType::pvpArena;
    std::string b_id; // the stage, the rank, the point
    int dungeon_type = 1;
    std::optional<int> dc_lv, section, index;
    std::string fid_w, pk_key;
    std::optional<int> form;
    std::optional<SlotArrangement> form_json; // only when it was changed
    std::string map_id;
    std::optional<bool> autoFightLock;

    static void fields(auto& f)
    {
        f("battle_type", &BattleOrder::battle_type);
        f("b_id", &BattleOrder::b_id);
        f("dungeon_type", &BattleOrder::dungeon_type);
        f("dc_lv", &BattleOrder::dc_lv);
        f("section", &BattleOrder::section);
        f("index", &BattleOrder::index);
        f("fid_w", &BattleOrder::fid_w);
        f("pk_key", &BattleOrder::pk_key);
        f("form", &BattleOrder::form);
        f("form_json", &BattleOrder::form_json);
        f("map_id", &BattleOrder::map_id);
        f("autoFightLock", &BattleOrder::autoFightLock);
    }
};

// The parameters of action::beginBattle, and those of action::endBattle but for the record.
Value startParams(const BattleKind& kind, const BattleOrder& order);
Value endParams(const BattleKind& kind, const BattleOrder& order);
// The other way: parameters under the names of the order's fields.
Value asOrderFields(const BattleKind::Fields& fields, const Value& params);

// The formation that a start saves. None when the order brings none. Where the server fights the battle itself, it uses
// the order's teams, but saves nothing.
std::optional<SetFormation> formationIn(const BattleKind& kind, const BattleOrder& order);

struct HeroResult {
    std::string id;
    std::optional<int> lv, military_lv, star;
    std::optional<std::int64_t> exp, exp_obtain; // all that he has now, and what this battle gave
    std::optional<double> exp_rate;              // his way through the level, from 0 to 1
    std::optional<std::int64_t> vip_add_exp;     // what he got beyond the usual
    std::optional<std::int64_t> sword;

    static void fields(auto& f)
    {
        f("id", &HeroResult::id);
        f("lv", &HeroResult::lv);
        f("military_lv", &HeroResult::military_lv);
        f("star", &HeroResult::star);
        f("exp", &HeroResult::exp);
        f("exp_obtain", &HeroResult::exp_obtain);
        f("exp_rate", &HeroResult::exp_rate);
        f("vip_add_exp", &HeroResult::vip_add_exp);
        f("sword", &HeroResult::sword);
    }
};

struct TeamLosses {
    int dead = 0, hurt = 0;
    int hdead = 0; // of the dead: those who would have lived, had the hospital had a bed for them
    std::optional<std::string> soldier_id; // the kind, on the islands: there they stand in any order

    static void fields(auto& f)
    {
        f("dead", &TeamLosses::dead, within(0, 1000));
        f("hurt", &TeamLosses::hurt, within(0, 1000));
        f("hdead", &TeamLosses::hdead, within(0, 1000));
        f("soldier_id", &TeamLosses::soldier_id);
    }
};

template <class T>
using ByCampAndSlot = std::map<int, std::map<int, T>>;

struct BattleServerResult {
    int win = enemyCamp;
    std::optional<int> star;
    Items item_list; // "lord_exp" among them is the lord's experience
    std::map<std::string, HeroResult> hero_list;
    ByCampAndSlot<TeamLosses> soldier_dead_array;
    ByCampAndSlot<double> output;
    std::map<int, std::string> names;
    std::optional<BattleType> pk_type;
    Value replay_data; // of a battle that the server fought alone

    Value info; // on the client: the whole answer, with the fields that only one kind has

    bool won() const { return win == ownCamp; }

    static void fields(auto& f)
    {
        f("win", &BattleServerResult::win);
        f("star", &BattleServerResult::star);
        f("item_list", &BattleServerResult::item_list, within(0, mostOfAnything));
        f("hero_list", &BattleServerResult::hero_list);
        f("soldier_dead_array", &BattleServerResult::soldier_dead_array);
        f("output", &BattleServerResult::output);
        f("names", &BattleServerResult::names);
        f("pk_type", &BattleServerResult::pk_type);
        f("replay_data", &BattleServerResult::replay_data);
    }
};
BattleServerResult readResult(const Value& info);

// The drops without the lord's experience.
Items dropsOf(const BattleServerResult& result);

// "S2" of "S2_5", as start data names soldiers with their level.
std::string soldierKindOf(const std::string& id);

// Takes the player's dead and wounded out of his ranks. Where they aren't named, the start data says whom each team
// had.
void sufferLosses(Ledger& me, const Value& start, const BattleServerResult& result);

}
