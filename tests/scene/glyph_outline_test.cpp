/*
 * Checks that outlining a coverage bitmap spreads it by the radius and keeps its soft ends soft.
 */
#include "scene/text/glyph_outline.h"

#include <gtest/gtest.h>

namespace vq
{

// A stroke of three pixels with soft ends, as text at a tiny size has them.
TEST(GlyphOutline, growsALetterByItsRadiusOnAllSides)
{
    const Coverage stroke{5, 1, {127, 255, 255, 255, 64}};
    const Coverage grown = outlined(stroke, 2);
    ASSERT_EQ(grown.width, 5 + 2 * marginOf(2));
    ASSERT_EQ(grown.height, 5) << "and no empty rows";
    const auto partsOf = [&](int y) {
        const auto row = grown.parts.begin() + y * grown.width;
        return std::vector<int>(row, row + grown.width);
    };
    const std::vector<int> middle = partsOf(2);
    EXPECT_NEAR(middle[0], 127, 2) << "a half covered pixel lies on the edge";
    // The three solid pixels reach 2 further on both sides, so 3 + 2 + 2 = 7 columns are full; the
    // soft ends move out to columns 0 and 8 with their own coverage.
    EXPECT_EQ(std::vector(middle.begin() + 1, middle.begin() + 8), std::vector<int>(7, 255)) << "solid, without a gap";
    EXPECT_NEAR(middle[8], 64, 2) << "the softer end stays softer";
    EXPECT_EQ(partsOf(0)[4], 255);
    EXPECT_EQ(partsOf(0), partsOf(4)) << "the same above and below";
    EXPECT_LT(partsOf(0)[0], 20) << "round at its corners";
}

}
