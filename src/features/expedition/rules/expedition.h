#pragma once

#include "core/enums.h"
#include "lord/rules/player_picture.h"
#include "session/rules/claimable.h"
#include "shop/rules/shop.h"

// Fifteen battles in a row with an army that doesn't heal, and a chest after each. There are two such trails: the
// expedition meets other lords, the ancient one whatever dwells among the ruins.

namespace vq
{

enum class Trail { expedition, ancient };

inline constexpr int stagesOfATrail = 15, STAGE_NUM_PER_PAGE = 5;

// How far somebody has come. The next stage waits until he has opened the chest of the last one.
struct TrailProgress {
    int pass = 0;        // stages won
    bool opened = false; // the chest of the last of them

    bool chestWaits() const { return pass > 0 && !opened; }
    // The stage whose battle or chest comes next; one more than there are when all is done.
    int next() const { return chestWaits() ? pass : pass + 1; }
    // The page with that stage, from 1.
    int page() const { return (std::min(next(), stagesOfATrail) + STAGE_NUM_PER_PAGE - 1) / STAGE_NUM_PER_PAGE; }
};

enum class StageState { hidden, toFight, chestWaits, chestOpened };
StageState stateOf(const TrailProgress& progress, int stage);

// ---- Tables

// The look of a trail: its three maps, and where stages and chests stand on each.
struct TrailRow {
    static constexpr auto table = "expedition_trail";

    using Spots = std::vector<std::array<float, 2>>; // from the map's left top corner, on 1120 by 685 units

    std::string title, battle_map;
    std::vector<std::string> lands;
    std::map<int, Spots> stages, chests; // by page

    static void fields(auto& f)
    {
        f("title", &TrailRow::title, needed);
        f("battle_map", &TrailRow::battle_map);
        f("lands", &TrailRow::lands, needed);
        f("stages", &TrailRow::stages, needed);
        f("chests", &TrailRow::chests, needed);
    }
};
const TrailRow& trailRow(Tables& tables, Trail trail);

// A stage of the expedition, under its section and its number: "1_EP3".
struct ExpeditionStage {
    static constexpr auto table = "expedition_barrier";

    double capability_ratio = 1; // of the enemy's power to the player's
    double might = 1;            // the part of that with which he really fights, as the player's army has to last
    int draw_num = 0;            // surprises in its chest
    std::string scene;           // where it is fought
    Items must_reward;           // and what lies there for certain

    static void fields(auto& f)
    {
        f("capability_ratio", &ExpeditionStage::capability_ratio, needed);
        f("might", &ExpeditionStage::might, needed);
        f("draw_num", &ExpeditionStage::draw_num, needed);
        f("scene", &ExpeditionStage::scene, needed);
        f("must_reward", &ExpeditionStage::must_reward, needed);
    }
};
const ExpeditionStage& expeditionStage(Tables& tables, int section, int stage);

// A stage of the ancient expedition, by its number.
struct AncientStage {
    static constexpr auto table = "themeactivity_expedition_formation";

    std::string boss_id; // who stands on the map
    std::map<int, std::string> formation;
    double might = 1; // a factor on the player's power
    std::string scene;
    Items must_reward;

    static void fields(auto& f)
    {
        f("boss_id", &AncientStage::boss_id, needed);
        f("formation", &AncientStage::formation, needed);
        f("might", &AncientStage::might, needed);
        f("scene", &AncientStage::scene, needed);
        f("must_reward", &AncientStage::must_reward, needed);
    }
};

struct ExpeditionRules {
    static constexpr auto table = "expedition_general";

    int expedition_time = 1; // free resets a day
    int soldier_num = 0;     // with which he sets out
    int soldier_unit_price = 1;
    int vip_refrsh_price = 100;         // diamonds for a reset that VIP gives
    std::vector<Items> surprises;       // some of them lie in each chest of the expedition
    std::vector<std::int64_t> sections; // the powers from which chests hold more

    static void fields(auto& f)
    {
        f("expedition_time", &ExpeditionRules::expedition_time, needed);
        f("soldier_num", &ExpeditionRules::soldier_num, needed);
        f("soldier_unit_price", &ExpeditionRules::soldier_unit_price, needed);
        f("vip_refrsh_price", &ExpeditionRules::vip_refrsh_price, needed);
        f("surprises", &ExpeditionRules::surprises, needed);
        f("sections", &ExpeditionRules::sections, needed);
    }
};
const ExpeditionRules& expeditionRules(Tables& tables);

// ---- On the wire

struct ExpeditionRival : PlayerPicture {
    int lv = 1;

    static void fields(auto& f)
    {
        PlayerPicture::fields(f);
        f("lv", &ExpeditionRival::lv);
    }
};

struct ExpeditionInfo {
    int pass = 0, open_box = 0;
    int num = 0;                         // resets used today
    std::optional<std::int64_t> ed_gold; // what he has in coins; told nowhere else
    std::map<int, ExpeditionRival> npc_list;
    int section_id = 1;

    TrailProgress progress() const { return {pass, open_box == 1}; }

    static void fields(auto& f)
    {
        f("pass", &ExpeditionInfo::pass, within(0, stagesOfATrail));
        f("open_box", &ExpeditionInfo::open_box);
        f("num", &ExpeditionInfo::num, within(0, 1000));
        f("ed_gold", &ExpeditionInfo::ed_gold, within(0, mostOfAnything));
        f("npc_list", &ExpeditionInfo::npc_list);
        f("section_id", &ExpeditionInfo::section_id);
    }
};

struct AncientInfo {
    static constexpr int received = 2;

    int pass = 0;
    std::map<int, int> open_box;          // states by stage
    std::int64_t residue = 0;             // seconds until these ruins sink again
    std::map<int, std::string> pass_info; // who came how far
    int soldier_num = 0;
    Value hero_list; // the heroes' states

    TrailProgress progress() const
    {
        const auto last = open_box.find(pass);
        return {pass, last != open_box.end() && last->second == received};
    }

    static void fields(auto& f)
    {
        f("pass", &AncientInfo::pass, within(0, stagesOfATrail));
        f("open_box", &AncientInfo::open_box);
        f("residue", &AncientInfo::residue, within(0, 366 * 86400));
        f("pass_info", &AncientInfo::pass_info);
        f("soldier_num", &AncientInfo::soldier_num, within(0, 1'000'000));
        f("hero_list", &AncientInfo::hero_list);
    }
};

struct ExpeditionChest {
    int index = 1;
    static void fields(auto& f) { f("index", &ExpeditionChest::index, needed); }
};

inline constexpr ShopWire expeditionShop{.shop = "EXPEDITIONSTORE",
                                         .view = "AttackExpeditionAction.viewShop",
                                         .buy = "AttackExpeditionAction.buyItem",
                                         .refresh = "AttackExpeditionAction.resetShop"};

// ---- Resets

// How many there are in a day, free and for diamonds, with the VIP level that is in force.
int resetsADay(Ledger& me);
// The price of one more reset after so many today.
Items resetPrice(Tables& tables, int used);
// The VIP level that would give one more after them, if any.
std::optional<int> levelWithMoreResets(Tables& tables, int used);

}
