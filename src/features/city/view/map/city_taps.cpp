// What the player's fingers do on the city's map.
#include "city/model/city_mgr.h"
#include "city/view/map/city_view.h"
#include "city/view/map/map_windows.h"
#include "city/view/map/ring.h"
#include "game/game.h"
#include "ui/windows/spend_diamonds.h"

namespace vq
{

namespace
{

// In u and v. Its first part belongs to the heroes, and the soldiers stand behind them.
constexpr Rect paradeGround{2090, 520, 510, 600};
// Measured in v: within the parade ground a tap at v = 700 opens the army's count, and one at v =
// 600 leads to the heroes.
constexpr float firstSoldiers = 660;

}

// Harvests under the finger and records it in swept_, which tappedAt reads to tell a harvest from
// a tap.
void CityView::touchedAt(const Touch& touch)
{
    if (touch.began()) {
        swept_ = false;
        removeFingerAnimation();
    }
    const bool isForRing = ring_ && ring_->covers(touch.finger.start); // and not for what lies below
    // sweep() stands before the `||` so that it runs for every building, even after another has
    // already been harvested. The other way round, the first success would skip the rest.
    if (!isMoving() && !touch.cancelled() && !isForRing)
        for (const auto& [slot, plot] : plots_)
            if (BuildingBase* building = getBuilding(slot))
                swept_ = building->sweep(touch.at()) || swept_;
    // A finger that begins with a harvest goes on to the next ones, and the map keeps still for it.
    if (!touch.moved())
        setMoveEnabled(!(touch.began() && swept_));
}

// The order of the cases matters. Once a building is picked, the plot under the finger comes
// before any building. While one is still to be picked, a tap counts if it hits a building, and an
// empty plot or bare ground does nothing. Outside a move a building comes before a plot, and a
// plot before the ground.
void CityView::tappedAt(Vec2 point)
{
    if (swept_)
        return;
    BuildingBase* building = buildingUnder(point);
    const Plot* plot = plotUnder(point);
    // The plot that a building is to go to may lie behind another's roof.
    if (moved_ && plot)
        tapWhileMoving(plot->slot);
    else if (building && isMoving())
        tapWhileMoving(building->build_idu);
    else if (building)
        tapBuilding(*building);
    else if (plot && !isMoving())
        tapPlot(*plot);
    else if (!isMoving())
        tapGround(point);
}

BuildingBase* CityView::buildingUnder(Vec2 point) const
{
    BuildingBase* foremost = nullptr;
    // A lower y is nearer to the viewer: of two buildings at y 900 and y 700 that both cover the
    // point, the second is taken.
    for (const auto& [slot, building] : buildings_)
        if (building->covers(point - building->pos()) && (!foremost || building->pos().y < foremost->pos().y))
            foremost = building;
    return foremost;
}

const Plot* CityView::plotUnder(Vec2 point) const
{
    // A stable's plot counts while it is empty. Once something stands there, it is found through
    // the building's own shape alone.
    for (const auto& [slot, plot] : plots_)
        if ((plot->row.type != SlotType::stable || !getBuilding(slot)) && isPointIn45AngleRect(plot->bounds(), point))
            return plot;
    return nullptr;
}

// A lock comes before everything else. A second tap on the selected building closes its ring, and
// pressForBuilding may use up the tap, in which case no ring opens.
void CityView::tapBuilding(BuildingBase& building)
{
    if (const auto lock = lockOf(game, building.build_idu))
        game.prompts->showMsg(whatOpens(*lock));
    else if (selected_ == building.build_idu)
        unselectAllBuildings();
    else if (building.pressForBuilding())
        unselectAllBuildings();
    else
        select(building.build_idu);
}

void CityView::tapPlot(const Plot& plot)
{
    unselectAllBuildings();
    if (city_.town().slotIsOpen(plot.slot))
        openWheel(plot.slot);
    else
        game.prompts->showMsg("word_constructionU");
}

void CityView::tapGround(Vec2 point)
{
    unselectAllBuildings();
    game.device.music.playEffect("click_mouse");
    const auto [u, v] = isoPlaceAt(point);
    if (!paradeGround.contains({u, v}))
        return;
    if (v > firstSoldiers)
        city_.openView("view.ArmyCountView");
    else
        game.routes.goTo("hero");
}

void CityView::moveSelectBuilding()
{
    unselectAllBuildings();
    picking_ = true;
    // A building picked earlier is forgotten, so the move begins again with the first step.
    moved_ = 0;
    refreshOutlines();
    city_.openView(moveBuildView, std::string("castle_selectArchitecture"));
}

void CityView::tapWhileMoving(int slot)
{
    const Town town = city_.town();
    const SlotType type = plots_.at(slot)->row.type;
    if (picking_) {
        // What stands on a plot of this type cannot be picked, and the move goes on waiting for
        // another.
        if (type == SlotType::stable)
            return;
        picking_ = false;
        moved_ = slot;
        refreshOutlines();
        city_.openView(moveBuildView, std::string("build_prompT_M2"));
    } else if (slot != moved_ && type == plots_.at(moved_)->row.type && town.slotIsOpen(slot)) {
        // The price is read when the offer is asked for, not when the plot is tapped. The target
        // may be taken: then the two buildings change places.
        const auto offer = [this] {
            const int price = city_.city.move_need;
            return Spending{price, tr("build_prompt_M3", price), "move_building_immed"};
        };
        // `from` is copied now, because endMove may set moved_ to 0 before the player has
        // answered.
        spendDiamonds(game, offer, *this, [this, from = moved_, slot] {
            city_.move(from, slot, *this, [this, from, slot] { changePlaces(from, slot); });
        });
    }
}

// Each is drawn anew where it stands now.
void CityView::changePlaces(int one, int other)
{
    // Dropping both entries lets refresh() make new nodes where the buildings now stand. A slot
    // that was empty has no entry and is passed over.
    BuildingBase::changePlaces(game, one, other);
    for (const int slot : {one, other})
        if (const auto building = buildings_.extract(slot))
            building.mapped()->removeNow();
    endMove();
}

void CityView::endMove()
{
    if (!isMoving())
        return;
    // The state is cleared before the view is removed: the view's cleanup calls endMove again, and
    // that call must find no move going on.
    picking_ = false;
    moved_ = 0;
    refreshOutlines();
    city_.removeView(moveBuildView);
}

void CityView::refreshOutlines()
{
    const Town town = city_.town();
    for (const auto& [slot, plot] : plots_) {
        const SlotType type = plot->row.type;
        // In the second step a plot fits if it is open and has the type of the picked building's
        // plot. In the first, if something that may be moved stands on it. With no move both are
        // false, which wipes the outlines.
        const bool fits = moved_ ? type == plots_.at(moved_)->row.type && town.slotIsOpen(slot)
                                 : picking_ && type != SlotType::stable && town.at(slot);
        plot->outline(slot == moved_ ? "tileLine2" : fits ? "tileLine3" : "");
    }
    for (const auto& [slot, building] : buildings_)
        building->enableBubble(!isMoving());
}

}
