#pragma once

#include "core/record.h"

#include <any>

namespace vq
{

// What a screen is opened with: the record it expects, or the same as a Value when a table's row opens it.
class ViewArgs
{
public:
    ViewArgs() = default;
    template <class T>
    requires(!std::same_as<std::remove_cvref_t<T>, ViewArgs>) ViewArgs(T&& args) : held_(std::forward<T>(args)) {}

    bool empty() const { return !held_.has_value(); }

    // Nothing given is a T with its defaults; something else than a T throws.
    template <class T>
    T as() const
    {
        if (const T* same = std::any_cast<T>(&held_))
            return *same;
        if constexpr (record::Record<T>)
            if (const Value* value = std::any_cast<Value>(&held_))
                return readRecord<T>(*value, "arguments");
        require(empty(), "a screen is opened with arguments that it doesn't know");
        return T{};
    }

private:
    std::any held_;
};

}
