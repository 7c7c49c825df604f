#pragma once

#include "game/server_action.h"
#include "welfare/rules/actions.h"

namespace vq
{

// The lord's two meals a day. It hears by itself when one begins and ends.
class FeastMgr final : public ModuleBase
{
public:
    static constexpr const char* key = "FeastMgr";
    explicit FeastMgr(Game& its);

    FeastTimes times;
    FeastMeals had;
    Observable<int> served{0}; // the meal that is on the table now

    FeastHour hour() const { return feastAt(times, game.books.now()); }
    // Whether he may sit down.
    bool dailyPowerRedDot() const { return served > 0 && !had.contains(served); }
    const Request<action::eatFeast> getDailyStamina{*this, {.says = "POWERGIVING_tips1"}};

    void onLogin(const LoginBlocks& blocks, Hold ready) override;

private:
    void followTime();

    Owner untilNext_;
};

}
