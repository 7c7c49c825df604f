/*
 * Text from outside is parsed with a limit of 32 levels, and a long flat list must stay quick.
 */
#include "core/errors.h"
#include "core/outside.h"

#include <gtest/gtest.h>

namespace vq
{

TEST(Outside, onlyHonestDepthIsRead)
{
    auto nested = [](int depth) { return std::string(depth, '[') + std::string(depth, ']'); };
    EXPECT_EQ(parseOutside(nested(32)).size(), 1u);
    EXPECT_THROW(parseOutside(nested(33)), DataError);
    EXPECT_THROW(parseOutside(nested(1000000)), DataError);
    EXPECT_THROW(parseOutside("[1, 2"), DataError);
    // The dumped text holds escaped quotes and backslashes around 100 brackets. The count of
    // levels has to follow those escapes to know where the text ends, or it would take the
    // brackets for depth.
    const std::string brackets = Value("\\\"" + std::string(100, '[') + "\\").dump();
    EXPECT_EQ(parseOutside("[" + brackets + "," + brackets + "]").size(), 2u) << "in a text they are letters";
}

TEST(Outside, aLongListIsNoTrouble)
{
    constexpr std::size_t items = 1000000; // takes hours when each looks at all others
    std::string text = "[{}";
    for (std::size_t i = 1; i < items; ++i)
        text += ",{}";
    EXPECT_EQ(parseOutside(text + "]").size(), items);
}

}
