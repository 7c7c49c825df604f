#pragma once

#include "factory/rules/actions.h"
#include "game/server_action.h"

namespace vq
{

// An event: gifts were sent to friends.
inline constexpr const char* giftsSent = "FACTORY_GIFTS_SENT";

// The diamond factory with its parts, the gifts that wait there, and the friends who can be sent some.
class DiamondFactoryMgr final : public MgrBase
{
public:
    static constexpr const char* key = "DiamondFactoryMgr";
    static constexpr const char *factoryView = "app.city.view.DiamondFactory",
                                *sendView = "app.city.view.DiamondSendGiftView";
    explicit DiamondFactoryMgr(Game& its);

    Factory factory;
    const Request<action::viewFactory> updateData{*this, {.silent = true}};
    const Request<action::sendGifts> sentGiftTo;
    const Request<action::collectGift> getGift;
    const Request<action::combineParts> compositionDiamond{*this};
    const Request<action::takeDiamonds> getCompositionDiamond;

    void onLogin(const LoginBlocks& blocks, Hold ready) override;
};

}
