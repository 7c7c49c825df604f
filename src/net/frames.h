#pragma once

#include "core/value.h"

#include <optional>
#include <string>
#include <string_view>

// Messages on a stream socket: four bytes of length, most significant first, then so many bytes.

namespace vq
{

std::string makeFrame(std::string_view body);
std::string frameMessage(const Value& message);

// The number that a JSON message gives as its type; 0 when it gives none.
std::int64_t typeOf(const Value& message);

// Cuts what arrives back into messages, however the stream was split on its way.
class FrameReader
{
public:
    // No message is longer; a length above it means that this isn't our stream.
    static constexpr std::size_t longest = 4 << 20;

    void add(std::string_view bytes) { bytes_.append(bytes); }
    // The next whole message, or nothing until more has arrived. Throws DataError for an impossible length.
    std::optional<std::string> next();

private:
    std::string bytes_;
    std::size_t handled_ = 0;
};

}
