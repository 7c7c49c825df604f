/*
 * Ties a sign to the player's VIP level and time.
 */
#include "vip/view/own_sign.h"

#include "vip/model/vip_mgr.h"

namespace vq
{

VipSign& showOwnVip(Game& game, VipSign& sign)
{
    game.user.actorInfo.user_info.vip_lv.bind(sign, [&sign](int level) { sign.setVip(level); });
    // The new value itself is ignored: `checkVipEnabled` decides whether the sign is gray.
    game.get<VipMgr>().vip.until.bind(sign,
                                      [&game, &sign](std::int64_t) { sign.setGray(!checkVipEnabled(game.books)); });
    sign.onClick([&game](const Touch&) { game.routes.goTo("vip_entry"); });
    return sign;
}

}
