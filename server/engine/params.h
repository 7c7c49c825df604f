#pragma once

#include "core/parsing.h"
#include "core/record.h"

namespace vq::server
{

// The JSON text of a value, whatever bytes players put into its texts. No line of a log can be forged with it.
std::string writeJson(const Value& value);

// Reads the parameters of a call into a record. A form knows only texts, so those for members of another type are read
// as JSON first: numbers, and the maps and lists that travel as such.
template <record::Record T>
T readParams(const Value& params)
{
    T result;
    auto field = [&](const char* name, auto member, auto... option) {
        using Member = std::remove_cvref_t<decltype(result.*member)>;
        constexpr bool isText = record::holdsText<Member> && !std::same_as<Member, Value>;
        const record::Place place{.name = name, .fromPlayer = true};
        auto found = params.find(name);
        if (found == params.end()) {
            if (record::Marks(option...).needed)
                record::missing({}, name);
        } else if (isText || record::Worded<Member> || !found->is_string()) {
            record::read(result.*member, *found, place);
        } else {
            record::read(result.*member, parseOutside(found->template get_ref<const std::string&>()), place);
        }
    };
    T::fields(field);
    return result;
}

}
