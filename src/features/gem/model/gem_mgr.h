#pragma once

#include "game/server_action.h"
#include "gem/rules/actions.h"

namespace vq
{

// What the player can have the jeweller do. Gems lie in the bag and in the lord's pieces, so it keeps nothing itself.
class GemMgr final : public MgrBase
{
public:
    static constexpr const char* key = "GemMgr";
    explicit GemMgr(Game& its);

    // On the game's event bus when gems were bought or composed, with the `view` in which that was done.
    static constexpr auto GEM_BUY_SUCCESS = "GEM_BUY_SUCCESS";

    const Request<action::setGem> gemInsertView;
    const Request<action::composeGem> composeGem;
    const Request<action::forgeGem> forgeGem;

    // The request to forge one of his pieces once, or until it has a level.
    ForgeGem orderFor(const std::string& idu, std::optional<int> level = {}) const;

private:
    void socketsChanged(const char* sound);
};

}
