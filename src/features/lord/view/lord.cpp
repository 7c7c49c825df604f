/*
 * Hooks the lord into the game: his managers, the fact that tells his level, his red dots and his
 * views. Each red dot row joins a condition, which says whether there is something to do, with a
 * function that names the data to watch. A condition that comes to read more data needs that data
 * watched too, or its dot goes stale.
 */
#include "lord/view/lord.h"

#include "bag/model/item_mgr.h"
#include "lord/model/equip_mgr.h"
#include "lord/model/fashion_mgr.h"
#include "lord/model/skill_mgr.h"
#include "lord/model/stamina_mgr.h"
#include "lord/model/title_mgr.h"
#include "lord/model/way_back.h"
#include "lord/view/parts.h"

namespace vq
{

namespace
{

UserLordMgr& lordOf(Game& game)
{
    return game.get<UserLordMgr>();
}

// Watches his level and his bag, which say what he may do and can pay for.
RedDotWatch& watchMeans(Game& game, RedDotWatch& watch)
{
    // Hands the watch back, so that a caller can chain what else its row depends on.
    return watch.on(lordOf(game).lord.lv).on(game.get<UserItemMgr>().bag.item_list);
}

// One row covers all slots for one kind of work. Its condition answers with an object that has an
// entry for each slot, so that single pieces can be told apart; the row itself goes by the id for
// slot 0.
RedDotRow forgeRow(ForgeWork work)
{
    const auto condition = [work](Game& game) {
        const LordEquipMgr& smith = game.get<LordEquipMgr>();
        Value slots = Value::object();
        for (int slot = 1; slot <= equipSlots; ++slot) {
            const LordEquip* piece = lordOf(game).lord.equip_on.find(slot);
            // An empty slot gets an entry too, which is false, as find gives null and canForge
            // isn't asked.
            slots[forgeDot(work, slot).extId] = piece && smith.canForge(*piece, work);
        }
        return slots;
    };
    return {forgeDot(work, 0).id, "", condition, [](Game& game, RedDotWatch& watch) {
                watchMeans(game, watch)
                    .on(game.user.score())
                    .on(lordOf(game).lord.equip_on)
                    .on(game.get<LordEquipMgr>().forgeRest);
            }};
}

void addRedDots(Features& features)
{
    const auto watchPieces = [](Game& game, RedDotWatch& watch) {
        watch.on(lordOf(game).lord.equip_on).on(lordOf(game).lord.equip_bag);
    };
    const auto watchSkills = [](Game& game, RedDotWatch& watch) {
        watchMeans(game, watch).on(lordOf(game).lord.have_skill);
    };
    auto& rows = features.redDots;
    rows.push_back(forgeRow(ForgeWork::strengthen));
    rows.push_back(forgeRow(ForgeWork::advance));
    rows.push_back({RedDot::LORD_EQUIP_WEAR, "EQUIP_WEAR",
                    [](Game& game) { return checkHaveEquipCanWear(game.device.tables, lordOf(game).lord); },
                    watchPieces});
    rows.push_back({RedDot::LORD_SKL_ATV, "",
                    [](Game& game) { return canLordSklActivate(game.device.tables, lordOf(game).lord); }, watchSkills});
    rows.push_back({RedDot::LORD_SKL_UP, "", [](Game& game) { return canLordSklLvUp(game.books); }, watchSkills});
    rows.push_back({RedDot::LORD_FASHION, "strength", [](Game& game) { return bolStrengFashion(game.books); },
                    [](Game& game, RedDotWatch& watch) { watchMeans(game, watch).on(lordOf(game).lord.dress); }});
}

}

void registerLord(Features& features)
{
    features.manager<UserLordMgr>(true);
    features.manager<StaminaMgr>(true);
    features.manager<LordEquipMgr>(true);
    features.manager<LordSkillMgr>();
    features.manager<LordTitleMgr>(true);
    features.manager<LordWayBack>(true);
    features.manager<LordFashionMgr>(true);
    features.fact(Fact::lordLevel, [](Game& game, const std::string&) { return lordOf(game).getLordLv(); });
    addRedDots(features);
    // These functions share one signature, so another part of the lord's is added by listing its
    // function here.
    for (const auto add :
         {registerLordMainView, registerLordPages, registerLordSkills, registerForgingHouse, registerLevelUp,
          registerLordNews, registerLordName, registerTitles, registerStatistics, registerProfile})
        add(features);
}

}
