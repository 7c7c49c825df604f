/*
 * Scripted walks through the two hubs of cards, which tap their way along and take pictures. A
 * table gives each walk its name and the state it is made with.
 */
#include "tour/walk.h"

namespace vq
{

namespace
{

void stronger(Visit& visit)
{
    visit.tap("strengthen", 1.5);
    visit.picture("");
    // The hub names each row by its card's key, so this path finds the button on that one card.
    visit.tap("INTENSIFY/rules", 1.5);
    visit.picture("rules");
    visit.tap("frame_close", 1.5);
    visit.tap("later");
    visit.tap("GEM/go", 1.5);
    visit.picture("gems");
}

void challenges(Visit& visit)
{
    visit.tap("activity", 1.5);
    visit.picture("");
    // The hub hides this button when its strip is at the end, so a short strip has no second
    // picture.
    if (visit.find("later")) {
        visit.tap("later");
        visit.picture("more");
    }
}

void inGuild(Visit& visit)
{
    visit.tap("activity", 1.5);
    visit.part("UNIONWAR");
    visit.picture("");
}

void beginner(Visit& visit)
{
    // Opens both hubs by their routes instead of by taps.
    visit.open("app.Activity.view.ActivityEnhanceView");
    visit.picture("stronger");
    visit.open("app.Activity.view.ActivityEntryView");
    visit.picture("challenges");
}

const Walk walks[] = {{"ways-stronger", "lord60", stronger},
                      {"ways-challenges", "lord60", challenges},
                      {"ways-guild", "warLeader", inGuild},
                      {"ways-beginner", "lord19", beginner}};

}

}
