/*
 * Packs an image, unpacks it with two workers and compares the bytes, then tries cut files and
 * targets of the wrong size.
 */
#include "core/errors.h"
#include "core/pixels.h"

#include <gtest/gtest.h>

namespace vq
{
namespace
{

TEST(PackedPixels, comeBackAsTheyWereAndBrokenFilesGiveNone)
{
    Workers workers(2);
    std::vector<std::uint8_t> rgba(300 * 500 * 4); // several strips
    for (std::size_t i = 0; i < rgba.size(); ++i)
        rgba[i] = static_cast<std::uint8_t>(i * i / 7);
    const std::string file = packPixels(rgba, 300, 500);
    ASSERT_TRUE(arePackedPixels(file));
    EXPECT_EQ(sizeOfPixels(file).width, 300);
    EXPECT_EQ(sizeOfPixels(file).height, 500);
    // The target must already have the size the file states, since unpackPixels fills it.
    std::vector<std::uint8_t> back(sizeOfPixels(file).bytes());
    unpackPixels(file, back, workers);
    EXPECT_EQ(back, rgba);

    EXPECT_FALSE(arePackedPixels(file.substr(0, 12)));
    EXPECT_THROW(unpackPixels(file.substr(0, file.size() / 2), back, workers), DataError) << "cut";
    // 13 bytes have the beginning that 12 lack, but no whole content.
    EXPECT_THROW(unpackPixels(file.substr(0, 13), back, workers), DataError) << "only its beginning";
    // A single pixel of 4 bytes decides: targets of 599996 and 600004 bytes are both refused for
    // an image of 600000.
    back.resize(back.size() - 4);
    EXPECT_THROW(unpackPixels(file, back, workers), DataError) << "more than it says";
    back.resize(rgba.size() + 4);
    EXPECT_THROW(unpackPixels(file, back, workers), DataError) << "less than it says";
}

}
}
