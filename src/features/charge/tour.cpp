#include "tour/walk.h"

namespace vq
{

namespace
{

constexpr double flight = 4; // until a reward has flown to its place

// Short of diamonds in front of a summoning circle: he tops up, comes back and buys.
void runShort(Visit& visit)
{
    visit.tap("btn_head_vip", 1.5);
    visit.tapTab("word_SVIP");
    visit.tap("pay", 1.5);
    visit.picture("");
    visit.tap("offer_1/gift");
    visit.picture("gift");
    visit.tap("offer_1/buy");
    visit.picture("store");
    visit.tapText("word_cancel");
    visit.tap("offer_1/buy");
    visit.tap("btn_msgbox_confirm");
    visit.wait(1.5);
    visit.picture("bought");
    visit.wait(flight);
    visit.tap("page_2");
    visit.picture("second-pack");
    visit.tap("special_102/buy");
    visit.tap("btn_msgbox_confirm");
    visit.wait(flight + 2);
    visit.tap("page_2");
    visit.picture("sold-for-today");
}

// The store has his money, and the game ends before it is told.
void paidAndGone(Visit& visit)
{
    dynamic_cast<DesktopPlatform&>(*visit.device().platform).sells = DesktopPlatform::Sells::untold;
    visit.tap("purse_D", 1.5);
    visit.tap("offer_3/buy");
    visit.tap("btn_msgbox_confirm");
    visit.comeBack();
    visit.picture("");
}

const Walk walks[] = {{"charge", "lord60", runShort}, {"charge-found", "lord60", paidAndGone}};

}

}
