/*
 * Runs the plain where the lords fight the giant, joining the walking map, the HUD over it and the
 * messages of WorldBossMgr. Entering logs in, and the reply fills bosses_, the things on the map
 * and the markers on the small one. After a change of health updateBossInfo works out from bosses_
 * whether the giant is shielded, what the HUD shows and whether the fight is over. isOver_ keeps
 * the closing message from coming twice, until the next login clears it.
 */
#include "world_boss/view/boss_scene.h"

#include "battle/model/battle_mgr.h"
#include "chat/view/chat.h"
#include "core/parsing.h"
#include "game/plot_event.h"
#include "hub/view/townscape.h"
#include "ui/windows/message_box.h"
#include "world_boss/view/boss_hud.h"

namespace vq
{

namespace
{

std::unique_ptr<WorldBossHud> makeHud(Game& game, WalkingMap& map)
{
    auto hud = std::make_unique<WorldBossHud>(game, map);
    hud->prepare();
    return hud;
}

}

// map_ is declared before hud_ in the class and so is made first, which the HUD needs, since it is
// built from the map.
WorldBossScene::WorldBossScene(Game& its, const ViewArgs&)
    : GameScene(its, WorldBossMgr::scene), giants_(its.get<WorldBossMgr>()),
      map_(add<WalkingMap>(its, MapPolicy{.mpt = "20002_map.mpt"})),
      hud_(static_cast<WorldBossHud&>(getUILayer().addChild(makeHud(its, map_), -1)))
{
    hud_.pos(game.stage.centre()).name("hud");
    // present() gives the giant but not his number, so he is looked for by address. With nobody
    // there number_ stays 0, which the selection window takes as no choice.
    for (const auto& [number, boss] : giants_.bosses)
        if (&boss == giants_.present())
            number_ = number;
    const BossRules::Place& giant = worldBossRules(game.device.tables).pos_list.at(giantPlace);
    map_.lookAtPixel({float(giant.at("x")), map_.grid.getFlipY(float(giant.at("y")))}, 0);
    addTownscape(map_);
    letSpeak(map_);
    listen();
    map_.actorMove.bind(*this, [this](const std::vector<Pixel>& points) { giants_.actorMove(points); });
    hud_.left.bind(*this, [this] { quitScene(); });
    hud_.timeUp.bind(*this, [this] { forceQuite(false); });
    game.events.addTaskListener(*this, BossThing::EVENT_ON_CLICK, [this](const TaskEvent& tap) {
        constexpr double doubleTap = 1; // seconds in which a second tap doesn't strike again
        // Each tap sets struckAt_, ignored ones too, so quick tapping strikes once: after a pause,
        // of taps at 10.0, 10.8 and 11.6 only the first goes through.
        if (game.device.clock.now() - std::exchange(struckAt_, game.device.clock.now()) > doubleTap)
            giants_.attackBoss(tap.event.get<std::string>("boss"));
    });
    game.events.addTaskListener(*this, PlotEvent::EnterBackground, [this](const TaskEvent&) { giants_.leave(); });
    // Coming back logs in again, and onLogin puts right what was missed in the background.
    game.events.addTaskListener(*this, PlotEvent::EnterForeground, [this](const TaskEvent&) { giants_.login(); });
}

void WorldBossScene::listen()
{
    Crowd& crowd = map_.crowd;
    giants_.on(*this, giants::enter, [this](auto& reply) { onLogin(reply); });
    giants_.on(*this, giants::actorEnters, [&crowd](auto& player) { crowd.createActor(player); });
    giants_.on(*this, giants::actorMoves, [&crowd](auto& push) { crowd.onActorMove(push); });
    giants_.on(*this, giants::actorLeaves, [&crowd](auto& push) { crowd.removeActor(push.u); });
    giants_.on(*this, giants::strike, [this](auto& fight) { onAttackBoss(fight); });
    giants_.on(*this, giants::health, [this](auto& told) { onBossHPRefresh(told); });
    giants_.on(*this, giants::hit, [this](auto& hit) { onPlayerAttrRefresh(hit); });
    giants_.on(*this, giants::ranks, [this](auto& ranks) { hud_.showRanks(ranks); });
    // The hits on the beasts have told this already, unless one got lost.
    giants_.on(*this, giants::giantStirs, [this](auto&) {
        // Beasts already at 0 are passed over: setting 0 again would hide them at once and cut
        // short their fall.
        for (const auto& [kind, boss] : bosses_)
            if (!boss->isGiant && boss->health() > 0)
                boss->setHealth(0);
        updateBossInfo();
    });
}

void WorldBossScene::onEnter()
{
    GameScene::onEnter();
    game.device.music.playMusic("guildWarBg");
    giants_.login();
}

void WorldBossScene::onExit()
{
    giants_.leave();
    GameScene::onExit();
}

void WorldBossScene::setBackgroundVisible(bool seen)
{
    map_.visible(seen);
    hud_.visible(seen);
}

// The same after a lost connection: all that has changed meanwhile falls into place.
void WorldBossScene::onLogin(const BossMapEntered& reply)
{
    map_.crowd.reconcile({reply.actorList.begin(), reply.actorList.end()});
    map_.initPlayer(map_.fromWire({reply.x, reply.y}));
    // Must be cleared before updateBossInfo, which may find the giant dead and tell so at once.
    isOver_ = false;
    for (const BossOnMap& boss : reply.bossList)
        createBoss(boss);
    updateBossInfo();
    // The reply gives a span, while revives holds a moment of server time, or 0 for no wait. At
    // 1000 with 30 to wait it becomes 1030.
    giants_.revives = reply.reviveTime > 0 ? game.serverTime.now() + reply.reviveTime : 0;
}

void WorldBossScene::createBoss(const BossOnMap& boss)
{
    const auto& places = worldBossRules(game.device.tables).pos_list;
    const auto place = places.find(boss.BossPos);
    if (place == places.end())
        return;
    const Vec2 at{float(place->second.at("x")), map_.grid.getFlipY(float(place->second.at("y")))};
    // A later login names the same bosses again, so the old thing goes before a new one takes its
    // id.
    if (const auto known = bosses_.extract(boss.BossId))
        known.mapped()->removeNow();
    auto& thing = map_.place<BossThing>(map_.pixel2Grid(at), boss);
    thing.mapMoveToPixel(at);
    bosses_[boss.BossId] = &thing;
    hud_.mapView().initBoss(boss.BossId, at, thing.isGiant);
}

// While one of his beasts lives the giant can't be struck, and isn't called dead.
void WorldBossScene::updateBossInfo()
{
    const bool shielded =
        std::ranges::any_of(bosses_, [](const auto& it) { return !it.second->isGiant && it.second->health() > 0; });
    for (const auto& [kind, boss] : bosses_) {
        hud_.mapView().updateBoss(kind, boss->health() <= 0 || (boss->isGiant && shielded));
        if (!boss->isGiant)
            continue;
        boss->shield(shielded);
        hud_.showGiant(*boss, shielded);
        // The giant's 0 counts once the beasts are down: at 0 with a beast left at 5 he stays grey
        // and shielded, and nothing ends.
        if (boss->health() <= 0 && !shielded)
            forceQuite(true);
    }
}

void WorldBossScene::onBossHPRefresh(const BossHealth& told)
{
    const auto boss = bosses_.find(told.BossId);
    if (boss == bosses_.end() || !told.BossHp)
        return;
    boss->second->setHealth(*told.BossHp);
    updateBossInfo();
}

void WorldBossScene::onPlayerAttrRefresh(const BossHit& hit)
{
    // The player's own hits are not shown here, nor those of lords missing from the crowd, which
    // supplies the name. Health isn't touched; it comes with its own message.
    CamelotActor* lord = hit.u == game.user.uid() ? nullptr : map_.crowd.find(hit.u);
    const auto boss = bosses_.find(hit.BossId);
    if (lord && boss != bosses_.end())
        boss->second->showHit(lord->nameLabel().text(), hit.harm);
}

void WorldBossScene::onAttackBoss(const BossFight& fight)
{
    game.get<UserBattleMgr>().playBack(
        {.battle_type = BattleType::pvpWorldBoss, .start = parseOutside(fight.attackinfo)});
}

void WorldBossScene::quitScene()
{
    const bool goesOn =
        giants_.present() && std::ranges::any_of(bosses_, [](const auto& it) { return it.second->health() > 0; });
    if (!goesOn)
        return game.user.enterCityScene();
    askToConfirm(game, {.text = "WB_tips15"}, *this, [this] { game.user.enterCityScene(); });
}

void WorldBossScene::forceQuite(bool fallen)
{
    // Both the HUD's clock and the giant's fall end here, perhaps repeatedly as messages go on;
    // the first one picks the text.
    if (std::exchange(isOver_, true))
        return;
    createMsgBox(game, {.text = fallen ? "msg_code_239" : "msg_code_238"}, *this,
                 [this](const MsgBoxAnswer&) { giants_.openView(WorldBossMgr::SELECT, number_); });
}

}
