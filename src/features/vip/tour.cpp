/*
 * Three scripted walks through the VIP pages, each a run of taps on named controls with a picture
 * after the steps worth seeing. Control names such as VIPC2/use, vip_2/claim and card_5 follow the
 * row and card names that the views set, so a renamed row has to be renamed here too. The order
 * matters, since a step starts from the page that the one before it left open. The table at the
 * end ties each walk to its name and to the player it begins with.
 */
#include "core/days.h"
#include "tour/walk.h"
#include "vip/view/pages.h"

namespace vq
{

namespace
{

constexpr double flight = 4; // until a reward has flown to its place

// From points to a level, to its gift, to a draw, until his time runs out.
void rise(Visit& visit)
{
    visit.tap("btn_head_vip", 1.5);
    visit.picture("");
    visit.tap("more_points", 1.5);
    visit.picture("points");
    visit.tap("VIPC2/use");
    visit.tap("VIPC3/use");
    visit.tapTab("vip_activation");
    visit.picture("time");
    visit.tap("VIPA1/buy");
    visit.picture("buy-time");
    visit.tap("btn_msgbox_confirm");
    visit.tap("frame_close", 1.5);
    visit.picture("active");
    visit.tapTab("word_privilege");
    visit.picture("privileges");
    visit.tap("later");
    visit.picture("next-privileges");
    visit.tap("frame_close", 2);
    visit.picture("level-up");
    // Points and time can raise more than one popup, so the walk taps them away until none is
    // found instead of counting them.
    while (visit.find("btn_popup_ok"))
        visit.tapAt({100, 100}, 2);

    visit.tap("activity_gather");
    for (int turn = 0; turn < 4; ++turn)
        visit.tap("later");
    visit.tap("VIPGIFT");
    visit.picture("gifts");
    visit.tap("vip_2/claim", flight);
    visit.picture("claimed");
    visit.tap("draw", 1.5);
    visit.picture("cards");
    visit.tap("go", 2.5);
    visit.picture("covered");
    visit.tap("card_5", 1.5);
    visit.picture("won");
    visit.wait(flight);
    visit.tap("go");
    // Two days go by at once, to show the page after the VIP time bought above has run out.
    visit.pass(2 * secondsADay);
    visit.tap("btn_head_vip", 1.5);
    visit.picture("over");
}

void patron(Visit& visit)
{
    visit.tap("btn_head_vip", 1.5);
    visit.tapTab("word_SVIP");
    visit.picture("");
    visit.tap("svip_1/claim", flight);
    visit.picture("claimed");
    visit.tapTab("word_privilege");
    visit.picture("highest");
    visit.open("app.vip.view.VipMainView");
    visit.picture("main");
    visit.comeBack(secondsADay);
    visit.wait(1.5);
    visit.picture("greeting");
}

void newcomer(Visit& visit)
{
    visit.open(vipGiftView);
    visit.picture("gifts");
    visit.open("app.vip.view.VipEntryView");
    visit.tapTab("word_SVIP");
    visit.picture("");
}

const Walk walks[] = {
    {"vip", "vipGuest", rise}, {"vip-patron", "vipPatron", patron}, {"vip-new", Walk::guest, newcomer}};

}

}
