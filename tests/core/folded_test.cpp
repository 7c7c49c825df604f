/*
 * The search ignores case beyond Latin letters, finds an empty text everywhere and bears broken
 * UTF-8 without throwing.
 */
#include "core/folded.h"

#include <gtest/gtest.h>

namespace vq
{

TEST(Search, capitalsDontCountInAnyScript)
{
    EXPECT_TRUE(speaksOf("Thora Hawthorn", "hAW"));
    EXPECT_TRUE(speaksOf("Стая ЗИМЫ", "стая зи"));
    EXPECT_TRUE(speaksOf("Ächter", "ä"));
    EXPECT_TRUE(speaksOf("Thora", ""));
    EXPECT_FALSE(speaksOf("Thora", "thoras"));
    EXPECT_NO_THROW(speaksOf("\xff\xc3", "\xc3"));
}

}
