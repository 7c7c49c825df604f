#pragma once

#include "city/rules/city.h"
#include "city/rules/job.h"
#include "session/rules/agreed.h"

// What the client sends about the city and what it gets back, as both sides read it.

namespace vq
{

struct AtSlot {
    int build_idu = 0;
    static void fields(auto& f) { f("build_idu", &AtSlot::build_idu, needed); }
};

// What many requests name: a building, and with `type` what is to be done there.
struct SlotAndType {
    int build_idu = 0;
    std::optional<int> type;
    static void fields(auto& f) { f("build_idu", &SlotAndType::build_idu, needed), f("type", &SlotAndType::type); }
};
inline constexpr int forDiamonds = 1;   // the `type` of an order for soldiers that is carried out at once
inline constexpr int upgradeAtOnce = 3; // the `type` of upgradeNow that buys the whole next level
inline constexpr int viewProduction = 2, viewBuffs = 3;

struct NewBuilding {
    std::string build_id;
    int index = 0;
    int queue = 1;
    int quick = 0;

    static void fields(auto& f)
    {
        f("build_id", &NewBuilding::build_id, needed);
        f("index", &NewBuilding::index, needed);
        f("queue", &NewBuilding::queue);
        f("quick", &NewBuilding::quick);
    }
};

struct UpgradeBuilding {
    int build_idu = 0;
    int queue = 1;
    static void fields(auto& f)
    {
        f("build_idu", &UpgradeBuilding::build_idu, needed), f("queue", &UpgradeBuilding::queue);
    }
};

struct FreeBuild {
    int queue = 1;
    static void fields(auto& f) { f("queue", &FreeBuild::queue); }
};

struct MoveBuilding {
    int build_idu = 0;
    int index = 0;
    static void fields(auto& f)
    {
        f("build_idu", &MoveBuilding::build_idu, needed), f("index", &MoveBuilding::index, needed);
    }
};

struct Harvest {
    std::vector<int> build_list;
    static void fields(auto& f) { f("build_list", &Harvest::build_list, needed); }
};

struct BuyQueue {
    int id = 1;
    static void fields(auto& f) { f("id", &BuyQueue::id, needed); }
};

struct TrainSoldier {
    int build_idu = 0;
    std::string soldier_id;
    int num_soldier = 0;
    int quick = 0;

    static void fields(auto& f)
    {
        f("build_idu", &TrainSoldier::build_idu, needed);
        f("soldier_id", &TrainSoldier::soldier_id, needed);
        f("num_soldier", &TrainSoldier::num_soldier, needed);
        f("quick", &TrainSoldier::quick);
    }
};

struct CureSoldier {
    int build_idu = 0;
    Items cure_json;
    int type = 0;

    static void fields(auto& f)
    {
        f("build_idu", &CureSoldier::build_idu, needed);
        f("cure_json", &CureSoldier::cure_json, needed);
        f("type", &CureSoldier::type);
    }
};

struct UpgradeSoldier {
    int build_idu = 0;
    std::string soldier_id;
    std::optional<int> type;

    static void fields(auto& f)
    {
        f("build_idu", &UpgradeSoldier::build_idu, needed);
        f("soldier_id", &UpgradeSoldier::soldier_id, needed);
        f("type", &UpgradeSoldier::type);
    }
};

struct FireSoldier {
    std::string soldier_id;
    int num_soldier = 0;
    std::optional<int> type; // 1 for wounded ones

    static void fields(auto& f)
    {
        f("soldier_id", &FireSoldier::soldier_id, needed);
        f("num_soldier", &FireSoldier::num_soldier, needed);
        f("type", &FireSoldier::type);
    }
};

struct StudyTech {
    int build_idu = 0;
    std::string tech_id;
    static void fields(auto& f)
    {
        f("build_idu", &StudyTech::build_idu, needed), f("tech_id", &StudyTech::tech_id, needed);
    }
};

// An item for the city: a buff, or a speed-up for the job whose JobKind is `type`. What he lacks is bought.
struct UseOnCity {
    static constexpr int buff = 4;

    std::string item_id;
    int type = buff;
    std::optional<std::int64_t> num_item;
    std::optional<int> build_idu, queue;

    static void fields(auto& f)
    {
        f("item_id", &UseOnCity::item_id, needed);
        f("type", &UseOnCity::type);
        f("num_item", &UseOnCity::num_item);
        f("build_idu", &UseOnCity::build_idu);
        f("queue", &UseOnCity::queue);
    }
};

struct PourExp {
    std::string hero_idu;
    std::int64_t cost = 0;
    static void fields(auto& f) { f("hero_idu", &PourExp::hero_idu, needed), f("cost", &PourExp::cost, needed); }
};

struct Evaluation {
    int type = 0;
    std::string ver;
    static void fields(auto& f) { f("type", &Evaluation::type, needed), f("ver", &Evaluation::ver); }
};

// A building that the builders have begun with, and the times of their work.
struct BuildingSite {
    int build_idu = 0;
    std::string build_id;
    int build_lv = 1;
    std::optional<std::int64_t> start_time, time;

    static void fields(auto& f)
    {
        f("build_idu", &BuildingSite::build_idu), f("build_id", &BuildingSite::build_id);
        f("build_lv", &BuildingSite::build_lv);
        f("start_time", &BuildingSite::start_time), f("time", &BuildingSite::time, orZero);
    }
};

// The buff of an item after its use, and how many of the item are left.
struct BuffGained : Gain {
    std::string item_id;
    std::int64_t item_num = 0;
    static void fields(auto& f)
    {
        Gain::fields(f), f("item_id", &BuffGained::item_id), f("item_num", &BuffGained::item_num);
    }
};

// When something ends that was started or sped up.
struct Scheduled {
    std::optional<std::int64_t> end_time;
    std::optional<BuildingSite> building;
    std::optional<BuffGained> gain;

    static void fields(auto& f)
    {
        f("end_time", &Scheduled::end_time, orZero), f("building", &Scheduled::building), f("gain", &Scheduled::gain);
    }
};

struct Dismissed {
    std::optional<std::int64_t> curetime_cd; // seconds that the running cure still takes
    static void fields(auto& f) { f("curetime_cd", &Dismissed::curetime_cd); }
};

// A buff item that the player holds, or whose buff runs.
struct ListedGain : Gain {
    std::int64_t num = 0;
    static void fields(auto& f) { Gain::fields(f), f("num", &ListedGain::num); }
};

// What the castle's two windows are told: for viewProduction the amounts a second by letter, for viewBuffs the list.
struct CastleReport {
    int type = 0;
    int build_idu = castleSlot;
    std::optional<std::map<std::string, double>> vip_buff, tech_add;
    std::optional<std::map<std::string, ListedGain>> gain_list;

    static void fields(auto& f)
    {
        f("type", &CastleReport::type), f("build_idu", &CastleReport::build_idu);
        f("vip_buff", &CastleReport::vip_buff), f("tech_add", &CastleReport::tech_add);
        f("gain_list", &CastleReport::gain_list);
    }
};

struct PoolReport {
    double produce = 0;
    Value hero_list; // those who can drink from it

    static void fields(auto& f)
    {
        f("produce", &PoolReport::produce);
        f("hero_list", &PoolReport::hero_list, unread);
    }
};
struct Poured {
    double left = 0;
    static void fields(auto& f) { f("left", &Poured::left); }
};

using Properties = std::map<std::string, double>;
struct SoldierAddition {
    Properties property;
    static void fields(auto& f) { f("property", &SoldierAddition::property); }
};
using SoldierAdditions = std::map<std::string, SoldierAddition>;

}
