#include "city/rules/city.h"
#include "lord/rules/equipment.h"
#include "server/features/lord/lord.h"
#include "task/rules/measures.h"
#include "vip/rules/vip.h"

namespace vq::server
{

namespace
{

// Each strengthening adds to the forge's rest. Once that is too long, all of it has to pass.
struct ForgeRest {
    static constexpr auto block = "forge_rest";

    std::int64_t until = 0;
    bool blocked = false;

    static void fields(auto& f)
    {
        f("until", &ForgeRest::until);
        f("blocked", &ForgeRest::blocked);
    }
};

ForgeCooldown cooldown(Call& call)
{
    const ForgeRest& rest = call.mine<ForgeRest>();
    if (rest.until <= call.now() || vipEffects(call).non_eq_intensify_cool_time == 1)
        return {};
    return {rest.until - call.now(), rest.blocked};
}

void strengthen(Call& call, const DoForging& order)
{
    const ForgeCooldown before = cooldown(call);
    call.require(before.clean == 0, "forging_resting");
    const auto step = nextStrengthening(call.tables(), call.need(findEquipByIdu(call.mine<Lord>(), order.equip_idu)));
    forge(call, order);
    const std::int64_t left = vipEffects(call).non_eq_intensify_cool_time == 1 ? 0 : before.cd + step->cool_time;
    call.mine<ForgeRest>() = {call.now() + left, left > step->time_limit};
    call.answer(writeRecord(cooldown(call)));
}

void doForging(Call& call)
{
    const auto order = call.read<DoForging>();
    const bool strengthens = order.type == ForgeWork::strengthen;
    call.require(isFeatureOpen(call, strengthens ? "INTENSIFY" : "ADVANCE"), "lord_too_low");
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
