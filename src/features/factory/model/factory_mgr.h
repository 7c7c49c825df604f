#pragma once

#include "factory/rules/factory.h"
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
    const ServerAction<NoParams> updateData;
    const ServerAction<SendGifts> sentGiftTo;
    const ServerAction<NoParams, GiftFound> getGift;
    const ServerAction<OfCombination> compositionDiamond;
    const ServerAction<NoParams, OfCombination> getCompositionDiamond;

    void onLogin(const LoginBlocks& blocks, Hold ready) override;
};

}
