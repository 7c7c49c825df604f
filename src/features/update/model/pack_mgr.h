#pragma once

#include "game/server_action.h"
#include "update/model/large_pack.h"
#include "update/rules/actions.h"

namespace vq
{

// Offers the large pack on the main screen, until the player has all of it and the thanks for it.
class PackMgr final : public MgrBase
{
public:
    static constexpr const char* key = "packMgr";
    explicit PackMgr(Game& its);

    static constexpr const char* window = "app.View.BigPackage.BigPackageMainView";
    static constexpr int unlockLevel = 8; // of the lord, from which he may load it

    const Request<action::takePackReward> getReward;

    // All of it is here, and the thanks are not yet taken.
    bool rewardWaits() const;

    void onLogin(const LoginBlocks& blocks, Hold ready) override;

private:
    void offer();
};

}
