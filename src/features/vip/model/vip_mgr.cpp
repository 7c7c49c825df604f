#include "vip/model/vip_mgr.h"

namespace vq
{

namespace
{

// For an item of a type. `news` says what it gave: so many times `unit` of its effect.
ServerAction<UseVipItem, VipStanding>::How taking(Game& game, ItemType type, const char* news, const char* effect,
                                                  int unit)
{
    return {.rule =
                [type](Ledger& me, auto& use, auto& standing) {
                    takeVipItem(me, use, type);
                    takeOverStanding(me, standing);
                },
            .done =
                [&game, news, effect, unit](auto& use, auto&) {
                    game.prompts->showMsg(
                        tr(news, game.device.tables.get<ItemKind>().at(use.item_id).gives(effect) / unit));
                }};
}

void takeTime(Ledger& me, const VipTime& left)
{
    me.mine<Vip>().until = me.now() + left.vip_time;
}

void takeSvip(Ledger& me, const SvipStanding& told)
{
    me.mine<Vip>().svip_lv = told.svip_lv;
    me.mine<Vip>().diamond_charge = told.diamond_charge;
}

}

VipMgr::VipMgr(Game& its)
    : MgrBase(its, "app.vip.VipMgr"),
      activateVip(*this, "FeedAction.activateVip", taking(its, ItemType::VIPA, "vip_prescriptionT", "vip_time", 3600)),
      addVipPoint(*this, "FeedAction.addVipPoint", taking(its, ItemType::VIPC, "vip_integralT", "vip_score", 1)),
      initVip(*this, "FeedAction.vipView",
              {.rule = [](Ledger& me, auto&, auto& left) { takeTime(me, left); }, .silent = true}),
      initSVip(*this, "FeedAction.svipView",
               {.rule = [](Ledger& me, auto&, auto& told) { takeSvip(me, told); }, .silent = true})
{
    keepLater(vip);
}

void VipMgr::onLogin(const LoginBlocks& blocks, Hold)
{
    game.books.change([&](Ledger& me) { takeTime(me, readWire<VipTime>(blocks.block(VipTime::block))); });
    initSVip();
}

}
