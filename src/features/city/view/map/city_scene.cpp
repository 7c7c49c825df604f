/*
 * Sets up the city scene: a world node with the map and the weather on it, and the overlay on the
 * scene itself. The constructor builds these and binds the listeners that follow the town's state,
 * such as the slot being inspected and the second queue. onEnter then starts the music, calls the
 * heroes to the parade and, in the city proper, reports the entry. registerCityMap makes the scene
 * and two routes known to the game, and both routes act on the map that is current when they are
 * called.
 */
#include "city/view/map/city_scene.h"

#include "city/model/city_mgr.h"
#include "city/model/city_signs.h"
#include "city/view/map/city_view.h"
#include "city/view/map/map_windows.h"
#include "city/view/map/weather.h"
#include "formation/model/formation_mgr.h"
#include "game/plot_event.h"
#include "login/view/update_reward.h"
#include "overlay/model/ui_mgr.h"
#include "overlay/view/overlay.h"

namespace vq
{

namespace
{

constexpr Vec2 firstSight{1200, 1850}; // the castle, and the square before it

void callHeroesToParade(Game& game, Owner& owner)
{
    game.get<FormationMgr>().getFormation(FormationProxyType::PRESET, owner, [&game](const FormationRecord& record) {
        game.get<CitySigns>().paradeHeroes = heroesOnParade(record);
    });
}

// The second crew dozes on its icon while it is hired and has nothing to do.
void checkQueueState(Game& game)
{
    Node* icon = game.get<CommunicateUIMgr>().getIcon("second_queue");
    if (!icon)
        return;
    const Town town = game.get<CityMgr>().town();
    const auto busy = [](const Job& job) { return job.queue == 2; };
    // Idle takes both: a finish time above 0, and no job whose queue is 2.
    const bool idle = town.getQueueFinishTime() > 0 && std::ranges::none_of(town.getTimeQueue(), busy);
    Node* dozing = icon->child("idle");
    // This runs at every change of the town, so particles are added just when none are there, and
    // removed just when some are.
    if (idle && !dozing)
        icon->add<Particles>("city_sleep").name("idle").pos(icon->size().vec() * 0.7f).setScale(0.7f);
    else if (!idle && dozing)
        dozing->removeNow();
}

// The route "city_building": `id` is a kind of building, `slot` a slot; with `arrow` it is only pointed at.
void showTheWay(Game& game, const Value& params)
{
    if (CityView* map = CityView::current(game)) {
        // The views close first, because the map may open the wheel, a view itself, as its answer.
        game.scenes.getScene()->views.closeAll();
        map->openBuildSelectView(params.value("id", ""), params.value("slot", 0), params.value("arrow", false));
    }
}

}

CityScene::CityScene(Game& its, const ViewArgs&, std::string sceneId)
    : GameScene(its, std::move(sceneId)), world_(add<Node>().anchor(0, 0).size(size())),
      map_(world_.add<CityView>(its)), weather_(world_.add<WeatherEftMgr>(map_))
{
    map_.lookAt(firstSight);
    weather_.anchor(0, 0).size(size());
    weather_.showWeather(WeatherEftMgr::Kind::eRain);
    addOverlay(*this);
    checkQueueState(game);
    game.get<CityMgr>().changed.bind(*this, [this] { checkQueueState(game); });
    // The old hold ends before the map is asked for a new one. A number without a plot on the map
    // sends the camera back instead.
    game.get<CityMgr>().inspected.bindWrites(*this, [this](int slot) {
        beside_.release();
        if (map_.getPedestal(slot))
            beside_ = map_.showBeside(slot);
        else
            map_.undoLookAt();
    });
    // A half-finished move is dropped before the town is asked for anew, since its outlines and
    // picked slot rest on the old state.
    game.events.addTaskListener(*this, PlotEvent::EnterForeground, [this](const TaskEvent&) {
        map_.endMove();
        game.get<CityMgr>().refresh();
    });
}

void CityScene::onEnter()
{
    GameScene::onEnter();
    game.device.music.playMusic("castle");
    game.device.music.setBackgroundMusicVolume(0.8);
    callHeroesToParade(game, *this);
    game.get<FormationMgr>().confirmed.bind(*this, [this](const SetFormation&) { callHeroesToParade(game, *this); });
    // A scene under another id stops here, without refresh, thanks or EnterCity.
    if (getSceneId() != User::cityScene)
        return;
    // Reading the flag also clears it, so a second entry reports isFirst as false and asks for a
    // refresh.
    const bool isFirst = std::exchange(game.user.newInCity, false);
    if (!isFirst)
        game.get<CityMgr>().refresh();
    if (!game.get<CitySigns>().guided)
        thankForUpdate(*this);
    game.events.dispatchEvent({PlotEvent::EnterCity, {{"isFirst", isFirst}}});
}

void CityScene::onExit()
{
    // The wall fire clears this flag when it has burnt out. Whoever leaves sooner has it cleared
    // here.
    game.get<CityMgr>().reslandIsAttacked = false;
    GameScene::onExit();
}

void CityScene::onResize()
{
    map_.checkBorder();
}

void CityScene::setBackgroundVisible(bool seen)
{
    world_.visible(seen);
    // While the world is hidden the scene keeps the hold that hides the overlay. Assigning an
    // empty Hold gives it up.
    covered_ = seen ? Hold() : game.get<CommunicateUIMgr>().hide();
}

void registerCityMap(Features& features)
{
    features.manager<CitySigns>();
    BuildingBase::registerMemory(features);
    features.scene<CityScene>(User::cityScene, {"city_ground*", "city_land*", "city_buildings*", "city_signs*", "folk"},
                              {"campaign*", "hero_windows*", "hero_bg_nor", "lord", "lord_hall", "lord_items*"});
    features.scenes[User::cityScene].resourcesOf = looksOfTown;
    features.target("view_city_building", showTheWay);
    features.target("view_city_move", [](Game& game, const Value&) {
        if (CityView* map = CityView::current(game))
            map->moveSelectBuilding();
    });
    registerMapWindows(features);
}

}
