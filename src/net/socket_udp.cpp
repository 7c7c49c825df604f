/*
 * Exchanges framed JSON messages by datagram. A detached thread looks up the address and connects
 * the socket; once it has set the open flag, sendto() and update() use the socket without waiting.
 * Until then, or when opening failed, sendto() returns false and update() does nothing.
 */
#include "net/socket_udp.h"

#include "core/parsing.h"
#include "net/frames.h"

#include <asio/connect.hpp>
#include <asio/io_context.hpp>
#include <asio/ip/udp.hpp>

#include <array>
#include <atomic>
#include <thread>

namespace vq
{

// Belongs to the thread that opens it until it is open.
struct SocketUDP::Line {
    asio::io_context io;
    asio::ip::udp::socket socket{io};
    std::array<char, 8192> datagram;
    std::atomic<bool> isOpen = false;

    void open(const std::string& host, int port)
    {
        asio::ip::udp::resolver resolver(io);
        asio::error_code failed;
        const auto places = resolver.resolve(host, std::to_string(port), failed);
        if (!failed)
            asio::connect(socket, places, failed);
        if (!failed)
            socket.non_blocking(true, failed);
        // Set last: the flag hands the socket over from the opening thread, which must not touch
        // it afterwards.
        isOpen = !failed;
    }
};

// The system's name lookup can take long and can't be cut short, so it gets a thread of its own.
SocketUDP::SocketUDP(const std::string& host, int port) : line_(std::make_shared<Line>())
{
    // The thread shares ownership of the line, which therefore outlives a SocketUDP destroyed
    // during the lookup.
    std::thread([line = line_, host, port] { line->open(host, port); }).detach();
}

bool SocketUDP::sendto(const Value& message)
{
    if (!line_->isOpen)
        return false;
    asio::error_code failed;
    line_->socket.send(asio::buffer(frameMessage(message)), 0, failed);
    return !failed;
}

void SocketUDP::update()
{
    asio::error_code failed;
    while (line_->isOpen) {
        const std::size_t size = line_->socket.receive(asio::buffer(line_->datagram), 0, failed);
        if (failed)
            return;
        // A new reader for each datagram, so that the start of a cut-off message can't run into
        // the next one.
        FrameReader frames;
        frames.add({line_->datagram.data(), size});
        guard("datagram", [&] {
            while (const auto message = frames.next()) {
                const Value data = parseOutside(*message);
                if (auto found = data_.find(typeOf(data)); found != data_.end())
                    found->second.raise(data);
            }
        });
    }
}

}
