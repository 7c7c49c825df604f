/*
 * Walks through the settings as a guest and takes pictures on the way. One walk visits the pages
 * and answers the question at closing, the other links an account and then picks a different
 * network.
 */
#include "tour/walk.h"

namespace vq
{

namespace
{

void openSettings(Visit& visit)
{
    visit.tap("reduceMore");
    visit.tap("set");
}

void pages(Visit& visit)
{
    // Set before the window opens, since the notices tab is shown only with this flag.
    visit.device().config.OPEN_LOCAL_PUSH_NOTICE = true;
    openSettings(visit);
    visit.tap("effects");
    visit.picture("sound");
    for (const auto& [tab, name] : {std::pair{"setUp_type_2", "battle"},
                                    {"setUp_type_3", "map"},
                                    {"setting_notices", "notices"},
                                    {"setUp_type_4", "language"}}) {
        visit.tapTab(tab);
        visit.picture(name);
    }
    visit.tapText("Deutsch");
    visit.picture("language-question");
    visit.tapText("word_cancel");
    // The tap on the effects switch has changed a setting, so closing brings up the question.
    visit.tap("frame_close");
    visit.picture("keep");
    visit.tapText("word_ok");
    visit.stop("tables", [&](Game&) { visit.open("app.View.setting.SettingView"); });
}

void account(Visit& visit)
{
    // Puts an account behind the Facebook sign-in for the link below. The cast throws on any
    // platform but the desktop's.
    dynamic_cast<DesktopPlatform&>(*visit.device().platform).accounts[Platform::LoginType::LOGIN_WITH_FACEBOOK] = {
        "4711", "Ann"};
    openSettings(visit);
    visit.tapTab("setting_link_account");
    visit.picture("");
    visit.tap("networks/0/link");
    visit.picture("linked");
    visit.tap("change");
    visit.picture("change");
    // Row 0 was linked above and row 1 wasn't, so this choice leads to the question.
    visit.tap("networks/1/choose");
    visit.picture("change-question");
}

const Walk walks[] = {
    {"setting-account", Walk::guest, account},
    {"setting", Walk::guest, pages},
};

}

}
