/*
 * Builds the hub on a walking map and turns taps and outside requests into walks that end in a
 * dialog, a gift or a portal. People and portals are laid first, since the lord's start cell and
 * the robots' goals are read from them. Walks pass through goTo, which acts at once when the lord
 * is near enough and otherwise gives the map a callback for his arrival. On leaving, his cell goes
 * to HubMgr, from where a later visit can start.
 */
#include "hub/view/hub_scene.h"

#include "chat/view/chat.h"
#include "city/model/city_mgr.h"
#include "game/plot_event.h"
#include "hub/model/hub_mgr.h"
#include "hub/model/king_gift_mgr.h"
#include "hub/view/townscape.h"
#include "login/view/update_reward.h"
#include "overlay/model/ui_mgr.h"
#include "overlay/view/overlay.h"
#include "walking/model/camelot_mgr.h"
#include "walking/view/walking.h"

namespace vq
{

namespace
{

constexpr Vec2 dungeonPortal{568, 2333}, cityPortal{4376, 3867}, SWORD_STONE_POS{1317, 1770};
// Six cells across and two down make 36 + 4 = 40 and still count; six and three make 45 and don't.
constexpr int withinCall = 40;              // squared cells
constexpr const char* swordTask = "MQ_161"; // on the way to it the lord draws the Lost Sword

MapPolicy hubPolicy()
{
    return {.mpt = "10002_map.mpt",
            .unit = MapPolicy::Unit::netPixel,
            .moves = MapPolicy::Moves::paths,
            .hideRules = true,
            .destinationFlag = true};
}

}

CamelotScene::CamelotScene(Game& its, const ViewArgs& args)
    : GameScene(its, hubScene), HubPlace(static_cast<BaseScene&>(*this)), map_(add<WalkingMap>(its, hubPolicy()))
{
    // This must come before startCell and initRobots: both look up the portals with `at`, which
    // throws when the entry is missing.
    initPeopleAndPortals();
    map_.initPlayer(startCell(args.as<HubEntry>().sceneType));
    addTownscape(map_);
    initRobots();
    initGift();
    takeTaps();
    addOverlay(*this);
    map_.setOff.bind(*this, [this](Cell to) { game.get<HubMgr>().walkBegan.raise(to.x, to.y); });
    game.events.addTaskListener(*this, PlotEvent::ForceGuideOver, [this](const TaskEvent&) { thankForUpdate(*this); });
}

void CamelotScene::initPeopleAndPortals()
{
    for (const auto& [id, row] : game.device.tables.get<NpcRow>())
        if (const int npc = std::stoi(id); row.castle == NpcRow::hub) {
            const Cell cell = map_.grid.netPixel2Grid({row.pos.x, row.pos.y});
            people_[npc] = &map_.place<CamelotNPC>(cell, npc, row);
        }
    for (const auto& [key, point] :
         {std::pair{CamelotPortal::DUNGEON, dungeonPortal}, {CamelotPortal::CITY, cityPortal}}) {
        portals_[key] = &map_.place<CamelotPortal>(map_.pixel2Grid(point), key);
        // The cell alone would round the place to the grid; this sets the portal on its exact
        // point.
        portals_[key]->mapMoveToPixel(point);
    }
    // Once the guide is over or the task is done, stone_ stays null, and doLordTakeSword then goes
    // straight on to its callback.
    if (game.get<CommunicateUIMgr>().tracked->guideOver || game.unlocks.reaches(Fact::taskDone, 1, swordTask))
        return;
    stone_ = &map_.place<CamelotLostSword>(map_.pixel2Grid(SWORD_STONE_POS), game.get<CamelotMgr>().getLordInfo().wp);
    stone_->mapMoveToPixel(SWORD_STONE_POS);
}

Cell CamelotScene::startCell(EnterPoint point) const
{
    const auto& last = game.get<HubMgr>().lastCell;
    switch (point) {
    case EnterPoint::dungeon:
        return portals_.at(CamelotPortal::DUNGEON)->getEnterPos(10);
    case EnterPoint::arena:
        return people_.at(arenaNpc)->getAreaPos();
    case EnterPoint::dnf:
        return people_.at(dungeonNpc)->getAreaPos();
    default:
        // An entry from the city starts at the city's portal even when a last cell is known. Other
        // points without a case of their own go back to the last cell, if there is one.
        if (last && point != EnterPoint::city)
            return {(*last)[0], (*last)[1]};
        return portals_.at(CamelotPortal::CITY)->getEnterPos(8);
    }
}

void CamelotScene::initRobots()
{
    Robots::Goals goals(people_.begin(), people_.end());
    // The portal shares the map with the people's ids, so a person with id 10000 would lose his
    // place to it.
    goals[Robots::portalGoal] = portals_.at(CamelotPortal::DUNGEON);
    auto& robots = add<Robots>(map_, goals);
    robots.name("robots");
    joinCamelot(map_,
                [&robots](const RobotNum& wanted) { robots.updateRobot(wanted.robotMinNum, wanted.robotMaxNum); });
    letSpeak(map_);
}

std::optional<Cell> CamelotScene::giftCell(int pid) const
{
    const GiftPoint* point = game.device.tables.get<GiftPoint>().find(std::to_string(pid));
    return point ? std::optional(map_.grid.netPixel2Grid({point->x, point->y})) : std::nullopt;
}

void CamelotScene::initGift()
{
    const auto lay = [this](int bid, const KingBox& box) {
        // The cell {1, 1} is only a start. The binding to `pid` moves the gift to its point, and
        // hides it while the pid has no row in the table.
        auto& gift = map_.place<CamelotGif>({1, 1}, bid, box);
        gifts_[bid] = &gift;
        box.pid.bind(gift, [this, &gift](int pid) {
            const std::optional<Cell> cell = giftCell(pid);
            if (gift.visible(cell.has_value()).visible())
                gift.mapMoveTo(*cell);
        });
    };
    const auto& boxes = game.get<KingGiftMgr>().boxes;
    // The loop lays the boxes that are here already, bindAdd those that come later.
    for (const auto& [bid, box] : boxes)
        lay(bid, box);
    boxes.bindAdd(*this, lay);
    boxes.bindRemove(*this, [this](int bid, auto&) {
        // Takes the entry out together with the node, so gifts_ keeps no pointer to a removed
        // gift. An unknown bid does nothing.
        if (const auto gone = gifts_.extract(bid))
            gone.mapped()->removeNow();
    });
}

void CamelotScene::takeTaps()
{
    game.events.addTaskListener(*this, CamelotNPC::EVENT_ON_CLICK, [this](const TaskEvent& tap) {
        runAndTalkWithNPCById(tap.event.get<int>("npc"), {}, false);
    });
    game.events.addTaskListener(*this, CamelotPortal::EVENT_ON_CLICK, [this](const TaskEvent& tap) {
        runAndTalkWithPortal(tap.event.get<std::string>("portal"));
    });
    game.events.addTaskListener(*this, CamelotGif::EVENT_ON_CLICK, [this](const TaskEvent& tap) {
        const int bid = tap.event.get<int>("gift");
        // The callback keeps the id and not the gift, which may be removed while the lord is still
        // on his way.
        goTo(gifts_.at(bid)->getAreaPos(), withinCall, false, [this, bid] { game.get<KingGiftMgr>().open(bid); });
    });
}

void CamelotScene::onEnter()
{
    game.device.music.playMusic("camelot");
    game.get<CityMgr>().sendGetUserSoldierMsgToServer();
    if (KingGiftMgr& gifts = game.get<KingGiftMgr>(); gifts.state->phase == GiftState::Phase::running)
        gifts.updateBoxStatus();
    GameScene::onEnter();
}

void CamelotScene::onExit()
{
    if (const CamelotActor* lord = map_.getLordActor()) {
        // Who has been sent to fight comes back to whoever has sent him, not to the portal.
        const Cell here = lord->getGridPos();
        // He counts as fetched only while he still stands on the portal's cell. If he has walked
        // on since, the cell where he is now is kept.
        const bool wasFetched = setOutFrom_ && here == portals_.at(CamelotPortal::DUNGEON)->getGridPos();
        const Cell back = wasFetched ? *setOutFrom_ : here;
        game.get<HubMgr>().lastCell = {back.x, back.y};
    }
    GameScene::onExit();
}

void CamelotScene::setBackgroundVisible(bool seen)
{
    map_.visible(seen);
    // The interface stays hidden for as long as the hold is kept; an empty one in its place gives
    // it back.
    covered_ = seen ? Hold() : game.get<CommunicateUIMgr>().hide();
}

void CamelotScene::goTo(Cell stop, int near, bool showFindPath, Then then)
{
    // Needs a lord on the map, so initPlayer must have run.
    CamelotActor& lord = *map_.getLordActor();
    const int across = lord.getGridPos().x - stop.x, down = lord.getGridPos().y - stop.y;
    // Compares squares, so no root is needed. With `near` 0 only the very cell will do.
    if (across * across + down * down <= near) {
        // He stops, or what he was running to would open too.
        if (lord.getState() == CamelotActor::STATE_RUN) {
            lord.mapMoveTo(lord.getGridPos());
            tellWhereHeStands();
        }
        // Called directly, so `then` may not be empty: callers wrap an optional callback in a
        // lambda with proceed. ledThere isn't raised here, since nobody was led.
        return then();
    }
    const auto arrive = [&hub = game.get<HubMgr>(), showFindPath, then] {
        then();
        if (showFindPath)
            hub.ledThere.raise();
    };
    map_.playerRunTo(stop, arrive, showFindPath);
}

void CamelotScene::playerRunTo(int column, int row, Then onArrive)
{
    goTo({column, row}, 0, true, [onArrive] { proceed(onArrive); });
}

void CamelotScene::runAndTalkWithNPCById(int npc, Then onReady, bool showFindPath)
{
    if (!people_.contains(npc))
        return proceed(onReady);
    CamelotNPC& person = *people_.at(npc);
    goTo(person.getAreaPos(), withinCall, showFindPath, [=, this, &person] {
        const Vec2 between = person.pos() - map_.getLordActor()->pos();
        // Turns the lord to the person; y changes its sign for computerDir.
        map_.getLordActor()->setDirection(computerDir(between.x, -between.y));
        // With the person at x 500 and the lord at 600, between.x is -100, so the person turns
        // right, towards him.
        person.turnTo(between.x < 0);
        proceed(onReady);
        showNPCDlg(npc);
    });
}

void CamelotScene::runAndTalkWithPortal(const std::string& key, const DungeonChoice& choice, bool showFindPath)
{
    // With `near` 0 he has to reach the portal's own stop before it takes him. A key other than
    // CITY leads to the dungeon with `choice`.
    goTo(portals_.at(key)->getAreaPos(), 0, showFindPath, [=, this] {
        if (key == CamelotPortal::CITY)
            game.routes.goTo("main_city");
        else
            runToTransferMatrix3(choice);
    });
}

void CamelotScene::runToGiftWithPid(int pid, Then onReady, bool showFindPath)
{
    const std::optional<Cell> cell = giftCell(pid);
    if (!cell)
        return proceed(onReady);
    goTo(*cell, withinCall, showFindPath, [pid, onReady, &gifts = game.get<KingGiftMgr>()] {
        proceed(onReady);
        // Looked up on arrival, because the boxes may have changed during the walk. The first one
        // with this pid is opened; if there is none, nothing opens.
        for (const auto& [bid, box] : gifts.boxes)
            if (box.pid == pid)
                return gifts.open(bid);
    });
}

// For a lord who has stopped or jumped: else the other players would see him run on, or stay where he was.
void CamelotScene::tellWhereHeStands()
{
    map_.actorMove.raise({map_.toWire(map_.getLordActor()->getGridPos())});
}

// No tap sends him elsewhere while he vanishes.
void CamelotScene::transfer(Cell to, Then then)
{
    map_.getLordActor()->showTransferEffect([this, to, then, still = game.stage.lockTouch()]() mutable {
        // Touch comes back before `then` runs, so what follows isn't locked by this hold.
        still.release();
        map_.initPlayer(to);
        tellWhereHeStands();
        proceed(then);
    });
}

void CamelotScene::jumpToDungeon(Then then)
{
    // Noted before the transfer, which changes his cell; onExit reads it to send him back here.
    setOutFrom_ = map_.getLordActor()->getGridPos();
    transfer(portals_.at(CamelotPortal::DUNGEON)->getGridPos(), std::move(then));
}

void CamelotScene::jumpToNpc(int npc)
{
    // He lands on the person's own stop, so the talk that follows finds him at distance 0 and
    // opens without a walk.
    if (people_.contains(npc))
        transfer(people_.at(npc)->getAreaPos(), [this, npc] { runAndTalkWithNPCById(npc, {}, false); });
}

void CamelotScene::doLordTakeSword(Then onDone)
{
    if (!stone_)
        return proceed(onDone);
    // While a ceremony still lives, a second request binds to it and doesn't start another.
    if (!ceremony_)
        ceremony_ = add<SwordCeremony>(map_, *stone_);
    ceremony_->over.bind(*this, [onDone] { proceed(onDone); });
}

}
