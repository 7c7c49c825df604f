/*
 * Scripted walks through the windows of the gifts and offers, each with a name, the account it
 * starts from and a function that taps parts by their names and takes pictures on the way. The
 * steps build on each other: a top-up made in one window is what makes a reward claimable in the
 * next. The waits leave time for windows to open and rewards to fly.
 */
#include "charge/model/charge_mgr.h"
#include "offer/model/offer_mgr.h"
#include "tour/tower_steps.h"
#include "tour/walk.h"

namespace vq
{

namespace
{

constexpr double flight = 5; // until a reward has flown to its place

// Buys an offer and confirms the box that asks about it.
void topUp(Visit& visit, const char* offer)
{
    visit.tap(offer);
    visit.tap("btn_msgbox_confirm", flight + 2);
}

const Walk walks[] = {
    {"gifts-first-top-up", "regular",
     [](Visit& visit) {
         visit.tap("gift", 1.5);
         visit.picture("");
         // Shorter than the 0.8 seconds for which the closed window flies to its icon, so the
         // picture catches it on the way.
         visit.tap("close", 0.5);
         visit.picture("into-its-icon");
         visit.wait();
         visit.tap("gift", 1.5);
         // Before a top-up this button leads to the offers; after it, the same button claims.
         visit.tap("act", 1.5);
         topUp(visit, "offer_1/buy");
         visit.tap("frame_close", 1.5);
         visit.tap("gift", 1.5);
         visit.picture("earned");
         visit.tap("act", 2);
         visit.picture("goods");
         visit.wait(flight);
         visit.picture("wings");
         visit.wait(flight);
         visit.picture("hero");
     }},
    {"gifts-logins", "regular",
     [](Visit& visit) {
         visit.tap("totallogin", 1.5);
         visit.picture("");
         visit.tap("mark_2");
         // The second hero isn't reached yet, so this opens the explanation, which back() closes
         // again.
         visit.tap("claim");
         visit.picture("too-early");
         visit.back();
         visit.tap("mark_1");
         visit.tap("claim", flight + 1);
         visit.picture("hero");
         visit.tidy();
         visit.game().routes.goTo("newlogin");
         visit.wait(2);
         visit.picture("first-days");
         visit.tap("step_3/claim", flight);
         visit.picture("first-days-claimed");
     }},
    {"gifts-week", "regular",
     [](Visit& visit) {
         visit.tap("cumulative_payment", 1.5);
         visit.picture("");
         // The step's button leads to the top-ups first, and becomes a claim once the purchase
         // counts.
         visit.tap("step_1/go", 1.5);
         topUp(visit, "offer_2/buy");
         visit.tap("frame_close", 1.5);
         visit.tap("cumulative_payment", 1.5);
         visit.tap("step_1/claim", flight);
         visit.picture("claimed");
     }},
    {"gifts-target", "day1", [](Visit& visit) { visit.picture(""); }},
    {"offers-flash", "bargainHunter",
     [](Visit& visit) {
         visit.tap("flash_sale", 1.5);
         visit.picture("");
         visit.tap("buy", 1.5);
         visit.tap("btn_msgbox_confirm", flight);
         visit.picture("bought");
     }},
    {"offers-boxes", "boxHunter",
     [](Visit& visit) {
         visit.tap("random_chest", 1.5);
         visit.picture("");
         // Moves on to a neighbour: the next one if there is any, otherwise the one before.
         visit.tap(visit.part<QEButton>("after").getIsEnabled() ? "after" : "before");
         visit.tap("buy", 1.5);
         visit.tap("btn_msgbox_confirm", flight + 2);
         visit.picture("one-fewer");
     }},
};

}

}
