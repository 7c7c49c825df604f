/*
 * Two walks that open the developers' windows step by step and take pictures of them.
 */
#include "tour/walk.h"

namespace vq
{

namespace
{

void tools(Visit& visit)
{
    // The cast is to a reference, so a platform that is no DesktopPlatform throws std::bad_cast
    // here.
    dynamic_cast<DesktopPlatform&>(*visit.device().platform).channel = "Windows";
    visit.stop("console", [](Game& game) { game.device.features.console(game); });
    visit.stop("language", [&](Game&) { visit.open("app.View.GM.GMChangeLanguage"); });
    visit.tap("gm");
    visit.picture("access");
    visit.stop("heroes", [&](Game&) { visit.open("app.View.GM.GMView"); });
    for (const auto& [tab, name] : {std::pair{"gm_title_4", "soldiers"}, {"gm_images", "pictures"}}) {
        visit.tapTab(tab);
        visit.picture(name);
    }
}

void dot(Visit& visit)
{
    visit.device().config.OPEN_DEBUG_DOT_ALLGSCENE = true;
    visit.tap("camelot", 5);
    // The dot is 60 wide and centred on the left edge, so 30 of it show and x 15 hits the middle
    // of that.
    visit.tapAt({15, visit.game().stage.size().height / 2});
    visit.picture("");
}

const Walk walks[] = {
    {"developer-tools", "administrator", tools},
    {"developer-dot", "lord60", dot},
};

}

}
