/*
 * Holds how far the player has come on both trails and carries his battles, chests and resets to
 * the server. An answer to a view request replaces the whole state. After a victory, an opened
 * chest or a reset the state is copied, changed and set again, so that the screens follow without
 * another question. Only a reset also asks anew, as the rivals can't be worked out here. Whatever
 * reads info or ancient relies on the matching view having been told before.
 */
#include "expedition/model/expedition_mgr.h"

#include "bag/model/gained.h"
#include "formation/model/formation_mgr.h"
#include "game/plot_event.h"

namespace vq
{

// clang-format off
ExpeditionMgr::ExpeditionMgr(Game& its)
    : MgrBase(its, "app.View.Expedition.ExpeditionMgr"),
      reset(*this, {.rule = [this](Ledger& me, auto&, auto&) { me.pay(resetPrice(me.tables(), info->num)); },
                    .done = [this](auto&, auto&) {
                        // The trail is cleared at once, so the map needn't wait for the second
                        // answer that renew_ brings.
                        ExpeditionInfo now = info.get();
                        now.pass = now.open_box = 0;
                        ++now.num; // the next one may have a price
                        info = std::move(now);
                        renew_(); // for the new rivals
                    }}),
      shop(*this, expeditionShop, SHOP),
      view_(*this, {.done = [this](auto&, auto& told) { info = told; }}),
      renew_(*this, {.done = [this](auto&, auto& told) { info = told; }, .silent = true}),
      themeView_(*this, {.done = [this](auto&, auto& told) {
          // Turned into a moment, as residue is soon out of date: 600 seconds told at 1000 end at
          // 1600. It is set before ancient, so that whoever watches that finds the new end.
          ancientEnd_ = double(game.books.now() + told.residue);
          ancient = told;
      }}),
      openBox_(*this, {.done = [this](auto&, auto& found) {
          showRewards(game, {found.reward_list});
          ExpeditionInfo now = info.get();
          now.open_box = 1;
          info = std::move(now);
      }}),
      themeOpenBox_(*this, {.rule = [this](Ledger& me, auto&, auto& found) { me.grant(fromRuins(found)); },
                            .done = [this](auto&, auto& found) {
                                showRewards(game, {fromRuins(found)});
                                AncientInfo now = ancient.get();
                                // Adds the entry if the stage has none yet. With pass 5 this marks
                                // stage 5 as received, and next() goes from 5 to 6.
                                now.open_box[now.pass] = AncientInfo::received;
                                ancient = std::move(now);
                            }})
// clang-format on
{
    newResets = game.user.actorInfo.isFirstLogin != 0;
    // Resets begin anew with the day, also before the eyes of a player who stays.
    game.events.addTaskListener(*this, PlotEvent::NewDay, [this](const TaskEvent&) {
        newResets = true;
        // Without rivals no expedition has been told yet, so there is nothing to renew; openMap
        // will ask.
        if (!info->npc_list.empty())
            renew_();
    });
}

void ExpeditionMgr::openShop()
{
    // The answer writes ed_gold into the ledger as the count of EPG, which the shop's prices are
    // paid from.
    renew_();
    shop.open();
}

TrailProgress ExpeditionMgr::progress(Trail trail) const
{
    return trail == Trail::expedition ? info->progress() : ancient->progress();
}

void ExpeditionMgr::openMap(Trail trail)
{
    // The map opens in the answer's callback, so it starts with fresh progress. Only the
    // expedition has resets, so only its map takes back newResets.
    if (trail == Trail::expedition)
        view_({}, *this, [this](auto&) {
            newResets = false;
            openView(MAP);
        });
    else
        themeView_({}, *this, [this](auto&) { openView(ANCIENT_MAP); });
}

// Needs a stage that is ready to be fought. While a chest waits, next() is the stage already won:
// with pass 4 it gives 4, and 5 once the chest is open. After the fifteenth chest it gives 16, for
// which there is no stage.
void ExpeditionMgr::prepareBattle(Trail trail)
{
    const bool isAncient = trail == Trail::ancient;
    const int stage = progress(trail).next();
    Tables& tables = game.device.tables;
    const std::string& scene = isAncient ? tables.get<AncientStage>().at(std::to_string(stage)).scene
                                         : expeditionStage(tables, info->section_id, stage).scene;
    const BattleType type = isAncient ? BattleType::pveAncientEp : BattleType::pveExpedition;
    Value enemy{{"pk_type", type}};
    // The ancient trail sends no stage with the question for the enemy, just the type of battle.
    if (!isAncient)
        enemy["index"] = stage;
    game.get<FormationMgr>().toOpenView(isAncient ? FormationPath::eFormationAncientEpPre
                                                  : FormationPath::eFormationExpeditionPre,
                                        {.battle = {.order = {.battle_type = type, .map_id = scene},
                                                    .done =
                                                        [this, trail](auto&, const BattleServerResult& result) {
                                                            if (result.won())
                                                                won(trail);
                                                        },
                                                    .back = [this, trail] { openMap(trail); }},
                                         .askEnemy = std::move(enemy),
                                         .soldierPrice = expeditionRules(tables).soldier_unit_price});
}

// A victory makes the new stage's chest wait. The ruins keep a state for each stage, so from 4 to
// 5 it is enough that stage 5 isn't marked as received. The expedition has one flag for the last
// chest, which has to be cleared or the chest of stage 5 would count as open.
void ExpeditionMgr::won(Trail trail)
{
    if (trail == Trail::ancient) {
        AncientInfo now = ancient.get();
        ++now.pass;
        ancient = std::move(now);
        return;
    }
    ExpeditionInfo now = info.get();
    ++now.pass;
    now.open_box = 0;
    info = std::move(now);
}

Items ExpeditionMgr::chestOf(Trail trail, int stage) const
{
    Tables& tables = game.device.tables;
    if (trail == Trail::expedition)
        return expeditionStage(tables, info->section_id, stage).must_reward;
    const AncientStage* row = tables.get<AncientStage>().find(std::to_string(stage));
    return row ? row->must_reward : Items();
}

// Relies on ancient->pass being the stage whose chest was opened. It serves both the ledger and
// the reward window, so the two agree.
Items ExpeditionMgr::fromRuins(const Claimed& found) const
{
    return found.reward_list.empty() ? chestOf(Trail::ancient, ancient->pass) : found.reward_list;
}

void ExpeditionMgr::openChest(Trail trail, Owner& owner, std::function<void()> opened)
{
    const auto then = [opened = std::move(opened)](const Claimed&) { opened(); };
    // The expedition names the stage whose chest it wants, the ruins send nothing. The caller's
    // function runs with the answer, not before.
    if (trail == Trail::expedition)
        openBox_({info->pass}, owner, then);
    else
        themeOpenBox_({}, owner, then);
}

int ExpeditionMgr::resetsLeft() const
{
    // More may have been used than the present allowance, if that has shrunk: 3 used of 2 gives 0,
    // not -1.
    return std::max(0, resetsADay(game.books) - info->num);
}

}
