/*
 * Sends the requests for the lord's equipment and keeps the state of the forge. What the server
 * tells of its rest, at login, on viewing the forge or after a strengthening, goes through
 * setForgeRest into toldRest_. showForgeRest derives the public forgeRest from that, and runs
 * again when the VIP's time or level is written. canForge reads forgeRest, so a VIP's waiver is
 * already in its answer.
 */
#include "lord/model/equip_mgr.h"

#include "game/call_at.h"
#include "game/plot_event.h"
#include "lord/model/lord_mgr.h"
#include "vip/rules/vip.h"

namespace vq
{

// clang-format off
LordEquipMgr::LordEquipMgr(Game& its)
    : MgrBase(its, "app.lord.LordEquipMgr"),
      setLordEquip(*this, {.done = [this](auto&, auto&) { game.device.music.playEffect("click_Wear"); }}),
      doForging(*this, {.done = [this](auto& order, auto& got) { forged(order, got); }}),
      delForgingCd(*this, {.rule = [this](Ledger& me, auto&, auto&) { coolForge(me, forgeRest->until - double(me.now())); },
                           .done = [this](auto&, auto&) { setForgeRest({}); }}),
      viewForge_(*this, {.done = [this](auto&, auto& rest) { setForgeRest(rest); }}),
      lord_(game.get<UserLordMgr>().lord)
// clang-format on
{
}

void LordEquipMgr::onLogin(const LoginBlocks& blocks, Hold)
{
    endTies();
    // Despite its name, end_time is used as the time still to run, since setForgeRest adds it to
    // the present.
    if (const auto forge = readField<Value>(blocks.block("maincity"), "forging"); forge.is_object())
        setForgeRest({readField<std::int64_t>(forge, "end_time"), readField<std::optional<int>>(forge, "clean")});
    const auto followVip = [this](const auto&) { showForgeRest(); };
    game.books.mine<Vip>().until.bindWrites(*this, followVip);
    game.user.actorInfo.user_info.vip_lv.bindWrites(*this, followVip);
    lord_.equip_on.bindAdd(*this, [this](int, const LordEquip&) {
        // True only when the added piece is the sole one worn, so further pieces send no event.
        if (lord_.equip_on.size() == 1)
            game.events.dispatchEvent({PlotEvent::UserStateChange, {{"key", "equip_lord_eq"}, {"value", true}}});
    });
}

void LordEquipMgr::forgingView(const AtForge& at)
{
    viewForge_({}, *this, [this, at](const ForgeCooldown&) { openView("view.ForgingHouseView", at); });
}

DoForging LordEquipMgr::orderFor(const std::string& idu, ForgeWork work) const
{
    const LordEquip* piece = findEquipByIdu(lord_, idu);
    const bool worn = slotWorn(lord_, idu) > 0;
    DoForging order{.equip_idu = idu, .type = work, .where = worn ? 1 : 2};
    // A worn piece gives its slot for either work, one in the bag only for strengthening;
    // otherwise position keeps its default.
    if (piece && (worn || work == ForgeWork::strengthen))
        order.position = equipKind(game.device.tables, piece->id).slot;
    return order;
}

bool LordEquipMgr::canForge(const LordEquip& piece, ForgeWork work) const
{
    if (work == ForgeWork::advance)
        return canAdvance(game.books, piece) && game.unlocks.whyLocked("ADVANCE").empty();
    return !forgeRest->blocked && canStrengthen(game.books, piece) && game.unlocks.whyLocked("INTENSIFY").empty();
}

void LordEquipMgr::forged(const DoForging& order, const ForgeCooldown& rest)
{
    game.device.music.playEffect("click_B22_strengthen");
    // Advancing leaves the rest as it is, just as canForge doesn't look at the rest for it.
    if (order.type == ForgeWork::advance)
        return game.events.dispatchEvent({EQ_QUALITY_LVUP});
    // A missing clean means not blocked here, whereas setForgeRest would take it as blocked.
    setForgeRest({rest.cd, rest.clean.value_or(0)});
    game.events.dispatchEvent({STRENG_EQUIP});
    game.events.dispatchEvent({EQ_STRENG_LVUP});
    if (const LordEquip* piece = findEquipByIdu(lord_, order.equip_idu))
        game.prompts->showMsg(tr("forging_grade", piece->streng));
}

void LordEquipMgr::setForgeRest(const ForgeCooldown& rest)
{
    // At server time 1000 a cd of 300 gives 1300.
    toldRest_ = {game.serverTime.now() + static_cast<double>(rest.cd), rest.clean.value_or(1) == 1};
    showForgeRest();
}

// A VIP's forge needs no rest. When his time ends, what is left of it counts again, as it does for the server.
void LordEquipMgr::showForgeRest()
{
    const bool isWaived = vipEffects(game.books).non_eq_intensify_cool_time == 1;
    // toldRest_ survives the waiver: if that ends at 1100 and the rest at 1300, the remaining 200
    // apply.
    forgeRest = isWaived || toldRest_.until <= game.serverTime.now() ? ForgeRest() : toldRest_;
    callAt(game, untilRested_, forgeRest->blocked ? forgeRest->until : 0, [this] { forgeRest = ForgeRest(); });
}

}
