/*
 * Turns messages into frames headed by their length, and stream bytes back into messages. The
 * reader keeps what arrives in one buffer and moves a mark past each message it returns; what lies
 * before the mark is cut off once no whole message is left.
 */
#include "net/frames.h"

#include "core/errors.h"
#include "core/record.h"

namespace vq
{

namespace
{
constexpr std::size_t headSize = 4;
}

std::string makeFrame(std::string_view body)
{
    require(body.size() <= FrameReader::longest, "a message is too long for the socket");
    std::string frame;
    frame.reserve(headSize + body.size());
    // A body of 300 bytes gets the head 0, 0, 1, 44.
    for (int shift = 24; shift >= 0; shift -= 8)
        frame.push_back(static_cast<char>(body.size() >> shift));
    return frame.append(body);
}

std::string frameMessage(const Value& message)
{
    return makeFrame(message.dump(-1, ' ', false, Value::error_handler_t::replace));
}

std::int64_t typeOf(const Value& message)
{
    const auto stp = message.is_object() ? message.find("stp") : message.end();
    try {
        return stp == message.end() ? 0 : readWire<std::int64_t>(*stp);
    } catch (const DataError&) {
        return 0;
    }
}

std::optional<std::string> FrameReader::next()
{
    const std::string_view rest = std::string_view(bytes_).substr(handled_);
    // Stays 0 while the head is incomplete; the size check below then still asks for four bytes.
    std::size_t length = 0;
    if (rest.size() >= headSize)
        for (const char byte : rest.substr(0, headSize))
            length = length << 8 | static_cast<unsigned char>(byte);
    if (length > longest)
        throw DataError(fmt::format("a message of {} bytes is announced", length));
    if (rest.size() < headSize + length) {
        bytes_.erase(0, handled_);
        handled_ = 0;
        return {};
    }
    handled_ += headSize + length;
    return std::string(rest.substr(headSize, length));
}

}
