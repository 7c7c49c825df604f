/*
 * Keeps the served meal in step with the clock. followTime publishes the current meal and sets a
 * call for the end of that span, which runs it again; login starts this chain.
 */
#include "welfare/model/feast_mgr.h"

#include "core/days.h"
#include "game/call_at.h"
#include "game/plot_event.h"
#include "setting/model/push_notices.h"

namespace vq
{

FeastMgr::FeastMgr(Game& its) : ModuleBase(its)
{
    keep(times);
    keep(had);
    game.events.addTaskListener(*this, PlotEvent::NewDay, [this](const TaskEvent&) {
        // Empties the marks of the day before, so both meals can be eaten again.
        game.books.change([](Ledger& me) { me.mine<FeastMeals>().updateTo({}); });
    });
    game.get<PushNoticeHelp>().follow(PnId::POWER_FEAST, [this] {
        std::vector<Notice> notices;
        if (times.known() && game.unlocks.whyLocked("POWERGIVING").empty())
            for (const std::int64_t begins : {times.s1, times.s2}) {
                // At 13:00, a meal of 12:00 is announced for tomorrow and one of 18:00 for today.
                const bool isPast = begins < game.books.now();
                notices.push_back({.tag = static_cast<int>(notices.size()) + 1,
                                   .time = static_cast<double>(begins + (isPast ? secondsADay : 0))});
            }
        return notices;
    });
}

void FeastMgr::onLogin(const LoginBlocks&, Hold)
{
    followTime();
    game.get<PushNoticeHelp>().push(PnId::POWER_FEAST);
}

void FeastMgr::followTime()
{
    const FeastHour now = hour();
    served = now.meal;
    callAt(game, untilNext_, static_cast<double>(now.until), [this] { followTime(); });
}

}
