#pragma once

#include "game/lang_manager.h"

#include <fmt/format.h>

namespace vq
{

// What something is called, and its value: "President: Aldric".
template <class Value>
std::string named(std::string_view key, const Value& value)
{
    return fmt::format("{} {}", _TC(key), value);
}

}
