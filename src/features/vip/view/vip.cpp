/*
 * Registers the VIP manager and the `svipLevel` fact that reads it, then calls the registrations
 * of the four parts.
 */
#include "vip/view/vip.h"

#include "vip/model/vip_mgr.h"

namespace vq
{

void registerVip(Features& features)
{
    features.manager<VipMgr>(true);
    features.fact(Fact::svipLevel, [](Game& game, const std::string&) { return game.get<VipMgr>().vip.svip_lv.get(); });
    registerVipLevels(features);
    registerVipGifts(features);
    registerVipItems(features);
    registerVipNews(features);
}

}
