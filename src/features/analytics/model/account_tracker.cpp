/*
 * Passes the player's account to the tracking at login and on return to the foreground, and the
 * level alone when it changes in between.
 */
#include "analytics/model/account_tracker.h"

#include "game/game.h"
#include "game/plot_event.h"
#include "lord/model/lord_mgr.h"

namespace vq
{

void AccountTracker::init()
{
    game.events.addTaskListener(*this, PlotEvent::EnterForeground, [this](const TaskEvent&) { tellAccount(); });
    game.get<UserLordMgr>().lord.lv.bind(*this, [this](int level) {
        // Nothing is told until tellAccount has set level_. From 7 to 8, exchange stores 8 and
        // returns 7, so 8 is told once.
        if (level_ > 0 && level != std::exchange(level_, level))
            game.tracking.setLevel(level);
    });
}

void AccountTracker::onLogin(const LoginBlocks&, Hold)
{
    // What the way in needs is known now. Only the telemetry wants to know more.
    game.device.usage.logFileInfo(!game.tracking.userAction.empty());
    tellAccount();
}

void AccountTracker::tellAccount()
{
    const UserLordMgr& lord = game.get<UserLordMgr>();
    level_ = lord.getLordLv();
    game.tracking.setAccount(game.user.uid(), lord.getLordName(), level_, game.user.actorInfo.w);
}

}
