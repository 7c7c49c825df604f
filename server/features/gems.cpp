#include "gem/rules/actions.h"

#include "bag/rules/trades.h"
#include "server/engine/actions.h"
#include "server/engine/chance.h"
#include "server/features/lord/lord.h"
#include "task/rules/measures.h"

namespace vq::server
{

namespace
{

GemsComposed compose(Call& call, const ComposeGem& order)
{
    requireOpen(call, "GEM");
    const GemGrade used = GemGrade::of(order.gemBef);
    call.require(used.kind > 0 && used.level < topGemLevel);
    call.require(order.gemBefNum > 0 && order.gemBefNum % gemsPerComposition == 0);
    const GemsComposed made{{{GemGrade{used.kind, used.level + 1}.id(), order.gemBefNum / gemsPerComposition}}};
    composeGem(call, order, made);
    return made;
}

// The level after one try. Every third failure costs a level.
int tryForging(Call& call, int level)
{
    if (happens(forgingChance(call, level)))
        return level + 1;
    return level > forgingFloor(call) && Call::roll(3) == 0 ? level - 1 : level;
}

// On the way to a level the smith goes on for as long as the stones last.
GemForged drawForging(Call& call, const ForgeGem& order, int level)
{
    const int target = order.type == ForgeGem::upTo ? order.lv.value_or(0) : level + 1;
    call.require(level < topForgingLevel, "forge_tips9");
    call.require(target > level && target <= topForgingLevel);
    GemForged drawn{.final_lv = level};
    do {
        Items price = drawn.consume;
        for (const auto& [id, count] : call.need(nextForging(call.tables(), drawn.final_lv)).demand)
            price[id] += count;
        if (!canPay(call, price))
            break;
        drawn = {price, tryForging(call, drawn.final_lv)};
    } while (order.type == ForgeGem::upTo && drawn.final_lv < target);
    call.require(!drawn.consume.empty(), "msg_code_8");
    return drawn;
}

GemForged forge(Call& call, const ForgeGem& order)
{
    requireOpen(call, "GEM");
    const GemForged drawn = drawForging(call, order, call.need(findEquipByIdu(call.mine<Lord>(), order.idu)).gem_s);
    forgeGem(call, order, drawn);
    return drawn;
}

void addPreparedGems(Actions& actions)
{
    // Has just found the workshop, and has nothing for it.
    actions.prepared("noGems", [](Call& call) { setLordLevel(call, 20); });
    actions.prepared("noPieces", [](Call& call) {
        setLordLevel(call, 20);
        call.mine<Lord>().equip_bag.updateTo({});
    });
    // All four sockets of his helmet are taken, and he has a gem to spare.
    actions.prepared("fullSockets", [](Call& call) {
        setLordLevel(call, 70);
        outfitLord(call, 70);
        auto& worn = call.mine<Lord>().equip_on;
        LordEquip helmet = worn.get(1);
        helmet.gem = {{1, "GEM1_5"}, {2, "GEM2_6"}, {3, "GEM3_8"}, {4, "GEM4_9"}};
        helmet.gem_s = 6;
        worn.set(1, helmet);
        call.grant({{"GEM1_1", 1}});
    });
    // With three sockets open, a helmet that waits for its gems, and a sword that can't get better.
    actions.prepared("jeweller", [](Call& call) {
        setLordLevel(call, 60);
        outfitLord(call, 60);
        auto& worn = call.mine<Lord>().equip_on;
        LordEquip sword = worn.get(2);
        sword.gem = {{1, "GEM1_9"}, {2, "GEM2_7"}, {3, "GEM4_5"}};
        sword.gem_s = topForgingLevel;
        worn.set(2, sword);
        call.grant({{"GEM1_1", 22}, {"GEM1_4", 3}, {"GEM2_4", 7}, {"GEM3_2", 2}, {"GEM3_6", 1}, {"GEM4_3", 4}});
        call.grant({{"GEM4_8", 1}, {forgingTool, 60}, {"EQ2_3", 1}, {"EQ7_1", 1}, {"D", 3000}});
    });
}

}

void addGems(Actions& actions)
{
    actions.on(action::setGem);
    actions.on(action::composeGem, compose);
    actions.on(action::forgeGem, forge);
    addPreparedGems(actions);
}

}
