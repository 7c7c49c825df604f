/*
 * Scripted walks through the wardrobe and suit windows, which tap nodes by name and take pictures
 * on the way. `dandy` tries on, buys, strengthens and activates, `collector` saves a look and ends
 * in the town, and `sales` prepares dated tables before it signs in. The order of the taps
 * matters, since each relies on the window and the choice that the earlier ones have left. The
 * table at the end gives each walk its name and its start.
 */
#include "core/time_text.h"
#include "tour/hub_steps.h"
#include "tour/walk.h"

namespace vq
{

namespace
{

void buy(Visit& visit)
{
    visit.tap("buy");
    visit.tap("accept", 1.2);
}

void dandy(Visit& visit)
{
    visit.tap("lord");
    visit.tap("to_fashion");
    visit.picture("");
    visit.tapTab("word_strengthen");
    visit.picture("nothing-owned");
    visit.tapTab("word_pokedex");
    // The page keeps the piece tapped last as its choice, so the sword is what the next "buy" is
    // about.
    for (const char* slot : {"suits/1/wing", "suits/1/clothes", "suits/1/sword"})
        visit.tap(slot);
    visit.picture("tried-on");
    visit.tap("buy");
    visit.picture("offer");
    visit.tap("accept", 1.2);
    // These two are being tried on already, so the tap takes them off; but it also chooses them,
    // and the purchase puts them on again.
    for (const char* slot : {"suits/1/clothes", "suits/1/wing"}) {
        visit.tap(slot);
        buy(visit);
    }
    visit.picture("whole");
    // A drag from a point to itself is a press without movement. At 1.2 it outlasts the one second
    // after which a slot shows its tips.
    const Vec2 wing = visit.part("suits/1/wing").worldPos();
    visit.drag(wing, wing, 1.2);
    visit.picture("tip");
    visit.tapTab("word_strengthen");
    visit.tap("upgrade/go");
    visit.tap("upgrade/go", 0.2);
    visit.picture("strengthened");
    visit.tap("frame_close", 4);
    visit.tap("to_lord_suit");
    visit.picture("suits");
    visit.tap("cards/suit_2");
    visit.picture("suit");
    visit.tap("activate");
    visit.tap("pieces/2003");
    visit.tap("activate");
    visit.tap("pieces/2004");
    visit.tap("activate");
    visit.tap("pieces/2005");
    visit.picture("suit-short");
}

void collector(Visit& visit)
{
    visit.tap("lord");
    visit.tap("to_fashion");
    for (const char* slot : {"suits/5/wing", "suits/5/clothes", "suits/5/sword"})
        visit.tap(slot);
    visit.tap("save", 1.5);
    visit.picture("limited");
    visit.tap("summary");
    visit.picture("summary");
    visit.tapTab("word_strengthen");
    visit.tap("suits/0/clothes");
    visit.picture("at-limit");
    visit.tap("frame_close");
    visit.picture("lord");
    visit.tap("to_lord_suit");
    visit.tap("cards/suit_2");
    visit.tap("activate");
    visit.picture("suit-whole");
    visit.tidy();
    visit.game().routes.goTo("check_lord", {{"fid_w", "200_1"}});
    visit.wait(3);
    visit.tapTab("word_FASHION");
    visit.picture("profile");
    visit.tap("frame_close");
    visit.tap("lord");
    visit.tap("to_mount");
    visit.tap("ride");
    visit.tidy();
    enterHub(visit);
    visit.picture("in-town");
}

// The limited sales have their seasons, so this client is given new dates for a suit and a mount.
void sales(Visit& visit)
{
    const TempFolder pack;
    const auto amend = [&](const char* table, std::initializer_list<const char*> ids) {
        // From a day ago to three days ahead by the device's own clock, so the sale is on whenever
        // the walk runs.
        const double now = visit.device().clock.now();
        Value rows;
        for (const char* id : ids)
            rows[id] = {{"start_time", getTimeString(now - 24 * 3600, TimeForm::dateClock, "-")},
                        {"end_time", getTimeString(now + 3 * 24 * 3600, TimeForm::dateClock, "-")}};
        pack.write(std::string("amends/tables/") + table, rows.dump());
    };
    amend("lord_fashion.json", {"1011", "1111", "1211"});
    amend("lord_mount.json", {"MT2_506"});
    // Opened after both files are written and before the sign-in, so that the session begins with
    // the new dates.
    visit.device().packs.open(pack.path());

    visit.enter("dandy");
    visit.tap("lord");
    visit.tap("to_fashion");
    for (const char* slot : {"suits/2/wing", "suits/2/clothes", "suits/2/sword"})
        visit.tap(slot);
    visit.picture("suit");
    visit.tap("frame_close");
    visit.tap("to_mount");
    visit.tapTab("mount_special");
    visit.tap("strip/4");
    visit.picture("mount");
}

const Walk walks[] = {{"wardrobe-sales", Walk::atSignIn, sales},
                      {"wardrobe-dandy", "dandy", dandy},
                      {"wardrobe-collector", "wellDressed", collector}};

}

}
