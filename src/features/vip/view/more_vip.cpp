/*
 * Looks up an item's daily limit at the player's VIP level and, if there is one, asks him to
 * confirm a visit to the "more_vip" route.
 */
#include "vip/view/more_vip.h"

#include "lord/rules/growth.h"
#include "ui/windows/message_box.h"
#include "vip/rules/vip.h"

namespace vq
{

bool offerMoreVip(Game& game, const std::string& item)
{
    const ActorInfo& player = game.user.actorInfo;
    const int level = player.user_info.vip_lv;
    const auto allowance = dailyLimit(game.device.tables.get<DailyOffer>(), item, level);
    if (!allowance)
        return false;
    // Time helps only while none is running and the level's limit, say 5, exceeds the 3 that
    // `special` holds.
    const bool timeHelps = !checkVipEnabled(game.books) && *allowance > player.special.get(item);
    const bool canRise = timeHelps || level < getMaxVipLv(game.device.tables);
    askToConfirm(
        game,
        {.text = timeHelps ? "VIP_tips5" : "VIP_tips6", .type = canRise ? MsgBoxType::eQuery : MsgBoxType::eConfirm},
        game, [&game] { game.routes.goTo("more_vip"); });
    return true;
}

}
