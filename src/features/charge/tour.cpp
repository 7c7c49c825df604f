#include "tour/walk.h"

namespace vq
{

namespace
{

constexpr double flight = 4; // until a reward has flown to its place

void topUp(Visit& visit)
{
    visit.tap("btn_head_vip", 1.5);
    visit.tapTab("word_SVIP");
    visit.tap("pay", 1.5);
    visit.picture("");
    visit.tap("offer_1/buy");
    visit.picture("store");
    visit.tapText("word_cancel");
    visit.tap("offer_1/buy");
    visit.tap("btn_msgbox_confirm");
    visit.picture("bought");
    visit.wait(flight);
    visit.tap("page_4");
    visit.picture("second-pack");
    visit.tap("special_102/buy");
    visit.tap("btn_msgbox_confirm");
    visit.wait(flight + 2);
    visit.tap("page_4");
    visit.picture("sold-for-today");
    visit.tap("offer_2/gift");
    visit.picture("gift");
}

// Short of diamonds in front of what he wants: he tops up, comes back and buys.
void runShort(Visit& visit)
{
    const auto buyWeek = [&visit] {
        visit.tap("VIPA3/buy");
        visit.tap("btn_msgbox_confirm");
    };
    visit.tap("btn_head_vip", 1.5);
    visit.tap("activate", 1.5);
    buyWeek();
    visit.picture("");
    visit.tap("btn_msgbox_confirm", 1.5);
    visit.tap("offer_2/buy");
    visit.tap("btn_msgbox_confirm", flight + 1);
    visit.tap("frame_close", 1.5);
    buyWeek();
    visit.picture("bought-after-all");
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

// A slow store, and a chest for the whole guild.
void payForAll(Visit& visit)
{
    dynamic_cast<DesktopPlatform&>(*visit.device().platform).sellsAfter = 5;
    visit.tap("purse_D", 1.5);
    visit.tap("offer_3/buy");
    visit.tap("btn_msgbox_confirm");
    visit.tap("offer_3/gift");
    visit.picture("");
    visit.wait(flight + 5);
}

const Walk walks[] = {{"charge", "lord60", topUp},
                      {"charge-short", Walk::guest, runShort},
                      {"charge-found", "lord60", paidAndGone},
                      {"charge-slow", "guildLeader", payForAll}};
}

}
