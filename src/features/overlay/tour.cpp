/*
 * Leads the tour through the overlay and takes pictures of it. Each entry of walks joins a name
 * and a starting state to one of the functions here, some with a screen size, so one function
 * serves several pictures. The functions that need a full overlay call offerEverything first,
 * which fills the shared manager and then builds the overlay anew.
 */
#include "overlay/model/ui_mgr.h"
#include "overlay/view/overlay.h"
#include "overlay/view/task_tracker.h"
#include "places.h"
#include "tour/walk.h"

namespace vq
{

namespace
{

// One task of each kind, each in another state, and not in the order of their rows. The growth
// task has 1 of 3 but is complete, so its row says (3/3).
TrackedTasks someTasks()
{
    using Kind = TrackedTask::Kind;
    using State = TrackedTask::State;
    return {{{.kind = Kind::branch, .id = "BQ_0", .state = State::accepted, .progress = {{2, 5}}},
             {.kind = Kind::main, .id = "MQ_0", .state = State::offered},
             {.kind = Kind::growth, .id = "GD_0", .state = State::complete, .progress = {{1, 3}}}}};
}

// As if every feature had something on offer.
void offerEverything(Visit& visit)
{
    visit.comeBack();
    Device& device = visit.device();
    device.packs.open(inSource("src/showcase")); // the texts of the tour's own tasks
    device.language.loadLangConfig(device.packs, device.settings.langVersion);
    Game& game = visit.game();
    // Icons bound to this store stand only if the platform names the same channel.
    dynamic_cast<DesktopPlatform&>(*game.device.platform).channel = "GooglePlay";
    auto& ui = visit.get<CommunicateUIMgr>();
    for (const auto& [key, icon] : game.device.tables.get<MainIcon>())
        if (icon.offered)
            ui.offers.set(key, {});
    // Replaces the plain entry from the loop, so that one icon shows a countdown.
    ui.offers.set("FLASH_SALE", {.until = game.serverTime.now() + 5000});
    ui.tracked = someTasks();
    // The old overlay goes before the new one is added, which then starts with all the offers and
    // tasks in place.
    visit.part("overlay").removeNow();
    addOverlay(*game.scenes.getScene());
    visit.wait();
}

void asItIs(Visit& visit)
{
    visit.picture("");
}

void message(Visit& visit)
{
    visit.game().prompts->showMsg("castle_tips17");
    visit.wait();
    visit.picture("");
}

void everyIcon(Visit& visit)
{
    offerEverything(visit);
    visit.tap("reduceMore");
    visit.picture("");
}

void folding(Visit& visit)
{
    offerEverything(visit);
    visit.tap("reduceMore");
    // With the second row up, folding takes 0.3 seconds for that row and 0.7 for the bar, together
    // less than the 1.2 given here.
    visit.tap("reduceBottom", 1.2);
    visit.tap("away");
    visit.picture("");
    visit.tap("purse_G");
    visit.picture("storage");
    visit.stop("panel", [&](Game&) { visit.open(QuickTaskLordView::path); });
}

void stronger(Visit& visit)
{
    visit.tap("stronger");
    visit.picture("");
    visit.tapTab("Help_Title_tips2");
    visit.picture("locked");
}

constexpr Size wide{1138, 640}, widest{1386, 640}, tablet{1024, 768};

const Walk walks[] = {
    {"overlay-new", Walk::guest, asItIs},
    {"overlay-new-wide", Walk::guest, asItIs, wide},
    {"overlay-new-widest", Walk::guest, asItIs, widest},
    {"overlay-new-tablet", Walk::guest, asItIs, tablet},
    {"overlay-lord60", "lord60", asItIs},
    {"overlay-lord60-wide", "lord60", asItIs, wide},
    {"overlay-lord60-widest", "lord60", asItIs, widest},
    {"overlay-lord60-tablet", "lord60", asItIs, tablet},
    {"overlay-all", "lord60", everyIcon},
    {"overlay-all-wide", "lord60", everyIcon, wide},
    {"overlay-all-widest", "lord60", everyIcon, widest},
    {"overlay-all-tablet", "lord60", everyIcon, tablet},
    {"overlay-folded", "lord60", folding},
    {"overlay-message", Walk::guest, message},
    {"overlay-stronger", Walk::guest, stronger},
};

}

}
