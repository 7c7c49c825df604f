#include "core/digest.h"

#include <gtest/gtest.h>

namespace vq
{

// Accounts and files are found again by these.
TEST(Digest, isTheSameForEver)
{
    EXPECT_EQ(sha256("abc"), "ba7816bf8f01cfea414140de5dae2223b00361a396177a9cb410ff61f20015ad");
    EXPECT_EQ(md5("abc"), "900150983cd24fb0d6963f7d28e17f72");
    EXPECT_EQ(randomHex(8).size(), 16u);
    EXPECT_NE(randomHex(8), randomHex(8));
}

}
