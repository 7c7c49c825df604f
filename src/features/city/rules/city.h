#pragma once

#include "core/bindable_array.h"
#include "core/observable.h"
#include "core/record.h"

// The home city as it is kept and sent. All times are server times in seconds.

namespace vq
{

struct Building {
    std::string build_id; // its kind, "B1" is the castle
    Observable<int> build_lv{1};

    static void fields(auto& f)
    {
        f("build_id", &Building::build_id, needed);
        f("build_lv", &Building::build_lv);
    }
};

// One pair of builders. It is idle while its start is its end.
struct BuildQueue {
    std::int64_t start_time = 0;
    std::int64_t time = 0; // the end of the work

    static void fields(auto& f)
    {
        f("start_time", &BuildQueue::start_time);
        f("time", &BuildQueue::time);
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

    BindableArray<Building> building_list; // by the number of the ground they stand on; "1" is the castle's
    BindableArray<BuildQueue> queue;
    int move_need = 0; // diamonds for moving a building to other ground
    Forging forging;

    static void fields(auto& f)
    {
        f("building_list", &City::building_list);
        f("queue", &City::queue);
        f("move_need", &City::move_need);
        f("forging", &City::forging);
    }
};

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
        f("lv", &Soldiers::lv);
        f("sum", &Soldiers::sum);
        f("curnum", &Soldiers::curnum);
        f("wnum", &Soldiers::wnum);
    }
};

struct SoldierList : BindableArray<Soldiers> {
    static constexpr auto block = "soldier_list";
};

struct Technologies {
    static constexpr auto block = "techView";

    BindableArray<int> tech; // the level by id

    static void fields(auto& f) { f("tech", &Technologies::tech); }
};

}
