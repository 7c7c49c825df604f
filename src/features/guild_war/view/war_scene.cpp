/*
 * Builds the battlefield from the war manager's field and turns taps on it into requests. The
 * constructor places the portals, then the lords, towers and spots, and binds itself to the
 * field's containers, so later changes there reach the map. A tap travels as an event to takeTaps,
 * which walks the player's lord to the goal and, where the goal can change meanwhile, checks the
 * field again on arrival. News that must outlast a fight waits in the manager until onEnter shows
 * it.
 */
#include "guild_war/view/war_scene.h"

#include "battle/model/battle_mgr.h"
#include "chat/model/chat_mgr.h"
#include "core/parsing.h"
#include "game/plot_event.h"
#include "hub/view/townscape.h"
#include "ui/icons/player_head.h"
#include "ui/look.h"
#include "ui/notices/notices.h"
#include "ui/windows/message_box.h"
#include "vip/model/vip_mgr.h"

namespace vq
{

namespace
{

// Nine cells squared. It is compared with >=, so exactly nine cells away is already too far.
constexpr int withinReach = 81; // squared cells between where a lord was tapped and where he is met

MapPolicy warPolicy(Game& game)
{
    return {.mpt = fmt::format("{}_map.mpt", warMapId),
            .moves = MapPolicy::Moves::paths,
            .destinationFlag = true,
            .ActorBase = [&game](const ActorOptions& options) -> std::unique_ptr<CamelotActor> {
                // The map gets its actors from here as GuildWarActor, and the cast in actorOf
                // rests on that. The title is cleared in a copy, as the options come in const.
                ActorOptions untitled = options;
                untitled.title.clear();
                return std::make_unique<GuildWarActor>(game, untitled);
            },
            .computerActorPriority = [](const MapActor&) { return Crowd::alwaysShown; }};
}

int squaredDistance(Cell a, Cell b)
{
    return (a.x - b.x) * (a.x - b.x) + (a.y - b.y) * (a.y - b.y);
}

}

GuildWarScene::GuildWarScene(Game& its, const ViewArgs&)
    : GameScene(its, GuildWarMgr::SCENE), war_(its.get<GuildWarMgr>()), map_(add<WalkingMap>(its, warPolicy(its)))
{
    for (const auto& [group, guild] : war_.war().group_list)
        exits_[group] = &map_.place<GuildWarPortal>(cellOf(campOf(group)), group);
    // Lords come before towers: followTowers looks up their actors to show who is taking a tower,
    // and would find none yet.
    followLords();
    followTowers();
    followSpots();
    addTownscape(map_);
    addWarDisplay(*this);
    addNetStateIcon(game.get<ChatMgr>().ping());
    takeTaps();
    followFights();
    map_.actorMove.bind(*this, [this](const std::vector<Pixel>& path) { war_.actorMove(path); });
    map_.cannotFindPath.bind(*this, [this](Cell goal) { leaveCamp(goal); });

    game.events.addTaskListener(*this, PlotEvent::EnterBackground, [this](auto&) { war_.leave(); });
    game.events.addTaskListener(*this, PlotEvent::EnterForeground, [this](auto&) {
        game.get<VipMgr>().initVip();
        war_.login();
    });
    // The listener removes itself first, so a second failure can't put another box over this one.
    game.events.addTaskListener(*this, GuildWarMgr::CONNECT_FAILED, [this](const TaskEvent& failed) {
        failed.removeMe();
        war_.leave();
        createMsgBox(game, {.text = "allianceBattle_tips66"}, *this,
                     [this](const MsgBoxAnswer&) { game.user.enterCityScene(); });
    });
}

void GuildWarScene::onEnter()
{
    game.get<VipMgr>().initVip();
    game.device.music.playMusic("guildWarBg");
    GameScene::onEnter();
    // Read and emptied in one step, so that coming back to the scene again doesn't repeat old
    // news.
    if (!war_.pendingMessage.empty())
        game.prompts->showMsg(std::exchange(war_.pendingMessage, {}));
    if (const auto kill = std::exchange(war_.pendingKill, {}))
        tellKill(*kill);
}

void GuildWarScene::onExit()
{
    war_.leave();
    GameScene::onExit();
}

Cell GuildWarScene::cellOf(int place) const
{
    const WarMap::Dot* dot = warMap(game.device.tables).find(place);
    // A place missing from the table falls back to cell 1, 1.
    return dot ? map_.grid.netPixel2Grid({dot->x, dot->y}) : Cell{1, 1};
}

// Gives null when nobody with this uid stands on the map, so callers check before use.
GuildWarActor* GuildWarScene::actorOf(const std::string& uid) const
{
    return static_cast<GuildWarActor*>(map_.crowd.find(uid));
}

bool GuildWarScene::canOpenFormation() const
{
    // A player without a lord or a known group, or a camp missing from the table, meets no limit.
    const WarField::Lord* own = war_.field.lords.find(game.user.uid());
    const int group = own ? war_.groupOf(own->gid) : 0;
    const WarMap::Dot* camp = warMap(game.device.tables).find(campOf(group));
    if (group == 0 || !camp)
        return true;
    // The table's y runs the other way from the map's nodes, so it is flipped before measuring.
    // The edge counts as inside: with radius 200, a distance of 200 still passes.
    const Vec2 middle{camp->x, map_.grid.getFlipY(camp->y)};
    return distance(map_.getLordActor()->pos(), middle) <= camp->radius;
}

// Hidden exits also stop leaveCamp, which looks at their visibility before it leads anyone out.
void GuildWarScene::switchPortal(bool open)
{
    for (const auto& [group, exit] : exits_)
        exit->visible(open);
}

// ---- Who and what is there

void GuildWarScene::followLords()
{
    const auto& lords = war_.field.lords;
    const std::string me = game.user.uid();
    // The actor has to exist before showLord, which finds it by uid. me is captured by value
    // because the callback outlives this function.
    const auto admit = [this, me](const std::string& uid, const WarField::Lord& lord) {
        if (uid == me)
            map_.initPlayer(map_.fromWire(lord));
        else
            map_.crowd.createActor(lord);
        showLord(uid, lord);
    };
    for (const auto& [uid, lord] : lords)
        admit(uid, lord);
    lords.bindAdd(*this, admit);
    lords.bindSet(*this, [this](const std::string& uid, const WarField::Lord& lord) { showLord(uid, lord); });
    lords.bindRemove(*this, [this](const std::string& uid, auto&) { map_.crowd.removeActor(uid); });
    // After a broken line everybody stands where the server has him.
    war_.reentered.bind(*this, [this, &lords] {
        // Actors are set down without a walk, and the others' looks are refreshed, as both may
        // have changed while the line was down.
        for (const auto& [uid, lord] : lords)
            if (GuildWarActor* actor = actorOf(uid)) {
                actor->mapMoveTo(map_.fromWire(lord));
                if (!actor->isPlayer)
                    actor->change(lord.look());
            }
        map_.lookAtGrid(map_.getLordActor()->getGridPos(), 0);
    });
    war_.field.moved.bind(*this, [this](const ActorMove& move) { map_.crowd.onActorMove(move); });
    war_.field.jumped.bind(*this, [this, me](const std::string& uid, MapPoint to) {
        if (GuildWarActor* actor = actorOf(uid))
            actor->mapMoveTo(map_.fromWire(to));
        if (uid == me)
            map_.lookAtGrid(map_.fromWire(to), 0);
    });
}

void GuildWarScene::showLord(const std::string& uid, const WarField::Lord& lord)
{
    GuildWarActor* actor = actorOf(uid);
    if (!actor)
        return;
    actor->show(lord, war_.groupOf(lord.gid));
    // This runs at each change of a lord, so an area that already takes touches is left alone and
    // its click isn't bound again.
    if (actor->isPlayer || actor->touchArea().takesTouches())
        return;
    actor->touchArea().onClick([this, uid](const Touch&) {
        game.events.dispatchEvent({GuildWarActor::EVENT_ON_CLICK, {{"actor", uid}}});
    });
    giveWay(actor->touchArea(), uid);
}

void GuildWarScene::followTowers()
{
    const auto showSeizing = [this](int id, const WarField::Tower& tower) {
        const WarRules& rules = warRules(game.device.tables);
        const int seconds = isScoreTower(id) ? rules.score_tower_time : rules.scout_tower_time;
        for (const auto& [uid, since] : tower.seized)
            if (GuildWarActor* actor = actorOf(uid))
                actor->showSeizing(since, seconds);
        // A lord who has left this tower may be taking another one now.
        for (const auto& [uid, lord] : war_.field.lords)
            if (GuildWarActor* actor = actorOf(uid); actor && !war_.isSeizing(uid))
                actor->showSeizing({}, 0);
    };
    const auto put = [this, showSeizing](int id, const WarField::Tower& tower) {
        towers_[id] = &map_.place<GuildTower>(cellOf(id), id, war_.groupOf(tower.gid));
        giveWay(*towers_[id]->child("tap"));
        showSeizing(id, tower);
    };
    for (const auto& [id, tower] : war_.field.towers)
        put(id, tower);
    war_.field.towers.bindAdd(*this, put);
    war_.field.towers.bindSet(*this, [this, showSeizing](int id, const WarField::Tower& tower) {
        // at() counts on put having placed this tower before its first change.
        towers_.at(id)->updateGid(war_.groupOf(tower.gid));
        showSeizing(id, tower);
    });
    war_.captured.bind(*this, [this](int id) { tellCapture(id); });
}

void GuildWarScene::followSpots()
{
    // Blessings and guards share this code and spots_, which is keyed by place alone. One place
    // must not hold both, or the later one would remove the earlier.
    const auto follow = [this](const BindableArray<std::string, int>& spots, auto make) {
        const auto put = [this, make](int place, const std::string& id) {
            // A changed spot comes through here as well: the old object goes first so that two
            // don't stand on one cell. It is held weakly because it may be gone already.
            if (Weak<MapObject>& old = spots_[place]; old)
                old->removeNow();
            spots_[place] = make(cellOf(place), place, id);
            giveWay(*spots_[place]->child("tap"));
        };
        for (const auto& [place, id] : spots)
            put(place, id);
        spots.bindAdd(*this, put);
        spots.bindSet(*this, put);
        spots.bindRemove(*this, [this](int place, auto&) {
            if (Weak<MapObject>& gone = spots_[place]; gone)
                gone->removeNow();
        });
    };
    follow(war_.field.blessings, [this](Cell cell, int place, const std::string& id) -> MapObject& {
        return map_.place<GuildWarBuff>(cell, place, id);
    });
    follow(war_.field.guards, [this](Cell cell, int place, const std::string& id) -> MapObject& {
        return map_.place<GuildWarNPC>(cell, place, id);
    });
}

// ---- What the player does

bool GuildWarScene::canFight(const WarField::Lord& lord) const
{
    const WarField::Lord* own = war_.field.lords.find(game.user.uid());
    // Doesn't look at safeUntil: such a lord still takes the tap, and attack tells the player why
    // nothing happens.
    return own && lord.gid != own->gid && !lord.isDead();
}

// Lets a tap in a crowd reach a lord who can be fought. When an ally or a tower covers a foe, the
// covering area refuses the new touch; a lord who can himself be fought keeps it. Touches past
// their beginning are accepted, so one in progress isn't dropped halfway.
void GuildWarScene::giveWay(Node& tapArea, const std::string& uid)
{
    tapArea.onTouchFirst([this, uid](const Touch& touch) {
        const auto isMeant = [&](const auto& it) {
            GuildWarActor* actor = actorOf(it.first);
            return canFight(it.second) && actor && actor->touchArea().containsWorld(touch.at());
        };
        const WarField::Lord* here = war_.field.lords.find(uid);
        return !touch.began() || (here && canFight(*here)) || std::ranges::none_of(war_.field.lords, isMeant);
    });
}

// then may run only after a long walk, so what it needs must be checked inside it. A dead lord
// neither walks nor acts.
void GuildWarScene::goTo(Cell stop, std::function<void()> then)
{
    const CamelotActor& lord = *map_.getLordActor();
    if (lord.isDead())
        return;
    // The search ends on the lord's own cell, so there is no walk to wait for.
    if (findWalkablePath(map_.grid, lord.getGridPos(), stop) == lord.getGridPos())
        return then();
    map_.playerRunTo(stop, std::move(then));
}

// On foot nobody leaves a camp. So a goal outside counts as a tap on the light in the camp's middle, which leads out.
void GuildWarScene::leaveCamp(Cell goal)
{
    const WarField::Lord* own = war_.field.lords.find(game.user.uid());
    const auto exit = exits_.find(own ? war_.groupOf(own->gid) : 0);
    // The camp's own cell is excluded because the portal's handler walks there: if that walk
    // failed and came back here, the two would call each other without end.
    if (exit != exits_.end() && exit->second->visible() && canOpenFormation() && goal != cellOf(campOf(exit->first)))
        game.events.dispatchEvent({GuildWarPortal::EVENT_ON_CLICK, {{"portal", exit->first}}});
}

void GuildWarScene::takeTaps()
{
    const auto on = [this](const char* event, auto step) { game.events.addTaskListener(*this, event, step); };
    const auto beside = [this](Cell thing) {
        return approachCell(map_.grid, map_.getLordActor()->getGridPos(), thing);
    };
    on(GuildTower::EVENT_ON_CLICK, [this, beside](const TaskEvent& tap) {
        const int tower = tap.event.get<int>("tower");
        goTo(beside(cellOf(tower)), [this, tower] {
            const WarField::Lord* own = war_.field.lords.find(game.user.uid());
            // The tower may have fallen to the player's own guild during the walk, and then there
            // is nothing to seize. A gid of 0 seizes nothing either.
            if (own && own->gid != 0 && own->gid != war_.field.towers.get(tower).gid)
                war_.seizeTower(tower);
        });
    });
    on(GuildWarBuff::EVENT_ON_CLICK, [this](const TaskEvent& tap) {
        const int place = tap.event.get<int>("buff");
        goTo(cellOf(place), [this, place] {
            if (war_.field.blessings.contains(place))
                war_.setBuff(place);
        });
    });
    on(GuildWarNPC::EVENT_ON_CLICK, [this, beside](const TaskEvent& tap) {
        const int place = tap.event.get<int>("npc");
        goTo(beside(cellOf(place)), [this, place] {
            if (war_.getState() == GuildWarMgr::STATE_LOGIN && war_.field.guards.contains(place))
                war_.attackNPC(place);
        });
    });
    on(GuildWarPortal::EVENT_ON_CLICK, [this](const TaskEvent& tap) {
        const int group = tap.event.get<int>("portal");
        goTo(cellOf(campOf(group)), [this, group] {
            const Cell landing = cellOf(landingOf(group));
            // The lord stays put until the manager runs the callback; the tap alone doesn't move
            // him.
            war_.actorJump(landing, [this, landing] {
                map_.getLordActor()->mapMoveTo(landing);
                map_.lookAtGrid(landing);
            });
        });
    });
    on(GuildWarActor::EVENT_ON_CLICK, [this](const TaskEvent& tap) {
        const std::string uid = tap.event.get<std::string>("actor");
        if (const GuildWarActor* actor = actorOf(uid))
            goTo(actor->getGridPos(), [this, uid, at = actor->getGridPos()] { attack(uid, at); });
    });
}

// Only if the other lord is still near the cell where he was tapped.
void GuildWarScene::attack(const std::string& uid, Cell seenAt)
{
    const GuildWarActor* actor = actorOf(uid);
    const WarField::Lord* foe = war_.field.lords.find(uid);
    const WarField::Lord* own = war_.field.lords.find(game.user.uid());
    // Ends without a word. Seen at 10, 10 and now at 18, 14, the foe is at 64 + 16 = 80 and can be
    // attacked; at 19, 10 it is 81 and the tap is dropped.
    if (!actor || !foe || !own || war_.getState() != GuildWarMgr::STATE_LOGIN ||
        squaredDistance(actor->getGridPos(), seenAt) >= withinReach)
        return;
    // The first reason that fits is told, so a foe who is both protected and dead gives the
    // message for protection.
    if (foe->gid == own->gid)
        game.prompts->showMsg("group_war_1003");
    else if (foe->safeUntil > game.serverTime.now())
        game.prompts->showMsg("group_war_1004");
    else if (foe->isDead())
        game.prompts->showMsg("group_war_1017");
    else
        war_.attack(uid);
}

// ---- What he is told and shown

void GuildWarScene::followFights()
{
    war_.fought.bind(*this, [this](const WarFight& fight, const std::string& foe, int camp) {
        // A fight that comes while another is loading isn't shown.
        if (game.scenes.getScene() == this)
            watch(fight, foe, camp);
    });
    war_.killed.bind(*this, [this](const WarKill& kill) { tellKill(kill); });
}

void GuildWarScene::watch(const WarFight& fight, const std::string& foe, int camp)
{
    const WarField::Lord* other = war_.field.lords.find(foe);
    // Win 2 with camp 1 leaves a message for later, win 1 doesn't. The foe's name is read now, as
    // he may have left the field by the time it is shown.
    if (fight.win != camp && other)
        war_.pendingMessage =
            tr("allianceBattle_tips38", other->n, Markup{convertColor2(lightWarColour(war_.groupOf(other->gid)))});
    game.get<UserBattleMgr>().playBack({.battle_type = BattleType::pvpGuildwar,
                                        .start = parseOutside(fight.battleData),
                                        .enemyName = other ? other->n : "",
                                        .guildName = other ? other->g : ""});
}

void GuildWarScene::tellKill(const WarKill& kill)
{
    const WarField::Lord* lord = war_.field.lords.find(kill.uid);
    if (!lord)
        return;
    constexpr Size card{267, 92};
    auto notice = std::make_unique<Sprite>("toast");
    notice->size(card).name("kill");
    notice->add<QEPlayerHead>().show(game, {.head = headAbove(lord->c)}).size(72, 72).pos(46, 46);
    // A line starts at 92, right of the head, and shrinks to 166 wide, which ends it at 258 on a
    // card of 267.
    const auto write = [&](float height, const char* colour) -> QELabel& {
        auto& label = notice->add<QELabel>(
            TextOptions{.color = colour, .face = "bold", .outline = "darkbrown", .shrink = 166, .align = "left"});
        label.anchor(0, 0.5f).pos(92, height);
        return label;
    };
    write(60, "white").plain(lord->n).color(lightWarColour(war_.groupOf(lord->gid)));
    write(32, "goldwhite").setString(fmt::format("word_kill_{}", kill.type));
    showNodeMsg(game, std::move(notice));
}

// Towers change hands so often that only the latest news stands there, beside what the player is told about himself.
void GuildWarScene::tellCapture(int tower)
{
    // The new owner is read from the field, so the field has to be updated before captured is
    // raised.
    const int group = war_.groupOf(war_.field.towers.get(tower).gid);
    const auto guild = war_.war().group_list.find(group);
    if (guild == war_.war().group_list.end() || views.top())
        return;
    // The older notice may have gone by itself, so the weak reference is tested first.
    if (capture_)
        capture_->removeNow();
    constexpr float width = 267, sign = 46, edge = 8;
    auto notice = std::make_unique<Sprite>("toast");
    // The words wrap at 267 - 46 - 8 = 213, between the sign and the edge.
    auto& words = notice->add<QELabel>(TextOptions{
        .size = "qe_16", .face = "bold", .outline = "darkbrown", .wrap = width - sign - edge, .align = "left"});
    words.plain(tr("allianceBattle_tips34", guild->second.g_name, tr(fmt::format("tower_name_{}", tower))));
    // Measured after the words are set, as the card grows with them: a text 40 high makes a card
    // of 56.
    const float height = words.textSize().height + 2 * edge;
    words.color(lightWarColour(group)).anchor(0, 0.5f).pos(sign, height / 2);
    notice->add<Sprite>(fmt::format("war_mark_tower_{}", group)).pos(sign / 2, height / 2);
    notice->size(width, height).name("capture");
    // Taken before the move below, which leaves notice empty.
    capture_ = *notice;
    showNodeMsg(game, std::move(notice));
}

}
