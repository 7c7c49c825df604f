/*
 * Strengthens and advances equipment, and makes the forge rest after a strengthening. The rest is
 * kept in its own block and always read through restOf, so that a VIP's freedom from it holds for
 * the check, the view and the city's answer alike.
 */
#include "city/rules/city.h"
#include "lord/rules/actions.h"
#include "server/features/chat/notices.h"
#include "server/features/lord/lord.h"
#include "server/features/rest.h"
#include "task/rules/measures.h"
#include "vip/rules/vip.h"

namespace vq::server
{

namespace
{

struct ForgeRest : Rest {
    static constexpr auto block = "forge_rest";
};

// The rest that the forge needs after each use; from some VIP level on there is none.
ForgeRest& restOf(Call& call)
{
    auto& rest = call.mine<ForgeRest>();
    // Also wipes a rest that is still running.
    return vipEffects(call).non_eq_intensify_cool_time == 1 ? rest = {} : rest;
}

ForgeCooldown cooldown(Call& call)
{
    const ForgeRest& rest = restOf(call);
    return {rest.left(call.now()), rest.locks(call.now())};
}

ForgeCooldown strengthen(Call& call, const DoForging& order)
{
    call.require(!restOf(call).locks(call.now()), "forging_resting");
    // A copy, since forge changes the piece. The step has to be found now too, as afterwards it
    // would be the following one.
    const LordEquip before = call.need(findEquipByIdu(call.mine<Lord>(), order.equip_idu));
    const auto step = nextStrengthening(call.tables(), before);
    forge(call, order);
    raiseReached(call, SYSTEM_MSG_TYPE::EQUIP_STRENGTH, before.streng,
                 findEquipByIdu(call.mine<Lord>(), order.equip_idu)->streng, {{"equip_id", before.id}});
    restOf(call).grow(call.now(), step->cool_time, step->time_limit);
    return cooldown(call);
}

Forged doForging(Call& call, const DoForging& order)
{
    const bool strengthens = order.type == ForgeWork::strengthen;
    requireOpen(call, strengthens ? "INTENSIFY" : "ADVANCE");
    Forged done;
    // Advancing leaves this part at its defaults.
    if (strengthens)
        static_cast<ForgeCooldown&>(done) = strengthen(call, order);
    else
        forge(call, order);
    done.sword = newSword(call);
    return done;
}

}

void addForge(Actions& actions)
{
    // The city tells of it, with the seconds left in place of an end.
    actions.onEnter([](Call& call) {
        const ForgeCooldown rest = cooldown(call);
        call.mine<City>().forging = {rest.cd, rest.clean.value_or(0)};
    });
    actions.on(action::viewForge, cooldown);
    actions.on(action::forge, doForging);
    actions.on(action::coolForge, [](Call& call) {
        // Needs the seconds left, so the rest is cleared after it.
        coolForge(call, static_cast<double>(cooldown(call).cd));
        call.mine<ForgeRest>() = {};
    });
}

}
