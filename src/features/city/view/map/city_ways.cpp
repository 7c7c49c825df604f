// How the city's map shows the player the way to a building.
#include "city/model/city_mgr.h"
#include "city/view/map/city_view.h"
#include "city/view/map/map_windows.h"
#include "game/game.h"
#include "overlay/model/ui_mgr.h"

namespace vq
{

// For a slot without a plot nothing happens, and `then` is not called. A scale of 0 stands for the
// saved one, and stays 0 if none is saved.
void CityView::lookAtBuilding(int slot, std::function<void()> then, double seconds, float scale)
{
    if (!getPedestal(slot))
        return;
    const BuildingBase* building = getBuilding(slot);
    // Aims above the middle of a building by a quarter of its height.
    const Vec2 point = middleOf(slot) + Vec2{0, building ? building->look.high / 4 : 0};
    Move move{.seconds = seconds,
              .scale = scale > 0 ? scale : savedScale().value_or(0),
              .locksTouch = true,
              .then = std::move(then)};
    if (const Vec2 shift = getLookAtTranslate(point, move); shift.x > tapReach || shift.y > tapReach)
        move.meanwhile = game.get<CommunicateUIMgr>().hide();
    lookAt(point, std::move(move));
}

Hold CityView::showBeside(int slot)
{
    constexpr float roomAbove = 380, roomAside = 215;
    const BuildingBase* building = getBuilding(slot);
    // The tighter of the two limits decides: a building 200 high and 215 wide gets min(1.9, 1) =
    // 1. An empty plot gets 1.4.
    const float fits = building ? std::min(roomAbove / building->look.high, roomAside / building->look.side) : 1.4f;
    const float scale = std::min(fits, MAX_SCALE);
    const Vec2 middle = middleOf(slot);
    // The panel hides what lies beyond the map's right edge. Nothing hides what lies beyond its upper one, so the
    // camera stays below that.
    const float height = std::max(0.36f, 1 - (size().height - middle.y) * scale / parent()->size().height);
    // Closing the ring may itself send the camera back, so it comes before the view is saved and
    // the new move begins.
    unselectAllBuildings();
    presaveMovePoint();
    lookAt(middle, {.seconds = 0.2, .scale = scale, .screen = {0.235f, height}, .force = true});
    return calm_.take();
}

int CityView::getBuildingBuildArea(const std::string& kind) const
{
    const Town town = city_.town();
    const BuildingRow* row = town.tables.building(kind);
    if (!row)
        return 0;
    // The kind's own sites come first, then the plots of its type. A slot may be listed twice,
    // which does no harm, since the first free and open one is taken.
    std::vector<int> slots = row->site;
    for (const auto& [slot, plot] : plots_)
        if (plot->row.type == row->type)
            slots.push_back(slot);
    const auto free = std::ranges::find_if(slots, [&](int slot) { return !town.at(slot) && town.slotIsOpen(slot); });
    return free == slots.end() ? 0 : *free;
}

void CityView::openBuildSelectView(const std::string& kind, int slot, bool arrowOnly)
{
    // A slot that is given wins over one found by kind. After that come the town's own answer, a
    // building of that kind on the map, and a free slot.
    if (!slot)
        slot = city_.town().slotOf(kind);
    // One that is being built counts for nothing yet, but it is the one that is meant.
    for (const auto& [its, building] : buildings_)
        if (!slot && building->build_id == kind)
            slot = its;
    if (!slot)
        slot = getBuildingBuildArea(kind);
    endMove();
    unselectAllBuildings();
    lookAtBuilding(slot, [this, kind, slot, arrowOnly] {
        // This is kept even when just the arrow is shown: a later tap on the plot then opens the
        // wheel at this kind.
        if (!getBuilding(slot))
            nextOpenBuildId_ = kind;
        if (arrowOnly)
            setQuickArrow(slot);
        else if (getBuilding(slot))
            select(slot);
        else
            openWheel(slot);
    });
    // Forgets the saved view, so that no later undoLookAt leads away from here. It has to follow
    // lookAtBuilding, which still reads the saved scale.
    clearSavedPoint();
}

void CityView::openWheel(int slot)
{
    // The wish counts for one wheel: it is emptied as it is handed over.
    city_.openView(buildSelectView, BuildSelectArgs{slot, std::exchange(nextOpenBuildId_, {})});
}

void CityView::setQuickArrow(int slot)
{
    removeFingerAnimation();
    const BuildingBase* building = getBuilding(slot);
    arrow_ = add<Sprite>("guide_arrow").name("way_arrow").z(arrowDepth).setScale(1.3f);
    // Over a building 120 high the arrow stands 50 + 60 = 110 above the middle, over an empty plot
    // 90.
    arrow_->pos(middleOf(slot) + Vec2{0, building ? 50 + building->look.high / 2 : 90});
    arrow_->run(forever(sequence(moveBy(0.5, {0, 14}), moveBy(0.5, {0, -14}))));
}

void CityView::removeFingerAnimation()
{
    if (arrow_)
        arrow_->removeNow();
}

}
