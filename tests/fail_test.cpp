#include "tour/visit.h"

#include <gtest/gtest.h>

namespace vq
{

namespace
{

// What a visit finds wrong fails the test that it is part of.
[[maybe_unused]] const bool isHooked = [] {
    Visit::failTest = [](const std::string& why) { ADD_FAILURE() << why; };
    return true;
}();

}

}
