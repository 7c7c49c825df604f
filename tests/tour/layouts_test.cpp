/*
 * Builds each shipped layout on a stage of 960 by 640 with all widgets known, and expects neither
 * an exception nor a missing picture.
 */
#include "app/features.h"
#include "ui/layout.h"
#include "ui/screen_fixture.h"

#include <gmock/gmock.h>

namespace vq
{
namespace
{

using ShippedLayouts = ScreenTest;

TEST_F(ShippedLayouts, EveryLayoutThatShipsIsGood)
{
    features.widgets = allFeatures().widgets;
    for (const std::string& file : device->packs.list("layouts/")) {
        Node& room = game->stage.root().add<Node>();
        room.size(960, 640);
        EXPECT_NO_THROW(Layout(*device->packs.read(file), file).addTo(room)) << file;
        room.removeNow();
    }
    // Asked once after the loop, for all layouts together.
    EXPECT_THAT(device->pictures->missing(), testing::IsEmpty());
}

}
}
