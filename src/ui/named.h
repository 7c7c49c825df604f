#pragma once

#include "game/lang_manager.h"

#include <fmt/format.h>

namespace vq
{

// What something is called, and its value: "President: Aldric".
template <class Value>
std::string named(std::string_view key, const Value& value)
{
    constexpr std::string_view wide = "："; // the Chinese colon, which needs no blank behind it
    const std::string name = _TC(key);
    return fmt::format("{}{}{}", name, name.ends_with(wide) ? "" : " ", value);
}

}
