/*
 * Accepts socket connections on one or more loopback ports and carries frames between them and the
 * World. Each connection is a Visitor: read takes in bytes, hear signs him in with his first frame
 * and passes later ones on, and write queues what goes out. The map finds a visitor by uid and
 * line but holds him weakly; the pending reads and writes own him. The doors have to be open
 * before serve, which starts accepting on those that exist by then.
 */
#include "server/engine/broadcast.h"

#include "core/errors.h"
#include "net/frames.h"
#include "server/engine/world.h"

#include <asio/write.hpp>

#include <array>

namespace vq::server
{

namespace
{

constexpr std::size_t mostUnread = 1 << 20; // bytes; who reads nothing for so long is dropped

struct Login {
    int stp = 0;
    std::string access_token;
    static void fields(auto& f)
    {
        f("stp", &Login::stp, needed);
        f("access_token", &Login::access_token, needed);
    }
};

}

struct Broadcast::Visitor {
    Visitor(asio::ip::tcp::socket taken, std::optional<SOCKET_STP> behind) : socket(std::move(taken)), door(behind) {}

    asio::ip::tcp::socket socket;
    std::optional<SOCKET_STP> door; // the line that his door leads to
    std::array<char, 4096> chunk;
    FrameReader frames;
    // The bytes now being written, which must not change meanwhile, and those that wait for their
    // turn.
    std::string sending, unsent;
    std::optional<std::pair<std::string, SOCKET_STP>> line; // who he is and what he has opened, once that is known
};

Broadcast::Broadcast(asio::io_context& loop, int port) : loop_(loop)
{
    doors_.push_back({{loop, {asio::ip::address_v4::loopback(), static_cast<asio::ip::port_type>(port)}}, {}});
}

int Broadcast::openDoor(int port, SOCKET_STP line)
{
    // A deque keeps its elements in place when it grows at the end, which matters because accept
    // holds a reference to its door.
    doors_.push_back({{loop_, {asio::ip::address_v4::loopback(), static_cast<asio::ip::port_type>(port)}}, line});
    return doors_.back().port();
}

Broadcast::~Broadcast() = default;

void Broadcast::serve(World& world, std::function<std::string(const std::string&)> accent)
{
    world_ = &world;
    world.onPush(
        [this, accent = std::move(accent)](const std::string& uid, SOCKET_STP opening, const std::string& message) {
            // A message for somebody who has no such line open is dropped.
            if (const auto found = visitors_.find({uid, opening}); found != visitors_.end())
                if (const auto visitor = found->second.lock())
                    write(visitor, makeFrame(accent ? accent(message) : message));
        });
    for (Door& door : doors_)
        accept(door);
}

void Broadcast::accept(Door& door)
{
    door.acceptor.async_accept([this, &door](asio::error_code failed, asio::ip::tcp::socket socket) {
        // The acceptor was closed or cancelled, so the chain of accepts ends here. After other
        // errors it goes on.
        if (failed == asio::error::operation_aborted)
            return;
        if (!failed) {
            socket.set_option(asio::ip::tcp::no_delay(true), failed);
            read(std::make_shared<Visitor>(std::move(socket), door.line));
        }
        accept(door);
    });
}

// A connection lives as long as somebody reads from it.
void Broadcast::read(const std::shared_ptr<Visitor>& visitor)
{
    const auto arrived = [this, visitor](asio::error_code failed, std::size_t count) {
        // A newer connection or a full queue may have closed the socket while this result was on
        // its way.
        if (failed || !visitor->socket.is_open())
            return hangUp(*visitor);
        try {
            visitor->frames.add({visitor->chunk.data(), count});
            // One chunk can bring several frames or only a piece of one, so this goes on until no
            // whole frame is left.
            while (const auto message = visitor->frames.next())
                if (!hear(visitor, *message))
                    return hangUp(*visitor);
        } catch (const DataError&) {
            return hangUp(*visitor);
        }
        read(visitor);
    };
    visitor->socket.async_read_some(asio::buffer(visitor->chunk), arrived);
}

// False when his first frame wasn't a good sign-in, which ends the connection. A later frame that is refused has no
// effect.
bool Broadcast::hear(const std::shared_ptr<Visitor>& visitor, const std::string& message)
{
    if (visitor->line) {
        if (const auto& [uid, opening] = *visitor->line; opening != SOCKET_STP::LOGIN)
            world_->hear(uid, opening, parseOutside(message));
        return true;
    }
    Value frame = parseOutside(message);
    const auto login = readRecord<Login>(frame);
    const auto uid = world_->accounts().playerOf(login.access_token);
    // The type has to fit into a byte: 300 is refused here, before the cast.
    if (!uid || !std::in_range<std::uint8_t>(login.stp))
        return false;
    const auto opening = visitor->door.value_or(static_cast<SOCKET_STP>(login.stp));
    // The earlier connection has to go before the new one is entered, since hangUp erases the
    // entry under the same uid and line.
    if (const auto before = visitors_[{*uid, opening}].lock())
        hangUp(*before);
    // Set before the world hears the frame, so that an answer finds him, and so that a refusal
    // makes hangUp clear the entry again.
    visitor->line = {*uid, opening};
    visitors_[*visitor->line] = visitor;
    frame.erase("access_token");
    return opening == SOCKET_STP::LOGIN || world_->hear(*uid, opening, std::move(frame));
}

void Broadcast::hangUp(Visitor& visitor)
{
    asio::error_code anyway;
    visitor.socket.close(anyway);
    // Closing the socket makes the pending read fail, which calls hangUp once more. By then the
    // line is empty, so the world is told once and a successor's entry stays.
    if (const auto line = std::exchange(visitor.line, std::nullopt)) {
        visitors_.erase(*line);
        world_->hangUp(line->first, line->second);
    }
}

void Broadcast::sendRubbish()
{
    for (const auto& [line, weak] : visitors_)
        if (const auto visitor = weak.lock())
            write(visitor, "HTTP/1.1 302 Found\r\n\r\n");
}

void Broadcast::write(const std::shared_ptr<Visitor>& visitor, std::string bytes)
{
    visitor->unsent += bytes;
    if (visitor->unsent.size() > mostUnread)
        visitor->socket.close();
    // Only one write runs at a time. Messages that come meanwhile gather in unsent and go out
    // together when it is done.
    if (!visitor->sending.empty() || visitor->unsent.empty())
        return;
    visitor->sending.swap(visitor->unsent);
    asio::async_write(visitor->socket, asio::buffer(visitor->sending),
                      [this, visitor](asio::error_code failed, std::size_t) {
                          visitor->sending.clear();
                          if (!failed)
                              write(visitor, {});
                      });
}

}
