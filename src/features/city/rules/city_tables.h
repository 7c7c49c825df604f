#pragma once

#include "bag/rules/items.h"
#include "core/tables.h"

// What is the same in every city. Rows of levels have the ids "B1_2", "TC1_2" and "S1_2".

namespace vq
{

using LevelsById = std::map<std::string, int>; // by kind of building, or by technology

// A building stands only on a slot of its type. Those on stable ones are there from the start and never move.
enum class SlotType { stable, function, war, resources };
constexpr auto wordsOf(SlotType)
{
    return std::array{"stable", "function", "war", "resources"};
}

// What one level of a building does. Each kind has its own few fields.
struct BuildingEffect {
    int every_soldier_limit = 0; // castle: soldiers of each troop type
    std::vector<std::string> unlock_build;
    std::string p_target; // producers: the letter, how much a second, and what they hold
    double p_speed = 0;
    double h_limit = 0;
    std::vector<std::string> soldier_id; // barracks: whom they train, the factor on the time, the largest batch
    double off_time = 1;
    int max_output = 0;
    int contain_ws_num = 0; // hospital: beds
    double exp_limit = 0;   // experience pool: what it holds, and how much a second
    double add_exp_speed = 0;
    int can_help_num = 0; // embassy: how often a job can be helped, and by how many seconds
    int help_time = 0;
    int unlock_e_area = 0; // watchtower
    std::int64_t store_limit_g = 0, store_limit_w = 0, store_limit_s = 0, store_limit_i = 0, store_limit_r = 0;
    double protect_rate_res = 0; // warehouse: the share that raiders can't take, and an amount on top
    double add_protect_rate = 0;
    double atk = 0, def = 0, hp = 0; // wall: shares for the defenders; war chariot: for those who march out

    std::int64_t storeLimit(std::string_view letter) const;

    static void fields(auto& f)
    {
        using E = BuildingEffect;
        f("every_soldier_limit", &E::every_soldier_limit), f("unlock_build", &E::unlock_build);
        f("p_target", &E::p_target), f("p_speed", &E::p_speed), f("h_limit", &E::h_limit);
        f("soldier_id", &E::soldier_id), f("off_time", &E::off_time), f("max_output", &E::max_output);
        f("contain_ws_num", &E::contain_ws_num), f("unlock_e_area", &E::unlock_e_area);
        f("exp_limit", &E::exp_limit), f("add_exp_speed", &E::add_exp_speed);
        f("can_help_num", &E::can_help_num), f("help_time", &E::help_time);
        f("store_limit_g", &E::store_limit_g), f("store_limit_w", &E::store_limit_w);
        f("store_limit_s", &E::store_limit_s), f("store_limit_i", &E::store_limit_i);
        f("store_limit_r", &E::store_limit_r);
        f("protect_rate_res", &E::protect_rate_res), f("add_protect_rate", &E::add_protect_rate);
        f("atk", &E::atk), f("def", &E::def), f("hp", &E::hp);
    }
};

// One level of one kind of building, and what it takes to get there. Texts: build_name_ID and castle_explain_ID.
struct BuildingRow {
    static constexpr auto table = "building";

    std::string build_id;
    int lv = 1;
    int lord_lv = 1;
    SlotType type = SlotType::stable;
    bool upgrade = false;  // its kind has levels
    std::vector<int> site; // the slots that suit it best
    std::int64_t need_time = 0;
    Items need_res;
    LevelsById need_build;
    BuildingEffect effect;
    std::int64_t sword = 0; // combat power

    static void fields(auto& f)
    {
        f("build_id", &BuildingRow::build_id, needed);
        f("lv", &BuildingRow::lv, needed);
        f("lord_lv", &BuildingRow::lord_lv);
        f("type", &BuildingRow::type, needed);
        f("upgrade", &BuildingRow::upgrade);
        f("site", &BuildingRow::site);
        f("need_time", &BuildingRow::need_time);
        f("need_res", &BuildingRow::need_res);
        f("need_build", &BuildingRow::need_build);
        f("effect", &BuildingRow::effect);
        f("sword", &BuildingRow::sword);
    }
};

// How many producers of each kind a castle level allows. Of any other kind there is one.
struct BuildingCounts : std::map<std::string, int> {
    static constexpr auto table = "building_num";
};

// A place on the map or on a page of research, counted from the top left.
struct GridPos {
    int x = 0, y = 0;
    static void fields(auto& f) { f("x", &GridPos::x, needed), f("y", &GridPos::y, needed); }
};

struct SlotRow {
    static constexpr auto table = "building_pos";

    SlotType type = SlotType::stable;
    int unlock_b1_lv = 1;
    GridPos pos;

    static void fields(auto& f)
    {
        f("type", &SlotRow::type, needed);
        f("unlock_b1_lv", &SlotRow::unlock_b1_lv);
        f("pos", &SlotRow::pos, needed);
    }
};

struct SecondQueueOffer {
    static constexpr auto table = "building_second_queue";

    std::int64_t duration_time = 0;
    std::int64_t price = 0;

