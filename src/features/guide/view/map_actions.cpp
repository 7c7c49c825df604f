/*
 * Steps of the tutorial that act on the city map, the prologue and the hub, found by name through
 * the table that mapActions returns. Actions that take time pass step.finisher() on to what they
 * start, so the step goes on when that calls back; the others call step.finish themselves. Those
 * for the map and the hub look up the current place each time and require it, except moveToNpc,
 * which can enter the hub.
 */
#include "city/view/map/city_view.h"
#include "city/view/map/map_windows.h"
#include "guide/view/actions.h"
#include "hub/model/hub_ways.h"
#include "prologue/model/story_mgr.h"

namespace vq
{

namespace
{

// ---- The city and the prologue

void moveToGrid(GuideStep& step)
{
    constexpr double seconds = 0.6;
    CityView* map = CityView::current(step.game);
    const int site = numberOf(step.param());
    require(map && map->getPedestal(site), fmt::format("there is no site {} in sight", site));
    map->lookAtBuilding(site, step.finisher(), seconds);
}

void selectBuildId(GuideStep& step)
{
    require(step.scene().views.get(buildSelectView) != nullptr, "the wheel of buildings isn't open");
    // A wheel that is just being opened hasn't been told its slot yet.
    const auto turn = [&step] {
        // The wheel is already open here, as required above; this call passes it the building.
        step.scene().views.open(buildSelectView, BuildSelectArgs{.build_id = textOf(step.param())});
        step.finish();
    };
    step.game.timers.performWithDelay(step.acting, turn, 0);
}

void startBoomAtk(GuideStep& step)
{
    step.finish([&game = step.game] { game.get<LoginStoryMgr>().startBoomAtkAndMoveMap(); });
}

void attackMonster(GuideStep& step)
{
    step.game.get<LoginStoryMgr>().startAttackMonster(step.finisher());
}

void selectLord(GuideStep& step)
{
    step.scene().closeGuideMask();
    step.finish([&game = step.game] { game.get<LoginStoryMgr>().selectHero(); });
}

// ---- The hub

HubPlace& hubOf(const GuideStep& step)
{
    HubPlace* hub = HubPlace::current(step.game);
    require(hub != nullptr, "the player isn't in the hub");
    return *hub;
}

// For the end of a walk, during which the hub takes no touches.
std::function<void()> onArrival(GuideStep& step)
{
    // Touches are off before the walk starts, and the Hold kept in the step turns them on again.
    // It looks the hub up afresh, because the player may have left it by then.
    hubOf(step).disableClick();
    step.meanwhile = Hold([&game = step.game] {
        if (HubPlace* hub = HubPlace::current(game))
            hub->enableClick();
    });
    return step.finisher();
}

// From anywhere else it enters the hub, and so begins anew there.
void moveToNpc(GuideStep& step)
{
    if (HubPlace* hub = HubPlace::current(step.game))
        hub->runAndTalkWithNPCById(numberOf(step.param()), onArrival(step));
    else
        step.game.timers.performWithDelay(
            step.acting, [&game = step.game] { enterCamelot(game); }, 0);
}

void moveToGridPos(GuideStep& step)
{
    // "12,7" means column 12 and row 7. A part that can't be read stays 0.
    int column = 0, row = 0;
    std::sscanf(textOf(step.param()).c_str(), "%d,%d", &column, &row);
    hubOf(step).playerRunTo(column, row, onArrival(step));
}

void takeSword(GuideStep& step)
{
    hubOf(step).doLordTakeSword(step.finisher());
}

}

GuideActions mapActions()
{
    // The names must match those in the tutorial's table, letter for letter.
    return {
        {"moveToGrid", {moveToGrid}},       {"selectBuildId", {selectBuildId}}, {"startBoomAtk", {startBoomAtk}},
        {"attackMonster", {attackMonster}}, {"selectLord", {selectLord}},

        {"moveToNpc", {moveToNpc}},         {"moveToGridPos", {moveToGridPos}}, {"takeSword", {takeSword}},
    };
}

}
