#include "app/features.h"
#include "game/has_place.h"
#include "overlay/model/ui_mgr.h"
#include "ui/screen_fixture.h"

namespace vq
{
namespace
{

using ShippedRoutes = ScreenTest;

// Nobody is ever told that a road is still being built.
TEST_F(ShippedRoutes, LeadSomewhereAndSoDoesEveryIcon)
{
    const Features all = allFeatures();
    features.scenes = all.scenes, features.views = all.views, features.targets = all.targets;
    for (const auto& [key, route] : device->tables.get<Route>())
        EXPECT_TRUE(hasPlace(*device, key)) << key;
    for (const auto& [key, icon] : device->tables.get<MainIcon>())
        EXPECT_TRUE(hasPlace(*device, icon.route)) << key;
}

}
}
