/*
 * Leads the player from a tap on the map to the act itself, asking whatever has to be asked first.
 * An attack runs through protection, room in the stores, the formation screen and the march, and
 * each stage hands the next one over as a callback. Fog, rivals and guards have shorter ways of
 * their own. What has been spied out feeds the loot warning, the enemy's formation and the guards.
 */
#include "island/view/attack.h"

#include "city/model/city_mgr.h"
#include "formation/model/formation_mgr.h"
#include "hero/rules/attributes.h"
#include "island/model/island_mgr.h"
#include "island/view/map/island_map.h"
#include "ui/windows/message_box.h"

namespace vq
{

namespace
{

// One kind of goods is enough. A limit of 0 or less means that there is none, and filling a store
// exactly is fine: with 900 of 1000 in store, a loot of 100 fits and 101 overflows.
bool overflows(Game& game, const Items& loot)
{
    const Town town = game.get<CityMgr>().town();
    return std::ranges::any_of(loot, [&](const auto& it) {
        const std::int64_t limit = town.getStoreLimit(it.first);
        return limit > 0 && it.second + game.user.getItem(it.first) > limit;
    });
}

// The army is seen on its way where the player looks at the map.
void march(Game& game, BattleRequest request)
{
    // Copied before the request is moved into the closure below, since the map still needs the id
    // after that.
    const std::string id = request.order.b_id;
    const auto fight = [&game, request = std::move(request)] {
        game.get<UserBattleMgr>().startBattleToServer(request);
    };
    // Without a map on screen there is nothing to march across, so the battle starts at once.
    if (ResIslandMap* map = ResIslandMap::current(game))
        map->addMarchAction(id, fight);
    else
        fight();
}

void openFormation(Game& game, const std::string& id)
{
    ResIslandMgr& islands = game.get<ResIslandMgr>();
    // A point that was not spied out has no report, and the formation screen then opens without an
    // enemy.
    const SpyReport* report = islands.spied.find(id);
    game.get<FormationMgr>().toOpenView(
        FormationPath::eFormationPreWar,
        {.battle = islands.battleFor(id),
         .enemy = report ? std::optional(report->defence) : std::nullopt,
         .launch = [&game](BattleRequest request) { march(game, std::move(request)); }});
}

// Both ways end in the same closure, so begun runs exactly when the formation screen is about to
// open, and not at all if the player declines.
void checkStores(Game& game, Owner& owner, const std::string& id, const char* promptKey, std::function<void()> begun)
{
    const auto go = [&game, id, begun = std::move(begun)] {
        if (begun)
            begun();
        openFormation(game, id);
    };
    const SpyReport* report = game.get<ResIslandMgr>().spied.find(id);
    // Without a report the loot is unknown, so there is nothing to warn about.
    if (!report || !overflows(game, report->reward))
        return go();
    askToConfirm(game, {.text = "castle_tips7", .promptKey = promptKey}, owner, [go] { go(); });
}

}

void attackPoint(Game& game, Owner& owner, const std::string& id, const char* promptKey, std::function<void()> begun)
{
    ResIslandMgr& islands = game.get<ResIslandMgr>();
    const IslandPoint* point = islands.pointAt(id);
    if (!point || point->isMine())
        return;
    // A protected target ends the matter with a message; no answer can lead on from here.
    if (islands.isProtected(*point)) {
        createMsgBox(game, {.text = "Territory_defense_6"});
        return;
    }
    // The further question comes up only against another lord while isProtected() holds; all other
    // attacks go straight to the check of the stores.
    if (point->occupied_by != OCCUPIED_BY::eOther || !islands.isProtected())
        return checkStores(game, owner, id, promptKey, std::move(begun));
    askToConfirm(
        game, {.text = "Territory_defense_5", .type = MsgBoxType::eQuery}, owner,
        [&game, &owner, id, promptKey, begun = std::move(begun)] { checkStores(game, owner, id, promptKey, begun); });
}

void askForRival(Game& game, const std::string& id)
{
    ResIslandMgr& islands = game.get<ResIslandMgr>();
    askToConfirm(
        game,
        {.text = "island_replaceOpp", .type = MsgBoxType::eQuery, .viewId = "app.View.resIsland.ChangeRivalPopView"},
        islands, [&islands, id] { islands.changeRival(id); });
}

void askToLiftFog(Game& game, const std::string& id)
{
    const IslandFog* fog = game.device.tables.get<IslandFog>().find(id);
    if (!fog)
        return;
    // Too low a watchtower gives only a message. Missing goods still open the box below, but with
    // its button disabled.
    if (!isLevelReach(game.books, *fog)) {
        game.prompts->showMsg(tr("island_tips1", fog->watchtower_lv));
        return;
    }
    ResIslandMgr& islands = game.get<ResIslandMgr>();
    MsgBoxOptions options{
        .text = "island_unlockClouds", .titleName = "word_unlock", .viewId = "app.View.resIsland.FogUnlockPopView"};
    if (!fog->need_res.empty())
        options.needItem = {fog->need_res.begin()->first, int(fog->need_res.begin()->second)};
    QEMsgBox* box = askToConfirm(game, options, islands, [&islands, id] { islands.unlockFog({id}); });
    if (box)
        box->getButtonByIndex(1)->setIsEnabled(isCanUnlock(game.books, *fog));
}

void openGuards(Game& game, const std::string& id)
{
    ResIslandMgr& islands = game.get<ResIslandMgr>();
    const SpyReport* report = islands.spied.find(id);
    if (!report)
        return;
    FormationArgs::Guard guard;
    // Heroes whom the hero table does not know are left out.
    for (const std::string& hero : report->hero_list)
        if (game.device.tables.get<HeroKind>().find(hero))
            guard.heroes[hero] = guardHero(game.device.tables, hero, report->guardLevel);
    for (const auto& [slot, team] : report->defence.teams)
        guard.placed[slot] = team.id;
    // The closure outlives this call, so it keeps its own copy of the id; saved runs when the
    // answer to setGuard arrives.
    guard.save = [&islands, id](const SlotArrangement& placed, std::function<void()> saved) {
        islands.setGuard({id, placed}, islands, [saved](const GuardSet&) { saved(); });
    };
    game.get<FormationMgr>().toOpenView(FormationPath::eResPoint, {.guard = std::move(guard)});
}

}
