#pragma once

#include "core/bindable_array.h"
#include "core/observable.h"
#include "session/rules/ledger.h"

namespace vq
{

// A kind of affair that the court sees to, from "1".
struct InteriorKind {
    static constexpr auto table = "task_time";
    static constexpr int precious = 4; // from this quality on, a redraw asks first

    Items items;
    int quality = 1; // 1 white, 2 green, 3 blue, 4 violet, 5 orange
    int lord_lv = 1; // the level from which on it comes, until a lord is high enough for richer ones

    static void fields(auto& f)
    {
        f("items", &InteriorKind::items, needed);
        f("quality", &InteriorKind::quality, needed);
        f("lord_lv", &InteriorKind::lord_lv);
    }
};

// How affairs are dealt out. Its one row is "rule".
struct InteriorRule {
    static constexpr auto table = "task_time_rule";

    std::string task_name;               // the key of a name begins with this
    int task_num = 0;                    // so many at a time
    int names = 0;                       // from 1
    std::vector<std::int64_t> task_time; // seconds that one takes, by quality
    std::vector<std::size_t> task_odds;  // of being drawn, by quality
    std::int64_t refresh_time = 0;       // seconds until new ones come by themselves
    int refresh_cost = 0;
    int refresh_limit = 0; // paid redraws a day

    static void fields(auto& f)
    {
        f("task_name", &InteriorRule::task_name, needed);
        f("task_num", &InteriorRule::task_num, needed);
        f("names", &InteriorRule::names, needed);
        f("task_time", &InteriorRule::task_time, needed);
        f("task_odds", &InteriorRule::task_odds, needed);
        f("refresh_time", &InteriorRule::refresh_time, needed);
        f("refresh_cost", &InteriorRule::refresh_cost, needed);
        f("refresh_limit", &InteriorRule::refresh_limit, needed);
    }
};
const InteriorRule& interiorRule(Ledger& me);

// One affair on the player's list.
struct InteriorTask {
    enum class Step { open, started, claimed };

    int id = 0; // of its kind
    std::string name;
    Step fn = Step::open;
    std::int64_t l_t = 0; // how long it takes
    std::int64_t e_t = 0; // when it ends, once it is started

    static void fields(auto& f)
    {
        f("id", &InteriorTask::id);
        f("name", &InteriorTask::name);
        f("fn", &InteriorTask::fn);
        f("l_t", &InteriorTask::l_t, within(0, 1'000'000'000));
        f("e_t", &InteriorTask::e_t);
    }
};
// One that the table lacks is plain and brings nothing.
const InteriorKind& kindOf(Ledger& me, const InteriorTask& task);

struct Interior {
    static constexpr auto block = "interior";

    BindableArray<InteriorTask> interior; // by `idu`
    std::int64_t last_time = 0;           // seconds until the next redraw, as of the answer
    Observable<int> refresh{0};           // paid ones so far

    // The one that was started; empty when there is none.
    std::string running() const;

    static void fields(auto& f)
    {
        f("interior", &Interior::interior);
        f("last_time", &Interior::last_time, apart);
        f("refresh", &Interior::refresh, apart);
    }
};

struct RefreshInterior {
    enum class Kind { look = 1, redraw };
    Kind type = Kind::look;
    static void fields(auto& f) { f("type", &RefreshInterior::type, needed); }
};
struct InteriorId {
    std::string idu;
    static void fields(auto& f) { f("idu", &InteriorId::idu, needed); }
};

// What it costs to skip so many seconds. Unlike the city's price, each tier counts for itself, and the last minute is
// free.
std::int64_t interiorDiamonds(Ledger& me, std::int64_t seconds);

void acceptInterior(Ledger& me, const InteriorId& of);
void speedInterior(Ledger& me, const InteriorId& of);
void claimInterior(Ledger& me, const InteriorId& of);

}
