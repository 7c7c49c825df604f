/*
 * Writes JSON on a single line, replacing invalid UTF-8 instead of throwing.
 */
#include "server/engine/params.h"

namespace vq::server
{

std::string writeJson(const Value& value)
{
    return value.dump(-1, ' ', false, Value::error_handler_t::replace);
}

}
