#pragma once

#include "game/server_action.h"
#include "wardrobe/rules/suits.h"

namespace vq
{

// The player's collection of suits.
class SuitMgr final : public MgrBase
{
public:
    static constexpr const char* key = "SuitMgr";
    static constexpr const char* detailView = "app.View.Suit.SuitDetailView";
    explicit SuitMgr(Game& its);

    Pokedex suits;

    void openDetailView(const std::string& suit);

    // Each window asks for the collection anew.
    const ServerAction<NoParams> openViewHandle;
    const ServerAction<ActivatePart> activeHandle;

    void onLogin(const LoginBlocks& blocks, Hold ready) override;

private:
    const ServerAction<NoParams> loginCallback_;
};

}
