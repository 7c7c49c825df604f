/*
 * Holds the player's suits and the requests that load them at sign-in, fetch them for a window and
 * activate a part; `loginCallback_` is private because `onLogin` alone sends it.
 */
#pragma once

#include "game/server_action.h"
#include "wardrobe/rules/actions.h"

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
    const Request<action::viewSuits> openViewHandle{*this};
    const Request<action::activatePart> activeHandle{*this};

    void onLogin(const LoginBlocks& blocks, Hold ready) override;

private:
    const Request<action::loadSuits> loginCallback_{*this};
};

}
