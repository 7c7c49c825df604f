/*
 * Draws the town as a map that can be panned, and keeps the drawing in step with the town's state.
 * The constructor lays out the plots from the slot table, refresh() matches the building nodes to
 * the town, and listen() calls it again when something changes. At most one building is selected:
 * selected_ holds its slot, 0 for none, and ring_ the buttons around it. The nodes belong to the
 * scene tree, so a node that is removed must also leave buildings_.
 */
#include "city/view/map/city_view.h"

#include "city/model/city_mgr.h"
#include "city/model/city_signs.h"
#include "city/view/dialogs/shopkeeper.h"
#include "city/view/map/army_square.h"
#include "city/view/map/ring.h"
#include "city/view/map/walkers.h"
#include "game/game.h"
#include "overlay/model/ui_mgr.h"
#include "ui/notices/harvest_view.h"
#include "ui/widgets/label.h"

namespace vq
{

namespace
{

constexpr int refreshTag = 1;
constexpr double fireSeconds = 10;
constexpr IsoPlace wallFires[] = {{2690, 470}, {2690, 300}, {2690, -180}, {2690, -340}, {2690, 900}, {2690, -640}};

}

// The table counts y down from the map's upper edge, while nodes count up from the lower one: on a
// map 2000 high, a y of 500 becomes 1500. That point is the front corner, and the middle lies half
// a side above it.
Plot::Plot(int its, const SlotRow& row)
    : slot(its), row(row), corner{static_cast<float>(row.pos.x), cityMapSize.height - static_cast<float>(row.pos.y)},
      spot(add<Node>()), ground_(add<Node>())
{
    const float side = row.type == SlotType::resources ? BuildingLook::smallPlot : BuildingLook::largePlot;
    size(2 * side, side).pos(corner + Vec2{0, side / 2});
    ground_.pos(side, side / 2);
    spot.anchor(0, 0).size(size());
}

void Plot::show(State state)
{
    // The scenery is drawn anew just when the state changes. state_ starts out empty, so the first
    // call draws whatever it is given.
    if (std::exchange(state_, state) == state)
        return;
    ground_.removeAllChildren();
    if (state == State::free)
        addScenery(ground_, row.type == SlotType::resources ? "field" : "plot");
    if (state != State::locked)
        return;
    // The thicket is made to the measure of a small plot, so on a large one it grows by the ratio
    // of the two sides.
    addScenery(ground_, "thicket").setScale(size().height / BuildingLook::smallPlot);
    ground_.add<Sprite>("icon_lock").size(46, 46).pos(0, 16).name("lock");
    ground_.add<QELabel>(QELabel::Options{.color = "white", .face = "bold", .outline = "darkbrown", .outlineWidth = 2})
        .plain(std::to_string(row.unlock_b1_lv))
        .pos(0, 6);
}

void Plot::outline(std::string_view picture)
{
    // The outline hangs on the map and not on the plot, whose own depth would keep it below the
    // buildings. Hence it has to be removed by hand before another takes its place.
    if (outline_)
        outline_->removeNow();
    if (picture.empty())
        return;
    // In front of the buildings, which fill their plots.
    outline_ = parent()->add<Sprite>(picture).name("outline").size(size()).pos(pos()).z(getZorderByPosY(0) + 1);
    outline_->run(forever(sequence(fadeTo(0.6, 190), fadeIn(0.6))));
}

CityView::CityView(Game& its)
    : PanMap({.size = cityMapSize, .least = MIN_SCALE, .most = MAX_SCALE}), game(its), city_(its.get<CityMgr>()),
      signs_(add<Node>().z(signDepth))
{
    // current() finds the map by this name.
    name("city_map").setScale(DEF_SCALE);
    addValley(*this, game.device.tables);
    for (const auto& [id, row] : city_.town().tables.slots) {
        Plot& plot = add<Plot>(std::stoi(id), row);
        plots_[plot.slot] = &plot;
        plot.z(plotDepth);
        game.controls.registerControlID("CityGrid_" + id, {.ctrl = &plot.spot});
    }
    army_ = &add<SoldierFormation>(game);
    addPeople(*this, game.device.tables);
    addCoach(game, *this);
    add<Shopkeeper>(game).pos(Shopkeeper::place).z(getZorderByPosY(Shopkeeper::place.y));
    // The first refresh needs the plots, which are in place by now. The listeners come after it.
    refresh();
    listen();
}

CityView* CityView::current(Game& game)
{
    BaseScene* scene = game.scenes.getScene();
    return scene ? dynamic_cast<CityView*>(scene->child("city_map")) : nullptr;
}

void CityView::listen()
{
    touched.bind(*this, [this](const Touch& touch) { touchedAt(touch); });
    tapped.bind(*this, [this](Vec2 point) { tappedAt(point); });

    // One reply changes several amounts, and all that follows from them is looked at once.
    const auto soon = [this](const auto&...) {
        // The timer's tag tells whether a refresh is already due: five changes within a tenth of a
        // second lead to one refresh.
        if (!running(refreshTag))
            performWithDelay([this] { refresh(); }, 0.1, refreshTag);
    };
    // The ring closes by itself once it is forsaken, but stays open while the guide is leading the
    // player.
    onFrame([this](float) {
        if (ring_ && ring_->isForsaken() && !game.get<CitySigns>().guided)
            unselectAllBuildings();
    });
    CitySigns& signs = game.get<CitySigns>();
    city_.changed.bind(*this, [this] { refresh(); });
    for (const char* letter : resourceLetters)
        game.user.score().bind(*this, letter, soon);
    for (const Observable<bool>* sign : {&signs.freeSummon, &signs.helpWanted, &signs.giftsWaiting})
        sign->bindWrites(*this, soon);
    signs.topSummon.bind(*this, [this](bool on) {
        if (BuildingBase* tavern = getBuilding(city_.town().slotOf(BuildId::tavern)))
            tavern->showLightning(on);
    });

    city_.jobStarted.bind(*this, [this](const Job& job) {
        if (job.kind == JobKind::build || job.kind == JobKind::train)
            game.device.music.playEffect(job.kind == JobKind::build ? "building_start_public" : "click_train");
    });
    city_.jobEnded.bind(*this, [this](const Job& job) {
        // The refresh comes first, so that a building whose node is still missing has one to
        // animate. Jobs that are collected by hand get their show in showCollected instead.
        refresh();
        if (BuildingBase* building = getBuilding(job.slot); building && !rowOf(job.kind).collected)
            building->playingUpgradeAnimation();
    });
    city_.jobCollected.bind(*this, [this](const Job& job) { showCollected(job); });
    city_.harvested.bind(*this, [this](int slot, const std::string& letter, std::int64_t amount) {
        if (BuildingBase* building = getBuilding(slot)) {
            game.device.music.playEffect("harvest_" + building->build_id);
            HarvestView::play(game, {letter, amount, {0, 60}, building->getUILayer()});
            building->refresh();
        }
    });
    city_.reslandIsAttacked.bind(*this, [this](bool attacked) {
        // While a fire burns, another report of an attack starts no second one.
        if (attacked && !fire_)
            playFireEffect();
    });
}

// First drops the nodes that no longer match the town, then goes over the plots and makes the
// nodes that are missing. A slot whose building is now of another kind passes through both steps:
// the old node goes, and a new one comes.
void CityView::refresh()
{
    const Town town = city_.town();
    std::erase_if(buildings_, [&](const auto& entry) {
        const Building* stands = town.at(entry.first);
        const bool gone = !stands || stands->build_id != entry.second->build_id;
        if (gone) {
            entry.second->removeNow();
            BuildingBase::forget(game, entry.first);
        }
        return gone;
    });
    for (const auto& [slot, plot] : plots_) {
        const Building* stands = town.at(slot);
        const bool locked = locksShown_ && !town.slotIsOpen(slot);
        // A building outweighs the lock: a plot with something on it shows as taken even if its
        // slot is not open.
        plot->show(stands ? Plot::State::taken : locked ? Plot::State::locked : Plot::State::free);
        plot->spot.size(plot->size());
        if (!stands)
            continue;
        // A reference into the map: a missing slot gets a null entry here, which the next lines
        // fill.
        BuildingBase*& building = buildings_[slot];
        if (!building) {
            building = &add<BuildingBase>(game, slot, stands->build_id, signs_);
            building->pos(plot->corner + building->look.middle()).z(getZorderByPosY(building->pos().y));
        }
        // The guide's target reaches from the front corner up to the roof: a plot 200 high with a
        // building 150 high gives 250.
        plot->spot.size(plot->size().width, plot->size().height / 2 + building->look.high);
        building->refresh();
    }
    // The ring comes last, since its building may just have been removed.
    refreshRing();
}

void CityView::removeUnlockGrass()
{
    locksShown_ = false;
    refresh();
}

BuildingBase* CityView::getBuilding(int slot) const
{
    const auto found = buildings_.find(slot);
    return found == buildings_.end() ? nullptr : found->second;
}

Plot* CityView::getPedestal(int slot) const
{
    const auto found = plots_.find(slot);
    return found == plots_.end() ? nullptr : found->second;
}

// A slot without a plot makes at() throw, so callers need a slot that the map knows.
Vec2 CityView::middleOf(int slot) const
{
    const BuildingBase* building = getBuilding(slot);
    return building ? building->pos() : plots_.at(slot)->pos();
}

// Closes the former ring before anything else, even if the slot turns out to be empty. The tavern
// has no ring: it leads straight to the summoning, and selected_ stays 0.
void CityView::select(int slot)
{
    unselectAllBuildings();
    BuildingBase* building = getBuilding(slot);
    if (!building)
        return;
    game.device.music.playEffect("click_" + building->build_id);
    if (building->build_id == BuildId::tavern) {
        game.routes.goTo("summon");
        return;
    }
    selected_ = slot;
    building->blink(true);
    openRing(true);
}

// Needs selected_ to name a slot with a building, which is dereferenced unchecked. select() and
// refreshRing() see to that.
void CityView::openRing(bool withCamera)
{
    const BuildingBase& building = *getBuilding(selected_);
    const BuildingLook& look = building.look;
    // The height counts up to a limit: a side of 200 and a height of 100 give 100 + 116 = 216,
    // while a height of 300 gives 100 + 270 = 370.
    ring_ = add<BuildControlView>(game, building.build_id, look.side / 2 + std::min(look.high + 16, 270.0f),
                                  ringOf(game, selected_));
    ring_->pos(building.pos() - Vec2{0, look.side / 2}).z(ringDepth);
    game.stage.loseDoubleTap();
    ring_->used.bind(*ring_, [this] { unselectAllBuildings(); });
    ring_->onKey([this](const std::string& key) {
        // The guide waits for one of its buttons.
        const bool closes = key == "back" && !game.get<CitySigns>().guided;
        if (closes)
            unselectAllBuildings();
        return closes;
    });
    // The weak reference is copied because this may run after the camera's move, when the ring may
    // be gone or another may be in its place.
    const auto appear = [this, withCamera, ring = ring_] {
        if (!ring)
            return;
        if (withCamera || inSight().contains(ring->pos())) // he may look elsewhere while it changes
            makeRoom(ring->pos(), ring->buttons(), 0.5);
        ring->appear();
    };
    game.get<CommunicateUIMgr>().clearMore(*ring_, [this, withCamera, appear] {
        // Under the guide the camera first goes to the building, and the ring appears on arrival.
        // The view is saved beforehand, so that unselectAllBuildings can lead back to it.
        if (!withCamera || !game.get<CitySigns>().guided)
            return appear();
        presaveMovePoint();
        lookAtBuilding(selected_, appear, 0.2, 1);
    });
}

void CityView::refreshRing()
{
    if (!ring_)
        return;
    if (!getBuilding(selected_))
        return unselectAllBuildings();
    // If the buttons have changed, the ring is replaced but the building stays selected. That is
    // why the old ring is removed directly, not through unselectAllBuildings, which would set
    // selected_ to 0.
    if (!ring_->offers(ringOf(game, selected_))) {
        ring_->removeNow();
        openRing(false);
    }
}

// May be called with nothing selected. The camera goes back if a ring was open under the guide,
// but not while a slot is being inspected, since the camera then stays with that slot.
void CityView::unselectAllBuildings()
{
    if (BuildingBase* building = getBuilding(std::exchange(selected_, 0)))
        building->blink(false);
    if (!ring_)
        return;
    ring_->removeNow();
    if (game.get<CitySigns>().guided && city_.inspected == 0)
        undoLookAt();
}

void CityView::showCollected(const Job& job)
{
    BuildingBase* building = getBuilding(job.slot);
    if (!building)
        return;
    const RecruitRow* recruit = city_.town().tables.recruit(job.subject);
    // Trained soldiers march out to the square. Any other job, or a subject without a recruit row,
    // gets the upgrade animation.
    if (job.kind != JobKind::train || !recruit)
        return building->playingUpgradeAnimation();
    game.device.music.playEffect(fmt::format("click_{}_1", building->build_id));
    // The hold taken from the army goes into the callback, which releases it.
    marchOut(*this, marchFrom(job.slot, plots_.at(job.slot)->corner), recruit->type,
             [awaited = army_->awaitMarch()]() mutable { awaited.release(); });
}

void CityView::playFireEffect()
{
    const auto setAlight = [this](bool burning) {
        for (const auto& [slot, building] : buildings_)
            building->burn(burning);
    };
    fire_ = add<Node>().name("wall_fire").z(signDepth - 1);
    for (const IsoPlace& place : wallFires)
        addFire(*fire_, isoPoint(place) + Vec2{0, 66});
    setAlight(true);
    // After ten seconds the buildings stop burning, the flag is cleared so that a later attack can
    // be announced, and the fire's node goes last.
    fire_->run(sequence(wait(fireSeconds), call([this, setAlight] {
                            setAlight(false);
                            city_.reslandIsAttacked = false;
                        }),
                        removal()));
}

}
