#include <gtest/gtest.h>

namespace vq
{

// How a Visit fails the test that it is part of.
void failTest(const std::string& why)
{
    ADD_FAILURE() << why;
}

bool isTestProgram()
{
    return true;
}

}
