#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <limits>
#include <string_view>
#include <type_traits>
#include <utility>

// The numbers to which an enum gives names, in ascending order: numbersOf<Season>.

namespace vq
{

namespace enum_values
{

inline constexpr int first = -1, count = 1002; // all enums that are numbers outside lie within

// The compiler spells a named value as such, and any other as a cast, "(Season)7".
template <class Enum, Enum... candidates>
constexpr std::string_view spelling()
{
    return __PRETTY_FUNCTION__;
}

template <class Enum, int... steps>
constexpr auto areNamed(std::integer_sequence<int, steps...>)
{
    constexpr std::string_view text = spelling<Enum, static_cast<Enum>(first + steps)...>();
    std::array<bool, sizeof...(steps)> named{};
    std::size_t at = text.rfind('<') + 1;
    for (bool& it : named) {
        it = text[at] != '(';
        at = text.find(',', at) + 2;
    }
    return named;
}

template <class Enum>
constexpr auto collect()
{
    using Number = std::underlying_type_t<Enum>;
    constexpr auto named = areNamed<Enum>(std::make_integer_sequence<int, count>());
    constexpr auto isOne = [named](int step) {
        return named[static_cast<std::size_t>(step)] && std::in_range<Number>(first + step);
    };
    constexpr auto size = [isOne] {
        std::size_t sum = 0;
        for (int step = 0; step < count; ++step)
            sum += isOne(step);
        return sum;
    }();
    static_assert(size > 0);
    std::array<std::int64_t, size> numbers{};
    auto next = numbers.begin();
    for (int step = 0; step < count; ++step)
        if (isOne(step))
            *next++ = first + step;
    return numbers;
}

}

template <class Enum>
inline constexpr auto numbersOf = enum_values::collect<Enum>();

}
