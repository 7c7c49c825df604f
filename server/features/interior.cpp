/*
 * Deals each lord a list of affairs by lot and deals it anew when its hour has come or he pays for
 * it. Viewing and accepting first go through catchUp, which calls deal when a redraw is due, and
 * deal fills the list through drawTask. The player's record holds the affairs, while Desk keeps
 * the clock and the running number between requests.
 */
#include "interior/rules/actions.h"

#include "core/days.h"
#include "server/engine/actions.h"
#include "server/engine/chance.h"
#include "server/engine/day.h"
#include "task/rules/measures.h"

namespace vq::server
{

namespace
{

// What no client is told.
struct Desk {
    static constexpr auto block = "interiorDesk";

    // Starts at 0, so a lord's first request deals at once.
    std::int64_t redrawAt = 0;
    std::int64_t day = 0; // on which the paid redraws were counted
    int dealt = 0;        // affairs so far; each gets its number

    static void fields(auto& f)
    {
        f("redrawAt", &Desk::redrawAt);
        f("day", &Desk::day);
        f("dealt", &Desk::dealt);
    }
};

InteriorTask drawTask(Call& call, int name)
{
    const InteriorRule& rule = interiorRule(call);
    // The reference drawn points into task_odds itself, so its distance from the start is the
    // grade; grade 0 stands for quality 1.
    const auto grade = std::size_t(&drawByOdds(rule.task_odds, std::identity()) - rule.task_odds.data());
    int richest = 0;
    std::vector<int> kinds;
    for (const auto& [id, kind] : call.table<InteriorKind>()) {
        if (kind.quality != static_cast<int>(grade) + 1 || kind.lord_lv > call.mine<Lord>().lv ||
            kind.lord_lv < richest)
            continue;
        // Only the highest level within the lord's reach stays: at level 25, kinds of levels 10,
        // 20, 20 and 30 leave the two of 20.
        if (kind.lord_lv > std::exchange(richest, kind.lord_lv))
            kinds.clear();
        kinds.push_back(std::stoi(id));
    }
    return {.id = kinds.at(Call::roll(kinds.size())), .name = std::to_string(name), .l_t = rule.task_time.at(grade)};
}

// The one that was started stays, and no name stands twice.
void deal(Call& call)
{
    const InteriorRule& rule = interiorRule(call);
    Interior& mine = call.mine<Interior>();
    std::map<std::string, InteriorTask> tasks;
    if (const std::string running = mine.running(); !running.empty())
        tasks[running] = mine.interior.get(running);
    std::vector<int> names;
    for (int name = 1; name <= rule.names; ++name)
        if (tasks.empty() || tasks.begin()->second.name != std::to_string(name))
            names.push_back(name);
    while (std::ssize(tasks) < rule.task_num && !names.empty()) {
        std::swap(names[Call::roll(names.size())], names.back());
        // The count only grows, so the id of an affair that was swept away never comes to mean a
        // new one.
        tasks[std::to_string(++call.mine<Desk>().dealt)] = drawTask(call, names.back());
        names.pop_back();
    }
    mine.interior.updateTo(std::move(tasks));
}

// New affairs come at fixed hours of the server's day, midnight among them.
void catchUp(Call& call)
{
    Desk& desk = call.mine<Desk>();
    const auto now = static_cast<double>(call.now());
    if (isNewDay(call, desk.day))
        call.mine<Interior>().refresh = 0;
    if (call.now() < desk.redrawAt)
        return;
    const std::int64_t every = interiorRule(call).refresh_time;
    // With a step of 5 hours, 22:00 would lead to 01:00, so midnight cuts it short.
    desk.redrawAt = std::min(nextDayStart(now), call.now() + every - secondsIntoDay(now) % every);
    deal(call);
}

Interior refresh(Call& call, const RefreshInterior& asked)
{
    catchUp(call);
    Interior& mine = call.mine<Interior>();
    if (asked.type == RefreshInterior::Kind::redraw) {
        requireOpen(call, "IATASK");
        call.require(mine.refresh < interiorRule(call).refresh_limit, "msg_code_1293");
        call.pay({{"D", interiorRule(call).refresh_cost}});
        mine.refresh = mine.refresh + 1;
        deal(call);
    }
    Interior told = mine;
    // Seconds left, set on the copy alone.
    told.last_time = call.mine<Desk>().redrawAt - call.now();
    return told;
}

}

void addInterior(Actions& actions)
{
    actions.keep<Interior>();
    actions.on(action::viewInterior, refresh);
    actions.on(action::acceptInterior, [](Call& call, const InteriorId& of) {
        // An affair whose time has run out is replaced before it could be accepted.
        catchUp(call);
        acceptInterior(call, of);
    });
    actions.on(action::speedInterior);
    actions.on(action::claimInterior);
}

}
