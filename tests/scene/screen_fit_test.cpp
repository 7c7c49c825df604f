/*
 * Checks how a screen of a given pixel size gets its design size and scale, with and without
 * covered edges.
 */
#include "scene/screen_fit.h"

#include <gtest/gtest.h>

namespace vq
{

TEST(ScreenFit, fillsEveryScreenWithADesignOfItsShape)
{
    struct Case {
        int width, height;
        float designWidth, designHeight, scale;
    };
    const Case cases[] = {
        {960, 640, 960, 640, 1},       {1136, 640, 1136, 640, 1},           {1024, 768, 1024, 768, 1},
        {2048, 1536, 1024, 768, 2},    {2208, 1242, 1333.33f, 750, 1.656f}, {1920, 1080, 1137.78f, 640, 1.6875f},
        {2560, 1600, 1024, 640, 2.5f}, {1280, 800, 1024, 640, 1.25f},       {800, 480, 1066.67f, 640, 0.75f},
        {720, 720, 960, 960, 0.75f},   {600, 1000, 960, 1600, 0.625f},
    };
    for (const Case& each : cases) {
        // Design times scale gives back the pixels, and the design is at least 960 x 640: for 800
        // x 480 the scale is 480 / 640 = 0.75 and the width 800 / 0.75 = 1066.67.
        const ScreenFit fit = fitScreen(each.width, each.height);
        EXPECT_NEAR(fit.design.width, each.designWidth, 0.01) << each.width;
        EXPECT_NEAR(fit.design.height, each.designHeight, 0.01) << each.width;
        EXPECT_FLOAT_EQ(fit.scale, each.scale) << each.width;
    }
}

TEST(ScreenFit, betweenWhatAPhoneCoversThereIsRoomForTheSmallestScreen)
{
    const auto check = [](int width, int height, Insets covered, Insets left) {
        const ScreenFit fit = fitScreen(width, height, covered);
        EXPECT_EQ(fit.covered, left) << width;
        EXPECT_GE(fit.design.width - left.left - left.right, 960) << width;
        EXPECT_GE(fit.design.height - left.bottom - left.top, 640) << width;
    };
    // A notch at one side keeps the other free as well: the middle stays, and so does all when the phone is turned.
    check(1500, 680, {100, 40, 0, 0}, {100, 40, 100, 0});
    check(1160, 640, {0, 0, 100, 0}, {100, 0, 100, 0});
    // The -5 counts as 0, and the 900 is cut to 160 and mirrored to the other side. That needs a
    // design at least 960 + 2 x 160 = 1280 wide.
    check(960, 640, {900, -5, 0, 0}, {160, 0, 160, 0}); // no phone covers so much
}
}
