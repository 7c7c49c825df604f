/*
 * Asks for the suits at sign-in only where the configuration has them on, and opens a suit's
 * details only if the "big_package" route lets it.
 */
#include "wardrobe/model/suit_mgr.h"

namespace vq
{

SuitMgr::SuitMgr(Game& its) : MgrBase(its, "app.Mgr.SuitMgr")
{
    keepLater(suits);
}

void SuitMgr::onLogin(const LoginBlocks&, Hold ready)
{
    // The callback does nothing but keep a copy of `ready` for as long as it lives.
    if (game.device.config.OPEN_LORD_SUIT)
        loginCallback_({}, *this, [ready](auto&) {});
}

void SuitMgr::openDetailView(const std::string& suit)
{
    if (game.routes.goTo("big_package"))
        openView(detailView, suit);
}

}
