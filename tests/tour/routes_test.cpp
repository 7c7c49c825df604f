/*
 * Goes through the tables of routes, icons, notices and items and asks the game's router whether
 * what they name leads anywhere. The scenes, views and targets of all features are put in first,
 * as a route can only lead to a place that is known.
 */
#include "app/features.h"
#include "bag/rules/items.h"
#include "chat/rules/chat.h"
#include "overlay/model/ui_mgr.h"
#include "ui/screen_fixture.h"

namespace vq
{
namespace
{

using ShippedRoutes = ScreenTest;

// No icon, item or notice sends anybody to a place that the game doesn't have.
TEST_F(ShippedRoutes, LeadSomewhereAndSoDoesAllThatNamesOne)
{
    const Features all = allFeatures();
    features.scenes = all.scenes, features.views = all.views, features.targets = all.targets;
    const auto leads = [this](std::string_view route) { return game->routes.leadsAnywhere(route); };
    for (const auto& [key, route] : device->tables.get<Route>())
        EXPECT_TRUE(leads(key)) << key;
    for (const auto& [key, icon] : device->tables.get<MainIcon>())
        EXPECT_TRUE(leads(icon.route)) << key;
    // Unlike an icon, a notice may do without a route.
    for (const auto& [key, notice] : device->tables.get<NoticeKind>())
        EXPECT_TRUE(notice.route.empty() || leads(notice.route)) << key;
    for (const auto& [key, item] : device->tables.get<ItemKind>())
        for (const std::vector<int>& ways : {item.get_way, item.get_way_tips})
            for (const int way : ways)
                EXPECT_TRUE(leads(std::to_string(way))) << key << ", way " << way;
}

}
}
