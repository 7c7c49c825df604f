#include "login/model/login_mgr.h"
#include "tour/walk.h"
#include "ui/widgets/text_input.h"

namespace vq
{

namespace
{

void firstVisit(Visit& visit)
{
    visit.wait();
    visit.picture("");
    visit.tap("guest");
    visit.picture("guest");
}

// The sign-in of another build.
void qqChannel(Visit& visit)
{
    dynamic_cast<DesktopPlatform&>(*visit.device().platform).channel = "QQ";
    visit.device().config.GROUP_PAGE_URL = visit.game().network.serverUrl();
    visit.open("app.login.LoginView");
    visit.picture("");
    visit.tap("qq");
    visit.picture("binding");
}

void lastUser(Visit& visit)
{
    visit.enter("lord60");
    visit.game().restart();
    visit.wait();
    for (int taps = 0; taps < 5; ++taps)
        visit.tap("version", 0.1);
    visit.picture("");
    visit.tap("copy");
}

void developer(Visit& visit)
{
    visit.configure({{"DEBUG", 1}});
    visit.tap("corner");
    visit.part<QETextInput>("code").typed(visit.device().config.DEVELOPER_CODE);
    for (int taps = 0; taps < 5; ++taps)
        visit.tap("version", 0.1);
    visit.picture("");
    visit.tap("register");
    visit.tap("random");
    visit.picture("register");
    visit.tap("debugLog");
    visit.picture("log");
}

void worlds(Visit& visit)
{
    visit.stop("change", [](Game& game) { game.get<LoginMgr>().getServerInfo(); });
    visit.stop("select", [&](Game&) { visit.open("app.login.SelectServerDebug"); });
}

const Walk walks[] = {
    {"sign-in", Walk::atSignIn, firstVisit},  {"sign-in-qq", Walk::atSignIn, qqChannel},
    {"sign-in-id", Walk::atSignIn, lastUser}, {"sign-in-developer", Walk::atSignIn, developer},
    {"server", Walk::guest, worlds},
};

}

}
