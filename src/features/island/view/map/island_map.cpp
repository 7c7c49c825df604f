/*
 * Keeps the nodes on the map in step with the data of ResIslandMgr and turns touches into actions.
 * The constructor builds the land and the castle once and binds the signals; from then on each
 * change of the point table ends in refresh, which adds points, lifts fogs and lays new ones. A
 * tap is tried on the points first and on the fogs after that, and it passes through select or
 * selectFog, which share the remembered ids with the menu. Points and fogs are held by plain
 * pointers under their ids, whereas menu, finger, ring and card are weak, as they can go by
 * themselves.
 */
#include "island/view/map/island_map.h"

#include "guide/model/weak_mgr.h"
#include "island/model/island_mgr.h"
#include "island/model/prizes_mgr.h"
#include "island/view/attack.h"
#include "island/view/pages.h"
#include "island/view/windows.h"
#include "overlay/model/ui_mgr.h"
#include "ui/named.h"
#include "ui/notices/harvest_view.h"
#include "ui/tips/tips_island.h"

namespace vq
{

namespace
{

constexpr double lookSeconds = 0.7;

}

// plates_ is one node above the fogs (3001 against 3000), and each point hangs its name plate
// there instead of under itself.
ResIslandMap::ResIslandMap(Game& its)
    : PanMap({.size = islandMapSize, .least = MIN_SCALE, .most = MAX_SCALE}), game(its),
      islands_(its.get<ResIslandMgr>()), land_(its.device.tables.get<IslandLandRow>()),
      plates_(add<Node>().z(plateDepth))
{
    name("island_map").setScale(DEF_SCALE);
    addLand(*this, land_);
    // The castle has no id and isn't in points_, so loops over points_ and getBuildInfoById pass
    // it by; whoever needs it must ask castle_.
    castle_ = &add<ResBuildBase>(its, plates_, "", CASTLE_MAP_POS);
    castle_->setData({.occupied_by = OCCUPIED_BY::eMine});

    // Where the guide points: at the first point that a player sees beside his castle.
    Node& guideSpot = add<Node>().size(65, 48).pos(getMapPosByTile(MICRO_GUIDE_MAP_POS)).name("IS_4_MG");
    game.controls.registerControlID("btn_res_island_build", {.ctrl = &guideSpot});

    touched.bind(*this, [this](const Touch& touch) { touchedAt(touch); });
    tapped.bind(*this, [this](Vec2 point) { tappedAt(point); });
    // Several rows may change in one go. The first change puts off a refresh under this tag and
    // the others find it running, so the whole burst costs one pass.
    islands_.island.builds.bindUpdate(*this, [this](const auto&...) {
        constexpr int refreshTag = 1;
        if (!running(refreshTag))
            performWithDelay([this] { refresh(); }, 0, refreshTag);
    });
    islands_.harvested.bind(*this, [this](const Items& reward) { showHarvest(reward); });
    // tappedAt empties this id, and that change must not move the map.
    islands_.lead_id.bind(*this, [this](const std::string& id) {
        if (!id.empty())
            lead(id);
    });
    refresh();
    add<Node>().onFrame([this](float) { restUnseen(); });
}

// Ends the guide's hint, so that only one finger points. The guide looks for its next hint when the map has arrived.
void ResIslandMap::lead(const std::string& id)
{
    constexpr double afterWindow = 0.01; // whose closing may bring a hint
    MicroGuideMgr& guide = game.get<MicroGuideMgr>();
    lookAtByResId(id, {.finger = true, .selected = true}, [&guide] { guide.delayTriggerEnterScene(); });
    performWithDelay([&guide] { guide.forceOverStep(); }, afterWindow);
}

ResIslandMap* ResIslandMap::current(Game& game)
{
    // Found by the name that the constructor gives, so the two must stay alike.
    BaseScene* scene = game.scenes.getScene();
    return scene ? dynamic_cast<ResIslandMap*>(scene->child("island_map")) : nullptr;
}

// ---- What stands there

void ResIslandMap::refresh()
{
    const auto& rows = game.device.tables.get<IslandProduce>();
    for (const auto& [id, data] : islands_.island.builds) {
        const IslandProduce* row = rows.find(id);
        if (!row)
            continue;
        // Runs for a told point at every refresh; once the fog is gone, lift finds nothing and
        // returns.
        lift(row->f_id);
        // A new id gets a null slot here, which is filled at once. A known point keeps its node,
        // so only its data changes.
        ResBuildBase*& point = points_[id];
        if (!point)
            point = &add<ResBuildBase>(game, plates_, id, row->pos);
        point->setData(data);
    }
    // Points of which the server hasn't told lie under fog.
    for (const auto& [id, row] : rows) {
        // A fog is laid once, by the first row that names it, and just where the land has tiles
        // for it.
        if (islands_.island.builds.contains(id) || fogs_.contains(row.f_id) || !land_.fog.contains(row.f_id))
            continue;
        const IslandFog& fog = game.device.tables.get<IslandFog>().at(row.f_id);
        fogs_[row.f_id] = &add<Fog>(land_.fog.at(row.f_id), row, pictureOfPoint(game, id, {}),
                                    isLevelReach(game.books, fog) ? &fog.need_res : nullptr);
        // Points have their depthAt as z, which is at most 2000 on the map, so 3000 puts the fog
        // over them.
        fogs_[row.f_id]->z(fogDepth).name(row.f_id);
    }
    for (const auto& [id, fog] : fogs_)
        for (const auto& [place, point] : points_)
            fog->makeRoom(point->pos());
    // restUnseen skips its work while the sight stays the same. Nodes made just now would then
    // never be told to rest, so the remembered sight is dropped to force one more pass.
    seen_ = {};
    if (menu_ && !islands_.pointAt(selected_))
        closeMenu();
    // A won point without a node yet gives null here and stays remembered for a later refresh.
    // Once found it is forgotten first, so the next refresh doesn't celebrate it again.
    if (ResBuildBase* won = getBuildInfoById(islands_.wonPoint())) {
        islands_.forgetWonPoint();
        lookAtByResId(won->id, {.finger = false});
        won->showLvUp();
    }
}

void ResIslandMap::lift(const std::string& fog)
{
    const auto found = fogs_.find(fog);
    if (found == fogs_.end())
        return;
    found->second->onAfterUnlock();
    // From here on the fog takes no taps and no calls to rest; the node itself is left to
    // onAfterUnlock.
    fogs_.erase(found);
}

// What is out of sight isn't drawn, and its clouds stand still.
void ResIslandMap::restUnseen()
{
    // A point is tested by its middle alone, but its head rises above that: headRoom ends at 100,
    // which is 50 map units at half size. A margin of 60 keeps a head from vanishing at the lower
    // edge.
    constexpr float heads = 60;
    const Rect sight = inSight();
    // Stores the new sight and compares the old one in one step, so a frame in which the map stood
    // still ends here.
    if (sight == std::exchange(seen_, sight))
        return;
    for (const auto& [id, fog] : fogs_)
        fog->rest(sight.cutBy(fog->area()).empty());
    for (const auto& [id, point] : points_)
        point->rest(!sight.grownBy(heads).contains(point->pos()));
}

ResBuildBase* ResIslandMap::getBuildInfoById(const std::string& id) const
{
    // Uses find, as operator[] would leave a null entry behind, and the loops over points_ follow
    // their pointers unchecked.
    const auto found = points_.find(id);
    return found == points_.end() ? nullptr : found->second;
}

// ---- Taps

ResBuildBase* ResIslandMap::pointUnder(Vec2 point) const
{
    // Where several overlap, the highest z wins, which is the one lower on the map: at heights 500
    // and 520 the depths are 1500 and 1480, so the first is taken.
    ResBuildBase* front = castle_->covers(point) ? castle_ : nullptr;
    for (const auto& [id, other] : points_)
        if (other->covers(point) && (!front || other->z() > front->z()))
            front = other;
    return front;
}

std::string ResIslandMap::fogUnder(Vec2 point) const
{
    for (const auto& [id, fog] : fogs_)
        if (fog->covers(point))
            return id;
    return {};
}

// As long as a finger lies on a point of the player's, a card tells what that yields.
void ResIslandMap::touchedAt(const Touch& touch)
{
    // A small tremble within tapReach keeps the card; only a longer way from where the finger came
    // down takes it off.
    const bool strays = touch.moved() && distance(touch.at(), touch.finger.start) > tapReach;
    if (yield_ && (touch.ended() || strays))
        yield_->removeSelf();
    if (!touch.began() || moving())
        return;
    const Vec2 at = fromWorld(touch.at());
    // The head is left out because a tap on it fetches the harvest.
    if (const ResBuildBase* point = pointUnder(at);
        point && point->data().isMine() && !point->isCastle() && !point->headCovers(at))
        showYield(*point, touch.at());
}

void ResIslandMap::showYield(const ResBuildBase& point, Vec2 finger)
{
    if (yield_)
        yield_->removeNow();
    // Points are made only for ids that this table has, and the caller has ruled out the castle,
    // so at() finds the row.
    const IslandProduce& row = game.device.tables.get<IslandProduce>().at(point.id);
    const std::string letter(letterOf(row.is_type));
    // The table counts by the second and the card by the hour: 0.5 becomes 1800.
    yield_ = &showResourceTips(*this, finger,
                               {letter, point.data().lv, convertNumber(row.produce.at(letter) * 3600) + "/h"});
}

void ResIslandMap::tappedAt(Vec2 point)
{
    islands_.lead_id = "";
    if (ResBuildBase* tapped = pointUnder(point)) {
        // Either a point or a fog is chosen, so each branch clears the other's choice.
        selectFog("");
        return tapPoint(*tapped, point);
    }
    select("");
    tapFog(fogUnder(point));
}

void ResIslandMap::tapPoint(ResBuildBase& point, Vec2 at)
{
    if (point.isCastle()) {
        game.routes.goTo("main_city");
        return;
    }
    // Must come before the selection: the head collects from the islands, the ground below it
    // opens the point.
    if (point.data().isMine() && point.headCovers(at)) {
        islands_.getReward();
        return;
    }
    if (finger_)
        finger_->removeSelf();
    // Asked before select, which closes the menu and forgets it. A second tap on the same rival
    // thus shuts the menu instead of opening it anew.
    const bool again = selected_ == point.id && menu_;
    select(point.id);
    islands_.view();
    if (point.data().isMine())
        game.scenes.getScene()->views.open(IslandPath::scanInfo, point.id);
    else if (!again)
        openMenu(point);
}

void ResIslandMap::select(const std::string& id)
{
    // Comes first, since closeMenu finds the point whose head it brings back through the old
    // selected_.
    closeMenu();
    // The old point stops blinking and the new one starts. An empty id finds no node, so
    // select("") only clears.
    for (const std::string& each : {selected_, id})
        if (ResBuildBase* point = getBuildInfoById(each))
            point->showBlink(each == id);
    selected_ = id;
}

void ResIslandMap::openMenu(ResBuildBase& point)
{
    menu_ = &add<ResBuildMenu>(game, point.id);
    // The menu hangs on the map, not on the point, so that it lies above fogs and plates.
    menu_->pos(point.pos()).z(menuDepth);
    game.get<CommunicateUIMgr>().clearMore(*menu_, [this, menu = menu_.get()] {
        if (menu == menu_.get()) // it may be on its way out
            menu->appear(makeRoom(menu->pos(), {ResBuildMenu::place}, 0.3));
    });
    menu_->chosen.bind(*menu_, [this, id = point.id](ResBuildMenu::Choice choice) { choose(id, choice); });
    // The menu stands where the head is; closeMenu shows it again by way of selected_, so select
    // must have run before.
    point.showHead(false);
    game.stage.loseDoubleTap();
}

void ResIslandMap::closeMenu()
{
    if (!menu_)
        return;
    // The choice may come from a button of this very menu, so it isn't removed on the spot: it
    // goes deaf, fades for 0.2 seconds and then leaves. With menu_ empty, another can open
    // meanwhile.
    menu_->enableTouch(false);
    menu_->run(sequence(together(fadeOut(0.2), scaleTo(0.2, menu_->scale().x / 2)), removal()));
    menu_ = nullptr;
    if (ResBuildBase* point = getBuildInfoById(selected_))
        point->showHead(true);
}

void ResIslandMap::choose(const std::string& id, ResBuildMenu::Choice choice)
{
    // Seeking a new rival closes the menu at once, scanning leaves it open, and an attack hands
    // the closing to attackPoint as a callback.
    switch (choice) {
    case ResBuildMenu::Choice::refresh:
        closeMenu();
        return askForRival(game, id);
    case ResBuildMenu::Choice::scan:
        game.scenes.getScene()->views.open(IslandPath::scanGuard, ScanGuardArgs{id});
        return;
    case ResBuildMenu::Choice::crusade:
        attackPoint(game, *this, id, "resIsland_itemFull_prompt_key", [this] { closeMenu(); });
    }
}

void ResIslandMap::selectFog(const std::string& id)
{
    // selectedFog_ may name a fog that has been lifted since; then find misses it and nothing is
    // done.
    for (const std::string& each : {selectedFog_, id})
        if (const auto fog = fogs_.find(each); fog != fogs_.end())
            fog->second->showBlink(each == id);
    selectedFog_ = id;
}

void ResIslandMap::tapFog(const std::string& id)
{
    selectFog(id);
    if (!id.empty())
        askToLiftFog(game, id);
}

// ---- Signs

// What was fetched flies from one of the points that yield it; all of them rest for a while.
void ResIslandMap::showHarvest(const Items& reward)
{
    // A copy from which each kind is struck once it has flown. With two points of one kind, only
    // the first in the order of ids sends it off, but both are emptied, because that test reads
    // the untouched reward.
    Items flying = reward;
    for (const auto& [id, point] : points_) {
        if (!point->data().isMine())
            continue;
        const std::string letter(letterOf(game.device.tables.get<IslandProduce>().at(id).is_type));
        if (const auto found = flying.find(letter); found != flying.end()) {
            HarvestView::play(game, {letter, found->second, {0, 30}, *point});
            flying.erase(found);
        }
        if (reward.empty() || reward.contains(letter))
            point->emptied();
    }
    if (reward.empty())
        return game.prompts->showMsg("island_noHarvest");
    if (!game.scenes.getScene()->views.get(IslandPrizesMgr::yieldView)) // which shows it by itself
        game.prompts->showMsg(named("word_harvest", lootText(reward)));
}

void ResIslandMap::lookAtByResId(const std::string& id, Pointing pointing, std::function<void()> then)
{
    // The place comes from the table and not from the node, so a point under fog can be shown too.
    // For an unknown id nothing happens and `then` isn't called.
    const IslandProduce* row = game.device.tables.get<IslandProduce>().find(id);
    if (!row)
        return;
    const Vec2 at = getMapPosByTile(row->pos);
    lookAt(at, {.seconds = lookSeconds, .then = std::move(then)});
    if (finger_)
        finger_->removeNow();
    if (pointing.finger) {
        finger_ = &add<Sprite>("hand").anchor(0, 1).pos(at + Vec2{4, 12}).setScale(pieceScale).z(fingerDepth);
        finger_->run(forever(sequence(moveBy(0.4, {5, -5}), moveBy(0.4, {-5, 5}))));
    }
    removeSelected();
    if (pointing.selected && getBuildInfoById(id)) {
        // One step below the depth of the point, so the ring is drawn behind the building.
        ring_ = &add<Sprite>("building_circle").size(84, 52).pos(at).z(depthAt(at) - 1);
        ring_->run(forever(sequence(scaleTo(0.5, 1.12f), scaleTo(0.5, 1))));
    }
}

void ResIslandMap::removeSelected()
{
    if (ring_)
        ring_->removeNow();
}

}
