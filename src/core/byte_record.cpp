/*
 * Cuts a message's bytes off from front to back; a take that fails consumes nothing, so left()
 * stays true.
 */
#include "core/byte_record.h"

namespace vq
{

std::string_view wire::Reader::take(std::size_t length)
{
    if (length > rest_.size())
        throw DataError(fmt::format("{}: the message ends before it does", field_));
    const auto taken = rest_.substr(0, length);
    rest_.remove_prefix(length);
    return taken;
}

}
