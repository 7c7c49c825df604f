#pragma once

#include "core/value.h"

#include <asio/ip/tcp.hpp>

#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <string>

namespace vq::server
{

// The socket over which players hear of things they didn't ask for. A client shows its token in its first message and
// from then on only listens; a player is reached through his newest connection.
class Broadcast
{
public:
    // The player who signed in with a token.
    using PlayerOf = std::function<std::optional<std::string>(const std::string& token)>;

    // Port 0 takes any free one.
    Broadcast(asio::io_context& loop, int port, PlayerOf playerOf);
    ~Broadcast();

    int port() const { return acceptor_.local_endpoint().port(); }
    void send(const std::string& uid, const std::string& message);
    // Sends bytes that are no message to everybody, for tests.
    void sendRubbish();

private:
    struct Visitor;

    void accept();
    void read(const std::shared_ptr<Visitor>& visitor);
    void write(const std::shared_ptr<Visitor>& visitor, std::string bytes);

    PlayerOf playerOf_;
    asio::ip::tcp::acceptor acceptor_;
    std::map<std::string, std::weak_ptr<Visitor>> visitors_; // by uid
};

}
