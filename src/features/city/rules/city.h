#pragma once

#include "core/bindable_array.h"
#include "core/observable.h"
#include "core/record.h"

// The home city as it is kept and sent. All times are server times in seconds.
//
// Nothing here changes when a job's time is up: a building, a study or a kind of soldiers stands at its target level
// from the start, and the job's end says from when that counts. Read levels and jobs through Town (town.h).

namespace vq
{

namespace BuildId
{
inline constexpr const char* castle = "B1";
inline constexpr const char* wall = "B2";
inline constexpr const char* diamondFactory = "B12";
inline constexpr const char* watchTower = "B13";
inline constexpr const char* warChariot = "B14";
inline constexpr const char* tavern = "B15";
inline constexpr const char* expPool = "B16";
inline constexpr const char* hospital = "B17";
inline constexpr const char* embassy = "B18";
inline constexpr const char* institute = "B19";
inline constexpr const char* warehouse = "B20";
inline constexpr const char* fairyTower = "B21";
inline constexpr const char* forge = "B22";
inline constexpr const char* trainingGround = "B23";
}
inline constexpr std::array BARRACK_BUILD{"B7", "B8", "B9", "B10"};
// Where a troop type is trained, counted from 1. Pikemen share the footmen's.
constexpr const char* barracksFor(int type)
{
    return BARRACK_BUILD[std::size_t(type - 1) % BARRACK_BUILD.size()];
}
inline constexpr std::array resourceLetters{"G", "W", "S", "I", "R"};
inline constexpr int castleSlot = 1;
inline constexpr Range headCount = within(0, 10'000'000);

// A batch of recruits, from the order until they are fetched.
struct Recruits {
    std::string soldier_id;
    int num = 0;
    std::int64_t time = 0; // its end
    std::int64_t total_time = 0;

    static void fields(auto& f)
    {
        f("soldier_id", &Recruits::soldier_id, needed, orZero);
        f("num", &Recruits::num, headCount);
        f("time", &Recruits::time);
        f("total_time", &Recruits::total_time);
    }
};

struct SoldierUpgrade {
    std::string id;
    std::int64_t end_time = 0;
    std::int64_t need_time = 0;

    static void fields(auto& f)
    {
        f("id", &SoldierUpgrade::id);
        f("end_time", &SoldierUpgrade::end_time);
        f("need_time", &SoldierUpgrade::need_time);
    }
};

// How the server tells a producer of the buff that it has.
struct ProductionBuff {
    std::int64_t start_time = 0;
    std::int64_t left_time = 0; // below 0 once it has ended
    double p_speed = 0;
    double h_limit = 0;

    static void fields(auto& f)
    {
        f("start_time", &ProductionBuff::start_time);
        f("left_time", &ProductionBuff::left_time);
        f("p_speed", &ProductionBuff::p_speed);
        f("h_limit", &ProductionBuff::h_limit);
    }
};
struct PassingEffects {
    std::optional<ProductionBuff> buff;
    static void fields(auto& f) { f("buff", &PassingEffects::buff); }
};

struct Building {
    std::string build_id; // its kind, "B1" is the castle
    int build_lv = 1;
    std::int64_t start_time = 0;          // producer: since when it fills
    std::optional<PassingEffects> effect; // producer: only in the server's answer; kept in CityBuffs
    std::optional<Recruits> train;        // barracks
    std::optional<std::int64_t> curetime; // hospital: the end of a cure, until the healed are fetched
    std::optional<std::string> tech_id;   // institute: the last study, its level and its end
    std::optional<int> tech_lv;
    std::optional<std::int64_t> end_time;
    std::optional<std::int64_t> s_t_p; // experience pool: when it was last measured, and what it held
    std::optional<double> left;
    std::optional<SoldierUpgrade> s_lvup; // training ground: the last upgrade

    static void fields(auto& f)
    {
        f("build_id", &Building::build_id, needed, orZero);
        f("build_lv", &Building::build_lv, within(1, 999));
        f("start_time", &Building::start_time);
        f("effect", &Building::effect, apart);
        f("train", &Building::train);
        f("curetime", &Building::curetime, orZero);
        f("tech_id", &Building::tech_id, orZero);
        f("tech_lv", &Building::tech_lv);
        f("end_time", &Building::end_time);
        f("s_t_p", &Building::s_t_p, apart, orZero);
        f("left", &Building::left, apart);
        f("s_lvup", &Building::s_lvup);
    }
};

// One crew of builders. It is idle once its `time` has come.
struct BuildQueue {
    int build_idu = 0;
    std::int64_t start_time = 0;
    std::int64_t time = 0;                  // the end of the work
    std::optional<std::int64_t> queue_time; // until when a hired crew stays

    static void fields(auto& f)
    {
        f("build_idu", &BuildQueue::build_idu);
        f("start_time", &BuildQueue::start_time);
        f("time", &BuildQueue::time);
        f("queue_time", &BuildQueue::queue_time);
    }
};

// The rest that the forge needs after a piece was strengthened.
struct Forging {
    std::int64_t end_time = 0;
    int clean = 0;

    static void fields(auto& f)
    {
        f("end_time", &Forging::end_time);
        f("clean", &Forging::clean);
    }
};

struct City {
    static constexpr auto block = "maincity";
    static constexpr auto lasts = "building_list";

    BindableArray<Building, int> building_list; // by the slot they stand on
    BindableArray<BuildQueue, int> queue;       // 1, and 2 once it was hired
    int move_need = 0;                          // diamonds for moving a building to another slot
    Forging forging;

    static void fields(auto& f)
    {
        f("building_list", &City::building_list);
        f("queue", &City::queue);
        f("move_need", &City::move_need);
        f("forging", &City::forging, apart);
    }
};

// In the basic information: when the day ends, and with it what the stores can't hold.
inline constexpr auto dayEndField = "next_day_time";

// All soldiers of one kind.
struct Soldiers {
    std::string soldier_id;
    int lv = 1;
    int sum = 0;    // all of them
    int curnum = 0; // fit for battle
    int wnum = 0;   // wounded

    static void fields(auto& f)
    {
        f("soldier_id", &Soldiers::soldier_id, needed);
        f("lv", &Soldiers::lv, within(1, 999));
        f("sum", &Soldiers::sum, headCount);
        f("curnum", &Soldiers::curnum, headCount);
        f("wnum", &Soldiers::wnum, headCount);
    }
};

struct SoldierList : BindableArray<Soldiers> {
    static constexpr auto block = "soldier_list";
    static constexpr auto lasts = ""; // their levels stay when the last of them has fallen
};

struct Technologies {
    static constexpr auto block = "techView";
    static constexpr auto lasts = "tech";

    BindableArray<int> tech; // the level by id

    static void fields(auto& f) { f("tech", &Technologies::tech, within(0, 999)); }
};

// From when to when the buff of an item holds.
struct Gain {
    std::int64_t start_time = 0;
    std::int64_t end_time = 0;

    static void fields(auto& f)
    {
        f("start_time", &Gain::start_time);
        f("end_time", &Gain::end_time);
    }
};

// What makes the city better besides its own research. It is no part of the basic information: the client puts it
// together from what it is told.
struct CityBuffs {
    static constexpr auto block = "cityBuffs";

    BindableArray<Gain> gain_list;    // by item
    BindableArray<double, int> guild; // the guild's rates by TechType; the guild fills them in

    static void fields(auto& f)
    {
        f("gain_list", &CityBuffs::gain_list);
        f("guild", &CityBuffs::guild);
    }
};

}
