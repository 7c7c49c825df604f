#pragma once

#include <string_view>

namespace vq::server
{

// The number of this world. It stands behind the uid of everybody who lives here: "10001_1".
inline constexpr int homeWorld = 1;

inline bool livesHere(std::string_view uid)
{
    return uid.ends_with("_1");
}

}
