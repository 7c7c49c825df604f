#include "server/engine/params.h"

namespace vq::server
{

std::string writeJson(const Value& value)
{
    return value.dump(-1, ' ', false, Value::error_handler_t::replace);
}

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
