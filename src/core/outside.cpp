#include "core/outside.h"

#include "core/errors.h"

namespace vq
{

Value parseOutside(std::string_view text)
{
    constexpr int deepest = 32;
    auto look = [](int depth, Value::parse_event_t, Value&) {
        if (depth > deepest)
            throw DataError("JSON is nested too deep");
        return true;
    };
    try {
        return Value::parse(text, look);
    } catch (const Value::exception&) {
        throw DataError("text that is no JSON");
    }
}

}
