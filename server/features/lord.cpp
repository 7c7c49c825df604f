#include "lord/rules/growth.h"
#include "server/features/features.h"

namespace vq::server
{

namespace
{

void gainLevels(Call& call)
{
    const auto book = call.read<ItemAmount>();
    const ItemKind& kind = useUp(call, book.item_id, book.item_num, {ItemType::EXPL});
    Lord& lord = call.mine<Lord>();
    const std::int64_t gain = gainExp(lord, call.table<LordLevel>(), kind.gives("Lord_exp") * book.item_num);
    call.require(gain > 0, "lord_full");
    call.answer({{"sword", lord.sword.get()}});
    call.answer(writeRecord(Gained{{{"EXPL", gain}}}));
}

// Eats what gives stamina, as far as it fits.
void gainStamina(Call& call)
{
    constexpr std::int64_t day = 86400;
    const auto food = call.read<GainStamina>();
    call.require(food.type == 0);
    const auto each = useUp(call, food.item_id, food.item_num, {ItemType::PW}).gives("P");
    const StaminaRule& rule = call.table<StaminaRule>().at("PW");
    Lord& lord = call.mine<Lord>();
    call.require(food.item_num <= mostToUse(food.item_num, each, rule.power_max - lord.power), "boss_tips9");
    call.require(call.deeds("eat", "P", call.now() / day * day) <= rule.power_item, "boss_tips10");
    const std::int64_t gain = each * food.item_num;
    call.note("eat", "P", gain);
    lord.power = lord.power + static_cast<int>(gain);
    call.answer({{"stamina", lord.power.get()}});
    call.answer(writeRecord(Gained{{{"P", gain}}}));
}

}

void addLord(Actions& actions)
{
    actions.block<Lord>();
    actions.on("LordAction.lvUp", gainLevels);
    actions.on("LordAction.addLordStamina", gainStamina);
    actions.newAccount([](Call& call) { call.mine<Lord>().power = 120; });
    actions.prepared("lord60", [](Call& call) {
        Lord& lord = call.mine<Lord>();
        lord.lv = 60;
        lord.exp = call.table<LordLevel>().at("lordlv_60").exp_need;
        lord.sword = 1'500'000;
    });
}

}
