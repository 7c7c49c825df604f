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
        addVipTime(call, takeVipItem(call, call.read<UseVipItem>(), ItemType::VIPA).gives("vip_time"));
        call.answer(writeRecord(vipStanding(call)));
    });
    actions.on("FeedAction.addVipPoint", [](Call& call) {
        addVipScore(call, int(takeVipItem(call, call.read<UseVipItem>(), ItemType::VIPC).gives("vip_score")));
        call.answer(writeRecord(vipStanding(call)));
    });
}

}
