#include "vip/model/vip_mgr.h"

namespace vq
{

namespace
{

ServerAction<UseVipItem, VipStanding>::How taking(ItemType type)
{
    return {.rule =
                [type](Ledger& me, auto& use, auto& standing) {
                    takeVipItem(me, use, type);
                    takeOverStanding(me, standing);
                },
            .says = "bag_used"};
}

}

VipMgr::VipMgr(Game& its)
    : MgrBase(its, "app.vip.VipMgr"), activateVip(*this, "FeedAction.activateVip", taking(ItemType::VIPA)),
      addVipPoint(*this, "FeedAction.addVipPoint", taking(ItemType::VIPC))
{
    keepLater(vip);
}

}
