/*
 * Registers the lord's requests for reading books and gaining stamina, the stamina of a new
 * account, and a ready-made lord of level 60.
 */
#include "lord/rules/growth.h"
#include "server/features/features.h"

namespace vq::server
{

namespace
{

void gainLevels(Call& call)
{
    readBooks(call, call.read<ItemAmount>());
    call.answer({{"sword", call.mine<Lord>().sword.get()}});
}

void gainStamina(Call& call)
{
    call.grant({{"P", takeStamina(call, call.read<GainStamina>())}});
    call.answer({{"stamina", call.count("P")}});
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
        // Experience is set along with the level, so that the two agree.
        lord.exp = call.table<LordLevel>().at("lordlv_60").exp_need;
        lord.sword = 1'500'000;
    });
}

}
