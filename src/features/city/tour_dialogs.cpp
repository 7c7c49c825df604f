/*
 * Leads a visit through the city's windows by taps and takes named pictures on the way. A walk is
 * a function on a Visit, entered in walks with its name and the state it starts from. Its steps
 * build on each other: a job started by one tap is what a later picture shows, so moving or
 * dropping a tap can change the pictures after it. enter clears whatever is open first, which lets
 * a walk go from one building to the next.
 */
#include "city/rules/attack_log.h"
#include "game/game.h"
#include "tour/city_visit.h"
#include "tour/walk.h"

namespace vq
{

namespace
{

// From whatever is open to a building, and into its window.
void enter(Visit& visit, std::string_view place, std::string_view entry)
{
    // Windows can lie on top of each other, so they are closed one by one until none is left. One
    // without frame_close is left by its back button.
    while (visit.views().top())
        visit.tap(visit.find("frame_close") ? "frame_close" : "back");
    tapRing(visit, place, entry);
}

void confirm(Visit& visit)
{
    visit.tap("btn_msgbox_confirm");
}

void levels(Visit& visit)
{
    // This first window is not opened by the walk itself, so it is given time to appear.
    visit.wait(2);
    visit.picture("island-attacked");
    visit.tap("ok");
    IslandAttack attack{.offensive = Attacker{{.head = 3001}, "word_system", 31}};
    visit.open("app.city.view.AttacedTipView", attack);
    visit.wait();
    visit.picture("island-unharmed");
    visit.tidy();
    // The same attack is shown again with medals added, so the two pictures differ by the result
    // alone.
    attack.res = {{IslandAttack::medals, 3}};
    visit.open("app.city.view.AttacedTipView", attack);
    visit.wait();
    visit.picture("island-medals");
    enter(visit, "B1", "upgrade");
    // The picture is taken soon after the tap, and the wait after it lets the scene settle before
    // the next tap.
    visit.tap("start", 0.2);
    visit.picture("short");
    visit.wait(3);
    visit.tap("needs/1/more");
    visit.picture("packs");
    visit.tap("items/0/use");
    visit.picture("packs-count");
    visit.tap("ok", 0.4);
    visit.picture("packs-used");
    visit.wait(2);
    enter(visit, "B4", "upgrade");
    visit.picture("producer");
    visit.tap("start");
    // The start at B4 has put the builders to work, which is what this window has to show.
    enter(visit, "B20", "upgrade");
    visit.picture("builders-busy");
    visit.tap("needs/4/go");
    visit.picture("speed-up");
    visit.tap("items/0/use");
    visit.tap("ok");
    visit.tap("items/1/buy");
    visit.picture("speed-up-buy");
    visit.tap("ok");
    visit.picture("speed-up-too-much");
    confirm(visit);
    enter(visit, "B1", "buildingInfo");
    visit.picture("about-castle");
    enter(visit, "B3", "buildingInfo");
    visit.picture("about-producer");
    visit.tap("demolish");
    visit.picture("pull-down");
    confirm(visit);
    visit.tap("second_queue");
    visit.picture("second-crew");
    confirm(visit);
    // The same button again: the first tap led to the offer, and now that it is confirmed the crew
    // is there without work.
    visit.tap("second_queue");
    visit.picture("second-crew-idle");
}

void barracks(Visit& visit)
{
    enter(visit, "B7", "train");
    visit.picture("");
    visit.tap("cards/3/detail");
    visit.tap("features/0");
    visit.picture("details");
    visit.tap("fire");
    visit.picture("dismiss");
    visit.tap("dismiss");
    visit.tap("frame_close");
    visit.tap("btn_camp_train");
    // The window is entered anew because the tap before it started a batch, and it now shows that
    // one running.
    enter(visit, "B7", "train");
    visit.picture("training");
    visit.tap("now");
    visit.picture("finish");
    confirm(visit);
    enter(visit, "B14", "army");
    visit.picture("army");
}

void trainingGround(Visit& visit)
{
    enter(visit, "B23", "training");
    visit.picture("");
    visit.tap("cards/0/upgrade");
    visit.picture("next-level");
    visit.tap("start", 3);
    visit.picture("rising");
    // Closing the upgrade's window brings back the list behind it, now with an upgrade underway.
    visit.tap("frame_close");
    visit.picture("busy");
}

void hospital(Visit& visit)
{
    enter(visit, "B14", "army");
    visit.picture("army");
    visit.tap("hospital");
    visit.picture("");
    visit.tap("wounded/2/fire");
    visit.picture("dismiss");
    visit.tap("dismiss");
    visit.tap("start");
    // Needs the cure begun by the tap on start just before; without it there would be nothing to
    // finish.
    enter(visit, "B17", "speedUp_imme");
    visit.picture("finish");
    confirm(visit);
    visit.picture("healed");
}

void research(Visit& visit)
{
    enter(visit, "B19", "study");
    visit.picture("");
    visit.tap("TC1");
    visit.picture("learned");
    visit.tap("frame_close");
    visit.tapTab("word_military");
    visit.tap("TC12");
    visit.picture("conditions");
    visit.tap("frame_close");
    visit.tap("TC9");
    visit.tap("start");
    visit.picture("military");
    // TC9 is opened a second time to show it while it is being studied. TC3 then shows what
    // another study looks like meanwhile.
    visit.tap("TC9");
    visit.picture("underway");
    visit.tap("frame_close");
    visit.tap("TC3");
    visit.picture("one-at-a-time");
}

void castle(Visit& visit)
{
    enter(visit, "B1", "production");
    visit.tap("resources/1");
    visit.picture("production");
    enter(visit, "B1", "gains");
    visit.tap("buffs/2/use");
    visit.picture("boosts");
    enter(visit, "B16", "practice");
    visit.tap("heroes/7", 0.6);
    visit.picture("spring");
    visit.wait(2);
    visit.tap("frame_close");
    visit.tap("addEnergy");
    visit.picture("stamina");
}

// Looks at windows as a guest finds them and starts nothing, so its pictures do not depend on
// earlier steps.
void newcomer(Visit& visit)
{
    enter(visit, "B14", "army");
    visit.picture("first-army");
    enter(visit, "B1", "upgrade");
    visit.picture("castle");
    enter(visit, "B1", "production");
    visit.picture("no-production");
    enter(visit, "B1", "gains");
    visit.picture("boosts");
}

void rating(Visit& visit)
{
    // The cast is not checked, so this walk has to run on DesktopPlatform. The flag is set before
    // the return a day later, 86400 seconds on.
    static_cast<DesktopPlatform&>(*visit.device().platform).storePage = true;
    visit.comeBack(24 * 3600);
    visit.wait();
    visit.picture("");
    visit.tap("like");
    visit.tap("star4", 0.2);
    visit.picture("stars");
}

const Walk walks[] = {
    {"city-window-levels", "city_young", levels},    {"city-window-barracks", "lord60", barracks},
    {"city-window-drill", "lord60", trainingGround}, {"city-window-hospital", "city_young", hospital},
    {"city-window-research", "lord60", research},    {"city-window-castle", "city_busy", castle},
    {"city-window-new", Walk::guest, newcomer},      {"city-window-rating", "lord60", rating},
};

}

}
