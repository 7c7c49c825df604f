#include "server/engine/broadcast.h"

#include "net/frames.h"
#include "session/rules/socket_stp.h"

#include "core/errors.h"
#include "server/engine/params.h"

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
    explicit Visitor(asio::ip::tcp::socket taken) : socket(std::move(taken)) {}

    asio::ip::tcp::socket socket;
    std::array<char, 4096> chunk;
    FrameReader frames;
    std::string sending, unsent;
    bool isKnown = false;
};

Broadcast::Broadcast(asio::io_context& loop, int port, PlayerOf playerOf)
    : playerOf_(std::move(playerOf)),
      acceptor_(loop, {asio::ip::address_v4::loopback(), static_cast<asio::ip::port_type>(port)})
{
    accept();
}

Broadcast::~Broadcast() = default;

void Broadcast::accept()
{
    acceptor_.async_accept([this](asio::error_code failed, asio::ip::tcp::socket socket) {
        if (failed == asio::error::operation_aborted)
            return;
        if (!failed)
            read(std::make_shared<Visitor>(std::move(socket)));
        accept();
    });
}

// A connection lives as long as somebody reads from it. Whoever doesn't begin with a good sign-in is sent away.
void Broadcast::read(const std::shared_ptr<Visitor>& visitor)
{
    visitor->socket.async_read_some(asio::buffer(visitor->chunk),
                                    [this, visitor](asio::error_code failed, std::size_t count) {
                                        if (failed)
                                            return;
                                        try {
                                            visitor->frames.add({visitor->chunk.data(), count});
                                            while (const auto message = visitor->frames.next()) {
                                                if (visitor->isKnown)
                                                    continue;
                                                const auto login = readRecord<Login>(parseOutside(*message));
                                                const auto uid = playerOf_(login.access_token);
                                                if (login.stp != static_cast<int>(SOCKET_STP::LOGIN) || !uid)
                                                    return;
                                                visitor->isKnown = true;
                                                visitors_[*uid] = visitor;
                                            }
                                        } catch (const DataError&) {
                                            return;
                                        }
                                        read(visitor);
                                    });
}

void Broadcast::send(const std::string& uid, const std::string& message)
{
    if (auto found = visitors_.find(uid); found != visitors_.end()) {
        if (const auto visitor = found->second.lock())
            write(visitor, makeFrame(message));
        else
            visitors_.erase(found);
    }
}

void Broadcast::sendRubbish()
{
    for (const auto& [uid, weak] : visitors_)
        if (const auto visitor = weak.lock())
            write(visitor, "HTTP/1.1 302 Found\r\n\r\n");
}

void Broadcast::write(const std::shared_ptr<Visitor>& visitor, std::string bytes)
{
    visitor->unsent += bytes;
    if (visitor->unsent.size() > mostUnread)
        visitor->socket.close();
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
