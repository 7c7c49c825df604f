/*
 * Leads a battle from the request through the fight to its result and back to where the player
 * came from. One shared `LastBattle` goes along through all server calls and callbacks and gathers
 * start data, statistics and result; `last_` is the one that was shown last. The battle's kind
 * decides who fights it and what is reported. What the player gains or loses is entered by the
 * rules of the server actions, while their `done` handlers move the battle on. Listeners that
 * belong to the battle on screen hang on `showing_`, which is cleared when a battle is shown and
 * when it is left.
 */
#include "battle/model/battle_mgr.h"

#include "bag/model/gained.h"
#include "battle/model/battle_set_mgr.h"
#include "battle/rules/actions.h"
#include "formation/model/formation_mgr.h"
#include "game/plot_event.h"
#include "guild/rules/actions.h"

namespace vq
{

namespace
{

constexpr std::int64_t defaultSeed = 10;
constexpr auto opponentHasMoved = "msg_code_817"; // the arena renews its list when it hears of this

// What a server leaves out has its default.
Value completed(Value start)
{
    // Anything but an object, null for instance, becomes an empty one, so that the fields below
    // can be set. Afterwards `seed` is there in any case, with 10 where the server gave none.
    if (!start.is_object())
        start = Value::object();
    const Value seed = start.value("seed", Value());
    start["seed"] = seed.is_null() ? defaultSeed : readWire<std::int64_t>(seed, "seed");
    // Camps are numbered from 1: the player's own is 1, the enemy's 2. The enemy's is filled in
    // only if the own one is there.
    const Value::json_pointer own("/campList/1"), enemies("/campList/2");
    if (start.contains(own) && start.value(enemies, Value()).is_null())
        start[enemies] = Value::array(); // nobody defends himself
    return start;
}

// What a server gets of a battle that was fought here.
std::string recordOf(const sim::BattleStatistics& statistics)
{
    Value record = sim::writeStatistics(statistics);
    record["replay"]["is_mb"] = 1; // on a phone
    return sim::writeExact(record);
}

// Fills in what a server may leave out: the kind of battle, the losses where there are none, and that an unwatched
// battle was won.
BattleServerResult resultOf(const LastBattle& battle, const Value& info)
{
    BattleServerResult result = readResult(info);
    // A type from the server counts before the one in the order, and losses that it has sent are
    // left as they are. Only a missing `win` is filled in; an unwatched battle that the server
    // calls lost stays lost.
    result.pk_type = result.pk_type.value_or(battle.request.order.battle_type);
    result.soldier_dead_array.try_emplace(ownCamp);
    if (battle.request.unwatched && !info.contains("win"))
        result.win = ownCamp;
    return result;
}

// The window at a battle's end is the only way out. What sends the player on to a shop closes all windows, this one
// too, so it comes back when he has closed the shop.
void openWayOut(UserBattleMgr& battles, Owner& showing, const char* window)
{
    Game& game = battles.game;
    // If the window can't be opened nothing else would lead out, so the scene is left at once.
    if (!game.scenes.getScene()->views.open(window))
        return battles.quitBattleScene();
    // The listener stays for as long as `showing_` keeps its ties, so the window comes back after
    // each visit elsewhere, not just the first.
    game.events.addTaskListener(showing, PlotEvent::ExitView, [&game, window](const TaskEvent&) {
        const auto comeBack = [&scene = *game.scenes.getScene(), window] {
            if (scene.getSceneId() == battleScene && !scene.views.top())
                scene.views.open(window);
        };
        game.scenes.performWithDelay(comeBack, 0); // another one may open in its place
    });
}

}

// The ways of a battle:
//
//   fought here        startBattleToServer, begun, show, battleEnd, report, settled, showBattleEndResult
//   fought unseen      startBattleToServer, begun, report, settled, which leaves the rest to whoever asked
//   unwatched          the same, but a worker fights it before the report
//   by the server      startBattleToServer, report, settled, watch, show, battleEnd, showBattleEndResult
//   some other time    pkPlayBack or playBack, watch, show, battleEnd, showDamageAnalysis
//
// All that were shown end with quitBattleScene. It leads to the scene that the player came from, and there the
// request's `back` opens the windows that he had left: the campaign's, or those from which he set out to find an item
// (`HeroMgr::openAllRelevantView`, `LordWayBack`).
UserBattleMgr::UserBattleMgr(Game& its)
    : ModuleBase(its),
      attackPreInfo_(*this, action::beginBattle.name,
                     {.rule = [this](Ledger& me, auto& asked, auto&) { saveFormation(me, *asked.battle); },
                      .done = [this](auto& asked, auto& start) { begun(asked.battle, start); },
                      .refused = [this](auto& asked, auto& reply) { refused(*asked.battle, reply.msg); }}),
      attack_(*this, action::endBattle.name, reporting(true)), order_(*this, action::endBattle.name, reporting(false)),
      playBack_(*this, action::viewStoredBattle.name,
                {.done =
                     [this](auto& asked, auto& info) {
                         // Only an object under `pk_data` can be shown. Anything else means that
                         // the battle isn't stored, and the player is told so.
                         if (const Value stored = info.is_object() ? info.value("pk_data", Value()) : Value();
                             stored.is_object())
                             watch(asked.battle, stored);
                         else
                             showRefusal(game, "battle_not_stored");
                     }}),
      harmRank_(*this, action::rankBossHarm.name,
                {.done = [](auto& asked, auto& rank) { asked.battle->harmRank = rank; }, .silent = true})
{
}

// The handlers that both report actions share. They differ in `isKept` alone, which is true for
// `attack_`, the one for battles fought on the screen.
ServerAction<UserBattleMgr::Asked, Value>::How UserBattleMgr::reporting(bool isKept)
{
    return {.rule = [this](Ledger& me, auto& asked, auto& info) { settle(me, *asked.battle, info); },
            .done = [this](auto& asked, auto& info) { settled(asked.battle, info); },
            .refused =
                [this](auto& asked, auto& reply) {
                    // Only the battle that was shown has a scene to leave. One that was refused
                    // before it was shown, or fought unseen, just gets the message.
                    if (asked.battle == last_)
                        quitBattleScene();
                    refused(*asked.battle, reply.msg);
                },
            .isKept = isKept};
}

// The result of an earlier session's battle may reach the server only at this sign-in. The player's data hold it
// already, so he is only told of it.
void UserBattleMgr::onLogin(const LoginBlocks&, Hold)
{
    // Takes one belated answer after the other until none is left. Each is copied into its
    // listener and told when the player enters the city.
    while (const auto told = game.network.takeBelated(action::endBattle.name))
        game.events.addTaskListener(*this, PlotEvent::EnterCity, [this, reply = *told](const TaskEvent& entered) {
            // Removed first, so that the next visit to the city doesn't tell it again.
            entered.removeMe();
            if (!reply.success())
                return showRefusal(game, reply.msg);
            // There is no `LastBattle` from the earlier session to fill gaps from, so the plain
            // result is read here and not `resultOf`.
            const BattleServerResult result = readResult(reply.info);
            const char* how = result.won() ? "battle_late_win" : "battle_late_defeat";
            game.prompts->tell(how, [this, drops = dropsOf(result)] {
                if (!drops.empty())
                    showRewards(game, {drops});
            });
        });
}

UserBattleMgr::Asked::Asked(const Value& params, std::shared_ptr<LastBattle> its)
    : map(params.get<std::map<std::string, Value>>()), battle(std::move(its))
{
}

const BattleKind& UserBattleMgr::kindOf(const LastBattle& battle) const
{
    return battleKind(game.device.tables, battle.request.order.battle_type);
}

// A battle that is begun from within another leads back to where that one came from.
std::shared_ptr<LastBattle> UserBattleMgr::plan(BattleRequest request) const
{
    // A scene that the request names is kept. Otherwise a battle begun in scene A leads back to A,
    // and so does the next one begun from its result window, although the current scene is then
    // the battle.
    if (const BaseScene* scene = game.scenes.getScene(); scene && request.scene_id.empty())
        request.scene_id = scene->getSceneId() == battleScene && last_ ? last_->request.scene_id : scene->getSceneId();
    return std::make_shared<LastBattle>(LastBattle{.request = std::move(request)});
}

std::shared_ptr<LastBattle> UserBattleMgr::plan(const BattleReplay& replay) const
{
    auto battle =
        plan(BattleRequest{.order = {.battle_type = replay.battle_type, .map_id = replay.map_id}, .back = replay.back});
    battle->enemyName = replay.enemyName, battle->guildName = replay.guildName;
    battle->isHistory = true;
    return battle;
}

// ---- The way in

void UserBattleMgr::startBattleToServer(BattleRequest request)
{
    const auto battle = plan(std::move(request));
    const BattleKind& kind = kindOf(*battle);
    // The server needs no start from here: the order itself is the report, and it goes without a
    // record. The event before a battle is left out as well.
    if (kind.fought == BattleKind::Fought::byServer)
        return report(battle, {});
    game.events.dispatchEvent({PlotEvent::PreEnterBattle});
    attackPreInfo_({startParams(kind, battle->request.order), battle});
}

void UserBattleMgr::startBattle(BattleRequest request, Value start)
{
    begun(plan(std::move(request)), start);
}

void UserBattleMgr::pkPlayBack(BattleReplay replay, const std::string& pk_key, Value more)
{
    if (pk_key.empty())
        return;
    // These two replace entries of the same name in `more`.
    more.update({{"pk_key", pk_key}, {"type", replay.battle_type}});
    const auto battle = plan(replay);
    battle->isPast = true;
    playBack_({more, battle});
}

void UserBattleMgr::playBack(BattleReplay replay)
{
    watch(plan(replay), replay.start);
}

// Works on the ledger alone and runs as part of a rule, both when a battle begins and when it is
// settled. The formation manager hears of it in `formationSaved`, after the server has agreed.
void UserBattleMgr::saveFormation(Ledger& me, const LastBattle& battle) const
{
    if (const auto saved = formationIn(kindOf(battle), battle.request.order))
        followTeams(me, *saved);
}

void UserBattleMgr::formationSaved(LastBattle& battle)
{
    if (const auto saved = formationIn(kindOf(battle), battle.request.order))
        game.get<FormationMgr>().confirm(*saved,
                                         {saved->form, {{saved->form, entryOf(placementOf(saved->form_json))}}});
    // `begun` and `settled` both come through here. Once confirmed, the placement is dropped from
    // the order, so it isn't carried into the report or into another fight with the same request.
    battle.request.order.form_json.reset();
}

void UserBattleMgr::begun(const std::shared_ptr<LastBattle>& battle, const Value& start)
{
    formationSaved(*battle);
    battle->start = completed(start);
    // The server may turn the battle into another type than was asked for. This has to happen
    // before `kindOf` is asked below, as it goes by the type in the order.
    if (const Value type = battle->start.value("pk_type", Value()); !type.is_null())
        battle->request.order.battle_type = readWire<BattleType>(type, "pk_type");
    // Nothing is fought here, yet a record is sent: the text "null". A battle by the server, in
    // contrast, is reported with no `attack_json` at all.
    if (kindOf(*battle).fought == BattleKind::Fought::unseen)
        report(battle, "null");
    else if (battle->request.unwatched)
        fightUnwatched(battle);
    else
        show(battle, false);
}

void UserBattleMgr::fightUnwatched(const std::shared_ptr<LastBattle>& battle)
{
    // The worker gets the tables and the start data as its own captures and doesn't touch the
    // manager. Both armies' fight runs in a plain loop, with `autoBattle` before each step, until
    // the state says that it is over.
    game.device.workers.run(
        *this,
        [tables = game.get<BattleSetMgr>().tables(), start = battle->start] {
            sim::Battle fight(*tables, sim::readStartData(start));
            for (; !fight.state().over; fight.mainLoop())
                fight.autoBattle();
            return recordOf(fight.state().statistics);
        },
        [this, battle](const std::optional<std::string>& record) {
            // Without a record there is nothing to report, so the battle ends like one that the
            // server has refused.
            record ? report(battle, *record) : refused(*battle, badRequest);
        });
}

void UserBattleMgr::watch(const std::shared_ptr<LastBattle>& battle, const Value& start)
{
    battle->start = completed(start);
    // An old battle was never settled in this session, so its result is read from the stored data.
    // One that the server has just fought has its result from `settled` already.
    if (battle->isHistory)
        battle->result = readResult(battle->start);
    show(battle, true);
}

void UserBattleMgr::show(std::shared_ptr<LastBattle> battle, bool isReplay)
{
    last_ = std::move(battle);
    // Listeners of the battle shown before would otherwise still answer to the events of this one,
    // for instance when the last battle is replayed from its own result window.
    showing_.endTies();
    const BattleOrder& order = last_->request.order;
    game.scenes.enterNextScene(battleScene,
                               BattleArgs{.start = last_->start,
                                          .type = order.battle_type,
                                          .battleId = order.b_id,
                                          .mapId = order.map_id,
                                          .isReplay = isReplay,
                                          .isPast = last_->isPast,
                                          .autoFightLock = order.autoFightLock.value_or(false),
                                          .enemyName = last_->enemyName,
                                          .guildName = last_->guildName,
                                          .ended = [this, isReplay](auto& outcome) { battleEnd(outcome, isReplay); },
                                          .quit = [this] { quitBattleScene(); }});
}

// ---- The end

void UserBattleMgr::battleEnd(const BattleOutcome& outcome, bool isReplay)
{
    last_->statistics = outcome.statistics;
    last_->watchedFrom = outcome.ownCamp;
    last_->timeUp = outcome.timeUp;
    const Event ended{PlotEvent::PreBattleEnd, {{"result", outcome.statistics.winner}}};
    // Kinds without a result end here: the event goes out, then the scene is left, and nothing is
    // reported.
    if (!kindOf(*last_).result)
        return game.events.dispatchTaskEvent(showing_, ended, [this] { quitBattleScene(); });
    // A replay isn't reported again. One from history has only its analysis to show, any other the
    // result that is known already.
    if (isReplay)
        return last_->isHistory ? showDamageAnalysis() : showBattleEndResult();

    // Puts what was done in the fight into the start data, which makes them a replay.
    // `replayLastBattle` shows just these data later.
    last_->start["replay"] = sim::writeStatistics(outcome.statistics)["replay"];
    // The battle and its record are captured now, since listeners to the event may hold up what
    // follows.
    game.events.dispatchTaskEvent(showing_, ended, [this, battle = last_, record = recordOf(outcome.statistics)] {
        direct_fight || battle->isTest ? quitBattleScene() : report(battle, record);
    });
}

// The record goes along only if there is one; an empty `std::optional` leaves `attack_json` out.
// Battles fought on the screen take `attack_`, all others `order_`.
void UserBattleMgr::report(const std::shared_ptr<LastBattle>& battle, const std::optional<std::string>& record)
{
    Value params = endParams(kindOf(*battle), battle->request.order);
    if (record)
        params["attack_json"] = *record;
    (kindOf(*battle).fought == BattleKind::Fought::onScreen ? attack_ : order_)({params, battle});
}

void UserBattleMgr::settle(Ledger& me, const LastBattle& battle, const Value& info) const
{
    // Worked out here on its own, because the battle gets its `result` only in `settled`.
    const BattleServerResult result = resultOf(battle, info);
    saveFormation(me, battle);
    // Only kinds with a preset formation lose soldiers here. A battle by the server has no start
    // data yet, so the camps are read from its replay.
    if (kindOf(battle).formation == FormationProxyType::PRESET)
        sufferLosses(me, completed(battle.start.is_null() ? result.replay_data : battle.start), result);
    // A rule in the request takes the place of the usual grant, so it has to hand out the drops
    // itself if there are to be any.
    if (battle.request.rule)
        battle.request.rule(me, battle.request.order, result);
    else
        me.grant(dropsOf(result));
}

void UserBattleMgr::settled(const std::shared_ptr<LastBattle>& battle, const Value& info)
{
    formationSaved(*battle);
    // Stored before anything else looks at it: the request's `done`, the result window and the way
    // out all read this one.
    const BattleServerResult& result = battle->result.emplace(resultOf(*battle, info));
    const BattleKind& kind = kindOf(*battle);
    if (battle->request.done)
        guard("battle", [&] { battle->request.done(battle->request.order, result); });
    // A battle by the server is shown only now, when its outcome is settled. The rank of the harm
    // is asked for alongside and written into the battle when it comes.
    if (kind.fought == BattleKind::Fought::byServer && result.replay_data.is_object()) {
        watch(battle, result.replay_data);
        // If the battle isn't the one on screen no window opens; whoever asked has been told
        // through `done`.
        harmRank_({Value::object(), battle});
    } else if (battle == last_) {
        showBattleEndResult();
    }
    if (!kind.event.empty())
        game.events.dispatchEvent({kind.event, {{"data", info}}});
}

// The message comes first. Only the one code that says the opponent has moved also goes out as an
// event, and the request's own handler is called last, if it has one.
void UserBattleMgr::refused(const LastBattle& battle, const std::string& msg)
{
    showRefusal(game, msg);
    if (msg == opponentHasMoved)
        game.events.dispatchEvent({opponentHasMoved});
    if (battle.request.refused)
        battle.request.refused();
}

void UserBattleMgr::showBattleEndResult()
{
    // `last_->result` must be there by now. `settled` or, for old battles, `watch` has filled it.
    game.events.dispatchTaskEvent(showing_, {PlotEvent::BattleEnd, {{"result", last_->result->win}}},
                                  [this] { openResult(); });
}

void UserBattleMgr::openResult()
{
    if (game.scenes.getScene()->getSceneId() != battleScene)
        return; // he has gone meanwhile
    // While a completed task is still to be shown the window waits. The end of that effect calls
    // this method again, which then checks the scene and the flag anew.
    if (!bShowTaskComplete)
        return openWayOut(*this, showing_, resultView);
    game.events.addTaskListener(showing_, "TASK_COMPLETE_EFT_OVER", [this](const TaskEvent& over) {
        over.removeMe();
        openResult();
    });
    // Sent after the listener is in place, so that an effect that ends at once isn't missed.
    game.events.dispatchEvent({PlotEvent::BattlePlotEnd});
}

// ---- Afterwards

void UserBattleMgr::replayLastBattle()
{
    if (!last_)
        return;
    last_->isPast = true;
    show(last_, true);
}

void UserBattleMgr::fightAgain()
{
    // A request without `mayFightAgain` may always be repeated. It goes out as a copy with its
    // `scene_id` filled in, so the new battle leads back to the same place.
    if (last_ && (!last_->request.mayFightAgain || last_->request.mayFightAgain()))
        startBattleToServer(last_->request);
}

void UserBattleMgr::showDamageAnalysis()
{
    // For an old battle the analysis is the last window and so the way out. Otherwise it just
    // opens in the current scene.
    if (last_->isHistory)
        openWayOut(*this, showing_, analysisView);
    else
        game.scenes.getScene()->views.open(analysisView);
}

void UserBattleMgr::quitBattleScene()
{
    // First of all, or closing the windows could make the listener of `openWayOut` bring one back.
    showing_.endTies();
    if (!last_)
        return game.user.enterCityScene();
    // A battle begun in scene A leaves by the route "back_to_A". If there is no such route, or it
    // can't be taken, the city is the way out.
    const std::string route = "back_to_" + last_->request.scene_id;
    const bool hasWay = game.routes.leadsAnywhere(route);
    // Has to be arranged before the scene changes, for it concerns the next scene.
    if (last_->request.back)
        game.scenes.openViewInNextScene(hasWay ? last_->request.scene_id : User::cityScene, last_->request.back);
    // The route hears of the outcome only if the battle has a result and doesn't come from
    // history; else it gets an empty object.
    const Value told = last_->result && !last_->isHistory ? Value{{"win", last_->result->win}} : Value::object();
    if (!hasWay || !game.routes.goTo(route, told))
        game.user.enterCityScene();
}

void UserBattleMgr::startTestBattle(BattleRequest request, Value start)
{
    const auto battle = plan(std::move(request));
    // Set before `begun`, which may show the battle straight away. `battleEnd` then leaves the
    // scene without a report.
    battle->isTest = true;
    begun(battle, start);
}

}
