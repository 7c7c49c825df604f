#include "lord/model/stamina_mgr.h"

#include "bag/rules/trades.h"
#include "game/plot_event.h"
#include "lord/model/lord_mgr.h"
#include "vip/rules/vip.h"

namespace vq
{

StaminaMgr::StaminaMgr(Game& its)
    : ModuleBase(its),
      // A refusal may mean that stamina has come back since the last answer and leaves less room.
      addLordStamina(*this, {.says = "lord_refreshed",
                             .refused =
                                 [this](auto&, auto& reply) {
                                     showRefusal(game, reply.msg);
                                     refreshLordStamina_();
                                 }}),
      lord_(game.get<UserLordMgr>().lord)
{
}

void StaminaMgr::onLogin(const LoginBlocks&, Hold)
{
    endTies();
    lord_.power.bind(*this, [this](int) { waitForMore(); });
    game.events.addTaskListener(*this, PlotEvent::NewDay,
                                [this](const TaskEvent&) { game.books.change([](Ledger& me) { endLordDay(me); }); });
}

// It comes back on the server, which is asked one period after each change for as long as there is room.
void StaminaMgr::waitForMore()
{
    constexpr auto timer = "LORD_STAMINA";
    const StaminaRule& rule = staminaRule(game.device.tables);
    if (lord_.power > rule.power_restore)
        return game.timers.stop(timer);
    game.timers.start(*this, timer, Timers::forever, rule.time, [this](const TimerEvent&) { refreshLordStamina_(); });
}

bool StaminaMgr::isPowerEnough(std::int64_t wanted) const
{
    return wanted <= lord_.power;
}

std::int64_t StaminaMgr::mostToEat(std::int64_t held, std::int64_t each) const
{
    return mostToUse(held, each, staminaRule(game.device.tables).power_max - lord_.power);
}

int StaminaMgr::potionsLeft() const
{
    const int inShop = static_cast<int>(mostToBuy(game.books, staminaPotion));
    return std::max(0, std::min(vipEffects(game.books).power_time - lord_.use_power_potion, inShop));
}

}
