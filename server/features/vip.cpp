#include "vip/rules/vip.h"

#include "bag/rules/requests.h"
#include "server/features/features.h"
#include "session/rules/session.h"

namespace vq::server
{

void addVip(Actions& actions)
{
    actions.keep<Vip>();
    actions.block<VipTime>();
    actions.on("FeedAction.activateVip", [](Call& call) {
        const ItemKind& pass = useUp(call, call.read<ItemAmount>().item_id, 1, {ItemType::VIPA});
        call.mine<VipTime>().vip_time += pass.gives("vip_time");
    });
    actions.on("FeedAction.addVipPoint", [](Call& call) {
        const ItemKind& card = useUp(call, call.read<ItemAmount>().item_id, 1, {ItemType::VIPC});
        auto& score = call.mine<ActorInfo>().user_info.vip_score;
        score = score + static_cast<int>(card.gives("vip_score"));
    });
}

}
