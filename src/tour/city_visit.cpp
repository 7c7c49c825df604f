/*
 * Turns a place in the city into taps on the map. The name becomes a slot through slotAt, the
 * camera moves there, and then the tap goes to the building, its ring or its bubble. These helpers
 * need the city on show, which cityMap checks, while raiseCastle works through the city's model
 * instead.
 */
#include "tour/city_visit.h"

#include "city/model/city_mgr.h"
#include "city/view/map/city_view.h"

namespace vq
{

namespace
{

// A point of a slot that no neighbour covers with his roof or his bubble.
Vec2 clearSpot(Visit& visit, const CityView& map, int slot)
{
    const auto isClear = [&](Vec2 point) {
        for (const auto& [other, standing] : visit.get<CityMgr>().city.building_list)
            if (BuildingBase* building = map.getBuilding(other); building && other != slot)
                for (const auto& sign : building->getUILayer().children())
                    if (sign->worldBounds().contains(map.worldOf(point)))
                        return false;
        return map.buildingUnder(point) == map.getBuilding(slot);
    };
    // The middle is tried first, then points beside and above or below it. If none is clear, the
    // middle has to do.
    for (const Vec2 off : {Vec2{0, 0}, {-50, 0}, {50, 0}, {0, 35}, {-80, 0}, {80, 0}})
        if (isClear(map.middleOf(slot) + off))
            return map.middleOf(slot) + off;
    return map.middleOf(slot);
}

}

CityView& cityMap(Visit& visit)
{
    CityView* map = CityView::current(visit.game());
    require(map != nullptr, "the player isn't in his city");
    return *map;
}

int slotAt(Visit& visit, std::string_view place)
{
    // A number is taken as it stands, so "41" is slot 41 whether or not anything is built there.
    if (!place.starts_with('B'))
        return std::stoi(std::string(place));
    const Town town = visit.get<CityMgr>().town();
    int slot = town.slotOf(place);
    // Slot 0 means that slotOf found none; then the first building of that kind in the list
    // counts.
    for (const auto& [its, building] : town.city.building_list)
        if (!slot && building.build_id == place)
            slot = its;
    require(slot != 0, fmt::format("there is no {} in the city", place));
    return slot;
}

void lookAtBuilding(Visit& visit, std::string_view place, float scale)
{
    CityView& map = cityMap(visit);
    map.lookAt(map.middleOf(slotAt(visit, place)) + Vec2{0, 40}, {.scale = scale});
}

void tapBuilding(Visit& visit, std::string_view place)
{
    // The camera moves before the spot is converted, so that the tap fits the new view.
    lookAtBuilding(visit, place);
    CityView& map = cityMap(visit);
    visit.tapAt(map.worldOf(clearSpot(visit, map, slotAt(visit, place))));
}

void tapRing(Visit& visit, std::string_view place, std::string_view entry)
{
    // A bubble may take the first tap for itself.
    cityMap(visit).unselectAllBuildings();
    // Any selection was dropped above, so a ring found here comes from these taps; once it is
    // open, no second tap follows.
    for (int taps = 0; taps < 2 && !visit.find("ring"); ++taps)
        tapBuilding(visit, place);
    visit.tap(fmt::format("ring/{}", entry));
}

void tapBubble(Visit& visit, std::string_view place, std::string_view bubble)
{
    lookAtBuilding(visit, place);
    visit.tap(fmt::format("signs_{}/{}", slotAt(visit, place), bubble));
}

void raiseCastle(Visit& visit)
{
    constexpr int plot = 73;
    CityMgr& city = visit.get<CityMgr>();
    city.build(plot, "B11", false, city);
    visit.wait();
    // The wait before this lets the construction appear in the town, since value() throws without
    // one. Its whole duration then passes, so that the upgrade finds the building finished.
    visit.pass(static_cast<double>(city.town().constructionAt(plot).value().total));
    city.upgrade(castleSlot, false, city);
    visit.wait();
    require(city.town().constructionAt(castleSlot).has_value(), "the castle isn't being raised");
}

}