    static void fields(auto& f)
    {
        f("duration_time", &SecondQueueOffer::duration_time, needed);
        f("price", &SecondQueueOffer::price, needed);
    }
};

// How much of a resource, or how many seconds ("T"), one diamond buys: "num1" up to "limit_num1", and so on.
struct PurchaseRate : std::map<std::string, double> {
    static constexpr auto table = "f_res_buy";
    // The whole lack is priced at the rate of the tier that it falls into.
    double diamondsFor(double lack) const;
};

// What a technology makes better. The numbers are those of the tables, also of the guild's.
enum class TechType {
    wood = 1,
    rice,
    gold,
    protection,
    iron,
    stone,
    islandWood,
    islandGold,
    islandIron,
    islandStone,
    attack,        // 11 to 15, by troop type
    training = 16, // 16 to 20, for the troop types 1, 5, 2, 3, 4
    defence = 21,  // 21 to 25, 26 to 30 and 31 to 35, by troop type
    magicDefence = 26,
    health = 31,
    buildTime = 36,
    troopLimit,
    researchTime,
    expPool,
    hospital,
    soldierUpgrade, // 41 to 45, for the troop types 1, 2, 5, 4, 3
};
// Of the groups above, the one for a troop type (1 to 5).
TechType forTroops(TechType group, int troopType);
TechType productionOf(std::string_view letter);

struct TechEffect {
    double rate = 0;
    std::vector<TechType> type;
    static void fields(auto& f) { f("rate", &TechEffect::rate, needed), f("type", &TechEffect::type, needed); }
};

// One level of a technology. Texts: Research_name_ID and Research_desc_ID.
struct TechRow {
    static constexpr auto table = "f_technology";
    static constexpr int notOpenYet = 2;

    std::string id;
    int lv = 1;
    std::string icon; // the id when empty
    int page = 1;
    GridPos pos;
    int open = 1;
    std::int64_t need_time = 0;
    Items need_res;
    int up_need_buildlv = 1; // of the institute
    LevelsById need_tech;
    TechEffect effect;
    std::int64_t sword = 0;

    static void fields(auto& f)
    {
        f("id", &TechRow::id, needed);
        f("lv", &TechRow::lv, needed);
        f("icon", &TechRow::icon);
        f("page", &TechRow::page, needed);
        f("pos", &TechRow::pos, needed);
        f("open", &TechRow::open);
        f("need_time", &TechRow::need_time, needed);
        f("need_res", &TechRow::need_res);
        f("up_need_buildlv", &TechRow::up_need_buildlv, needed);
        f("need_tech", &TechRow::need_tech);
        f("effect", &TechRow::effect, needed);
        f("sword", &TechRow::sword);
    }
};

// What one soldier of a kind and level costs the city. How he fights stands in the table "soldier".
struct RecruitRow {
    static constexpr auto table = "soldier_city";

    std::string soldier_id;
    int lv = 1;
    int type = 1; // troop type: 1 footmen, 2 bowmen, 3 riders, 4 mages, 5 pikemen
    int grade = 1;
    Items need_res;
    double train_time = 0;
    double heal_cost_rate = 0; // healing him takes these shares of price and time
    double time_cost_rate = 0;
    Items up_need_res; // what it takes to bring the whole kind to this level
    std::int64_t up_time = 0;
    std::string up_need_build;
    int up_need_buildlv = 0;
    double sword = 0;

    static void fields(auto& f)
    {
        f("soldier_id", &RecruitRow::soldier_id, needed);
        f("lv", &RecruitRow::lv, needed);
        f("type", &RecruitRow::type, needed);
        f("grade", &RecruitRow::grade, needed);
        f("need_res", &RecruitRow::need_res);
        f("train_time", &RecruitRow::train_time, needed);
        f("heal_cost_rate", &RecruitRow::heal_cost_rate);
        f("time_cost_rate", &RecruitRow::time_cost_rate);
        f("up_need_res", &RecruitRow::up_need_res);
        f("up_time", &RecruitRow::up_time);
        f("up_need_build", &RecruitRow::up_need_build);
        f("up_need_buildlv", &RecruitRow::up_need_buildlv);
        f("sword", &RecruitRow::sword);
    }
};

// All tables of the city, and the questions that they answer for any player. For what they don't have, it is null or 0.
struct CityTables {
    const Table<BuildingRow>& buildings;
    const Table<BuildingCounts>& counts;
    const Table<SlotRow>& slots;
    const Table<SecondQueueOffer>& secondQueue;
    const Table<PurchaseRate>& rates;
    const Table<TechRow>& technologies;
    const Table<RecruitRow>& recruits;
    const Table<ItemKind>& items;
    const Table<ItemBuff>& buffs;

    const BuildingRow* building(std::string_view kind, int lv = 1) const;
    const SlotRow* slot(int number) const;
    const TechRow* technology(std::string_view id, int lv = 1) const;
    const RecruitRow* recruit(std::string_view id, int lv = 1) const;

    // The castle level that opens a kind of building; 1 when none names it.
    int getUnlockLv(std::string_view kind) const;
    // How many of a kind may stand, and the next castle level that allows more.
    int getBuildingLimitNum(int castleLv, const std::string& kind) const;
    int getNextCanBuildLv(int castleLv, const std::string& kind) const;
    // Of a technology.
    int getMaxLv(std::string_view id) const;

    // A kind of soldiers, and the barracks and its level from which it is trained.
    struct Trainable {
        std::string id;
        std::string build_id;
        int unlock_lv = 1;
    };
    // In the order in which they come.
    std::vector<Trainable> getCanTrainedSoldier(std::string_view barracks) const;
    // The row of the buff that an item gives.
    const ItemBuff* buffOf(std::string_view item) const;
    // The resource of which that buff makes more; empty for any other.
    std::string_view letterBuffedBy(std::string_view item) const;
};
CityTables cityTables(Tables& tables);

}
