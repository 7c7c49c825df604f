#include "city/rules/city.h"
#include "lord/rules/equipment.h"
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

// Some VIPs' smiths need none.
ForgeRest& restOf(Call& call)
{
    auto& rest = call.mine<ForgeRest>();
    return vipEffects(call).non_eq_intensify_cool_time == 1 ? rest = {} : rest;
}

ForgeCooldown cooldown(Call& call)
{
    const ForgeRest& rest = restOf(call);
    return {rest.left(call.now()), rest.locks(call.now())};
}

void strengthen(Call& call, const DoForging& order)
{
    call.require(!restOf(call).locks(call.now()), "forging_resting");
    const LordEquip before = call.need(findEquipByIdu(call.mine<Lord>(), order.equip_idu));
    const auto step = nextStrengthening(call.tables(), before);
    forge(call, order);
    raiseReached(call, SYSTEM_MSG_TYPE::EQUIP_STRENGTH, before.streng,
                 findEquipByIdu(call.mine<Lord>(), order.equip_idu)->streng, {{"equip_id", before.id}});
    restOf(call).grow(call.now(), step->cool_time, step->time_limit);
    call.answer(writeRecord(cooldown(call)));
}

void doForging(Call& call)
{
    const auto order = call.read<DoForging>();
    const bool strengthens = order.type == ForgeWork::strengthen;
    requireOpen(call, strengthens ? "INTENSIFY" : "ADVANCE");
    if (strengthens)
        strengthen(call, order);
    else
        forge(call, order);
    answerSword(call);
}

}

void addForge(Actions& actions)
{
    // The city tells of it, with the seconds left in place of an end.
    actions.onEnter([](Call& call) {
        const ForgeCooldown rest = cooldown(call);
        call.mine<City>().forging = {rest.cd, rest.clean};
    });
    actions.on("BuildingAction.forgingView", [](Call& call) { call.answer(writeRecord(cooldown(call))); });
    actions.on("BuildingAction.doForging", doForging);
    actions.on("BuildingAction.delForgingCd", [](Call& call) {
        coolForge(call, static_cast<double>(cooldown(call).cd));
        call.mine<ForgeRest>() = {};
    });
}

}
