#include "lord/model/lord_mgr.h"

namespace vq
{

UserLordMgr::UserLordMgr(Game& its)
    : MgrBase(its, "app.lord.UserLordMgr"),
      lvUp(*this, "LordAction.lvUp",
           {.rule = [](Ledger& me, auto& books, auto&) { readBooks(me, books); }, .says = "bag_used"}),
      addLordStamina(*this, "LordAction.addLordStamina",
                     {.rule = [](Ledger& me, auto& food, auto&) { takeStamina(me, food); }, .says = "bag_used"})
{
    keep(lord);
    game.network.onBlock(*this, "lord_sword",
                         [this](const Value& sword, double) { lord.sword = readWire<std::int64_t>(sword); });
    game.network.onBlock(*this, "stamina",
                         [this](const Value& stamina, double) { lord.power = readWire<int>(stamina); });
}

void UserLordMgr::onLogin(const LoginBlocks&, Hold)
{
    game.device.language.setLordName([name = Weak<UserLordMgr>(this)] { return name ? name->getLordName() : ""; });
}

std::int64_t UserLordMgr::mostToEat(std::int64_t held, std::int64_t each) const
{
    return mostToUse(held, each, game.device.tables.get<StaminaRule>().at("PW").power_max - lord.power);
}

}
