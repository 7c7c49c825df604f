/*
 * Scripts walks over the city map that tap, drag, wait and take pictures on the way. A Walk ties
 * its names to a function that receives the Visit, and that function drives the map through it,
 * partly by touch and partly by setting state in CityMgr or CitySigns directly. The steps build on
 * one another: a tap relies on what an earlier step has opened, and a wait between a change and
 * its picture gives the map time to show it. Reordering steps or shortening waits can therefore
 * change what the pictures hold.
 */
#include "city/model/city_mgr.h"
#include "city/model/city_signs.h"
#include "city/view/dialogs/dialog.h"
#include "city/view/map/city_scene.h"
#include "city/view/map/city_view.h"
#include "city/view/map/prologue_march.h"
#include "city/view/map/weather.h"
#include "tour/city_visit.h"
#include "tour/walk.h"

namespace vq
{

namespace
{

// The camera is moved first and the picture taken 0.2 seconds later, so every call leaves the map
// at this point and scale for the steps after it.
void look(Visit& visit, const std::string& name, Vec2 point, float scale)
{
    cityMap(visit).lookAt(point, {.scale = scale});
    visit.wait(0.2);
    visit.picture(name);
}

const Walk newCity{"city-map-new", Walk::guest, [](Visit& visit) {
                       visit.wait(2);
                       visit.picture("");
                       look(visit, "far", {2750, 750}, CityView::MIN_SCALE);
                       tapBuilding(visit, "B1");
                       visit.picture("ring");
                       tapBuilding(visit, "69");
                       visit.picture("wheel");
                       // Each turn drags from 400 to 300, so the three together pull the wheel 300
                       // one way.
                       for (int turn = 0; turn < 3; ++turn)
                           visit.drag({600, 400}, {600, 300});
                       visit.picture("wheel-locked");
                       // These two drags go the other way, by 610 and 100. Together that is 710,
                       // more than the 300 of the loop above, and only then is the choice
                       // confirmed.
                       visit.drag({600, 20}, {600, 630});
                       visit.drag({600, 300}, {600, 400});
                       visit.tap("btn_build_ok");
                       visit.picture("needs");
                       visit.tap("btn_build_imed");
                       visit.picture("scaffold");
                       // The path names slot 69, the one tapped above, so both must change
                       // together.
                       visit.tap("signs_69/free", 0.5);
                       visit.picture("built");
                   }};

// The castle at each of its ages, its last rise as the player sees it, and the whole town at its first age.
void grow(Visit& visit)
{
    CityView& map = cityMap(visit);
    const Town town = visit.get<CityMgr>().town();
    // The castle must stand on the map here, for the reference is used through the rest of the
    // walk up to the refresh.
    BuildingBase& castle = *map.getBuilding(town.slotOf(BuildId::castle));
    map.lookAt({1162, 1700}, {.scale = 0.8f});
    // Ages count from 0 and picture names from 1, so age 0 becomes castle-1 and age 3 becomes
    // castle-4.
    for (const std::size_t age : {0, 1, 2, 3}) {
        castle.comeOfAge(age);
        visit.wait(0.1);
        visit.picture(fmt::format("castle-{}", age + 1));
    }
    // The dust is pictured 1.1 seconds after the refresh and the palace a second after the dust.
    // Both waits follow the pace of the rise.
    castle.refresh();
    visit.wait(1.1);
    visit.picture("dust");
    visit.wait(1);
    visit.picture("palace");
    // Each celebration goes from the level before to the one named: 1 to 2, 2 to 3 and 9 to 10.
    // The tap on the glass comes before the next one begins.
    for (const int level : {2, 3, 10}) {
        celebrateCastle(visit.game(), level - 1, level);
        visit.wait(3);
        visit.picture(fmt::format("moment-{}", level));
        visit.tap("glass");
    }
    // A listed slot may have no building on the map, so the pointer is checked before its age is
    // set.
    for (const auto& [slot, building] : town.city.building_list)
        if (BuildingBase* each = map.getBuilding(slot))
            each->comeOfAge(0);
    map.lookAt({1700, 1450}, {.scale = CityView::MIN_SCALE});
    visit.wait(0.1);
    visit.picture("young");
}
const Walk growing{"city-grows", "lord60", grow};

const Walk fullCity{"city-map-full",
                    "lord60",
                    [](Visit& visit) {
                        // The heroes and the coach are set before the wait, so that the first
                        // picture comes three seconds after the change.
                        visit.get<CitySigns>().paradeHeroes = {"H5", "H1", "H2", "H8", "H13"};
                        visit.get<CitySigns>().coach = CitySigns::Coach::laden;
                        visit.wait(3);
                        visit.picture("");
                        look(visit, "castle", {1062, 1900}, 1);
                        look(visit, "square", {1700, 1450}, CityView::MAX_SCALE);
                        look(visit, "north", {2600, 1800}, CityView::MIN_SCALE);
                        look(visit, "gate", {2400, 1100}, CityView::DEF_SCALE);
                        look(visit, "army", {1500, 850}, 1.1f);
                        look(visit, "lake", {600, 600}, CityView::MIN_SCALE);
                        look(visit, "mountains", {300, 1900}, CityView::MIN_SCALE);
                        look(visit, "fields", {2800, 500}, CityView::DEF_SCALE);
                        tapBubble(visit, "73", "harvest");
                        visit.wait(0.4); // the harvest has gone out, and the last coins still fly
                        visit.picture("harvest");
                    },
                    {1136, 640}};

const Walk busyCity{"city-map-busy", "city_busy", [](Visit& visit) {
                        lookAtBuilding(visit, "43", 1);
                        visit.wait(2);
                        visit.picture("");
                        tapBuilding(visit, "B7");
                        visit.picture("training-ring");
                        tapBuilding(visit, "B7");
                        tapBubble(visit, "B8", "collect");
                        visit.picture("march");
                        lookAtBuilding(visit, "B2");
                        // The attack is set straight in the model, with no enemy needed, and the
                        // fire gets three seconds to show.
                        visit.get<CityMgr>().reslandIsAttacked = true;
                        visit.wait(3);
                        visit.picture("fire");
                        visit.wait(8);
                        // QEBuildInfo shows its move button for the castle alone and leaves by the
                        // city_move route, so the ring must be opened on that building.
                        tapRing(visit, "B1", "buildingInfo");
                        visit.tap("move");
                        tapBuilding(visit, "B9");
                        visit.picture("move");
                        visit.tap("banner/close");
                        visit.game().routes.goTo("city_building", {{"id", "B20"}, {"arrow", true}});
                        visit.wait();
                        visit.picture("way");
                        moveHeroToB2(cityMap(visit));
                        visit.wait();
                        startAttackMonster(cityMap(visit), {});
                        visit.wait(6);
                        visit.picture("prologue");
                    }};

// What other features and the story bring about on the map.
void signsOfOthers(Visit& visit)
{
    CitySigns& signs = visit.get<CitySigns>();
    visit.get<CityMgr>().buySecondQueue(); // as it has nothing to do, it dozes on its icon
    visit.wait(2);
    // All three signs are raised before the loop, which then only travels from building to
    // building.
    signs.freeSummon = signs.helpWanted = signs.giftsWaiting = true;
    for (const auto& [kind, name] : {std::pair{"B15", "summon"}, {"B18", "help-all"}, {"B12", "gifts"}}) {
        lookAtBuilding(visit, kind, 1);
        visit.wait();
        visit.picture(name);
    }
    // The free summon is taken back before the top summon is raised, so the lightning is pictured
    // without it.
    signs.freeSummon = false;
    lookAtBuilding(visit, "B15");
    signs.topSummon.raise(true);
    visit.wait(1.5);
    visit.picture("lightning");
    signs.topSummon.raise(false);
    // The cast to a reference throws if the current scene is not the city, so this step needs the
    // walk to be still on the map.
    dynamic_cast<CityScene&>(*visit.game().scenes.getScene()).weather().showWeather(WeatherEftMgr::Kind::eSandStorm);
    visit.wait(5);
    visit.picture("sandstorm");
}

void besieged(Visit& visit)
{
    constexpr Vec2 beforeTheGate{2560, 760};
    cityMap(visit).removeUnlockGrass();
    // The depth comes from the same y as the position, so moving the formation through
    // beforeTheGate keeps the two in step.
    addEnemyFormation(cityMap(visit), "C1", 3, 3).pos(beforeTheGate).z(getZorderByPosY(beforeTheGate.y));
    look(visit, "", beforeTheGate, CityView::DEF_SCALE);
}

const Walk signs{"city-map-signs", "lord60", signsOfOthers};
const Walk siege{"city-map-siege", Walk::guest, besieged};

}

}
