#include "vip/rules/vip.h"

#include "bag/rules/requests.h"
#include "server/features/features.h"
#include "session/rules/session.h"

namespace vq::server
{

void addVip(Actions& actions)
{
    actions.keep<Vip>();
    actions.onEnter([](Call& call) {
        call.answer({{VipTime::block, writeRecord(VipTime{vipStanding(call).vip_time})}});
    });
    actions.on("FeedAction.vipView", [](Call& call) { call.answer(writeRecord(VipTime{vipStanding(call).vip_time})); });
    actions.on("FeedAction.svipView", [](Call& call) {
        const Vip& vip = call.mine<Vip>();
        call.answer(writeRecord(SvipStanding{vip.svip_lv, vip.diamond_charge}));
    });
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
