#include "wardrobe/model/suit_mgr.h"

#include "lord/model/stronger.h"

namespace vq
{

SuitMgr::SuitMgr(Game& its)
    : MgrBase(its, "app.Mgr.SuitMgr"), openViewHandle(*this, "LordAction.PokedexView", {.loads = Pokedex::block}),
      activeHandle(*this, "LordAction.activePokedex", {.rule = by(activatePart)}),
      loginCallback_(*this, "CombienAction.run", {.loads = Pokedex::block})
{
    keepLater(suits);
}

void SuitMgr::onLogin(const LoginBlocks&, Hold ready)
{
    if (game.device.config.OPEN_LORD_SUIT)
        loginCallback_({}, *this, [ready](auto&) {});
}

void SuitMgr::openDetailView(const std::string& suit)
{
    if (game.routes.goTo("big_package"))
        openView(detailView, suit);
}

}
