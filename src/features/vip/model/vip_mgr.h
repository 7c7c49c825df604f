#pragma once

#include "bag/rules/requests.h"
#include "game/server_action.h"
#include "vip/rules/vip.h"

namespace vq
{

// The player's VIP time and points.
class VipMgr final : public MgrBase
{
public:
    static constexpr const char* key = "vipMgr";
    explicit VipMgr(Game& its);

    Vip vip;

    // Each uses one piece of an item.
    const ServerAction<UseVipItem, VipStanding> activateVip, addVipPoint;
    // Ask anew for his VIP time and for his SVIP level.
    const ServerAction<NoParams, VipTime> initVip;
    const ServerAction<NoParams, SvipStanding> initSVip;

    void onLogin(const LoginBlocks& blocks, Hold ready) override;
};

}
