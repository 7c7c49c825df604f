/*
 * Fills the lord from the login's blocks, then keeps combat power and stamina current as their
 * blocks arrive.
 */
#include "lord/model/lord_mgr.h"

namespace vq
{

UserLordMgr::UserLordMgr(Game& its) : MgrBase(its, "app.lord.UserLordMgr")
{
    game.network.onBlock(*this, "lord_sword", [this](const Value& sword, double) { lord.sword = sword; });
    game.network.onBlock(*this, "stamina", [this](const Value& stamina, double) { lord.power = stamina; });
}

void UserLordMgr::onLogin(const LoginBlocks& blocks, Hold)
{
    blocks.read(lord);
    // Held weakly, as the language may ask after the manager is gone.
    game.device.language.setLordName([name = Weak<UserLordMgr>(this)] { return name ? name->getLordName() : ""; });
}

}
