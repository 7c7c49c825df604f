#pragma once

#include "session/rules/socket_stp.h"

#include <asio/ip/tcp.hpp>

#include <deque>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <string>

namespace vq::server
{

class World;

// The door for sockets. A client shows its token in its first frame, whose type says what the line is for: after LOGIN
// he only listens for things he didn't ask for; any other opens a feature's line. For each of them a player is
// reached through his newest connection.
class Broadcast
{
public:
    // Port 0 takes any free one.
    Broadcast(asio::io_context& loop, int port);
    ~Broadcast();

    int port() const { return doors_.front().port(); }
    // One more door, for a feature whose frames have types of their own: every line through it is this one.
    // Gives its port. Call it before `serve`.
    int openDoor(int port, SOCKET_STP line);
    // Lets clients in. The world has to live as long as the loop runs.
    void serve(World& world, std::function<std::string(const std::string& message)> accent = {});
    // Sends bytes that are no message to everybody, for tests.
    void sendRubbish();

private:
    struct Visitor;
    struct Door {
        asio::ip::tcp::acceptor acceptor;
        std::optional<SOCKET_STP> line; // none: the first frame says it
        int port() const { return acceptor.local_endpoint().port(); }
    };

    void accept(Door& door);
    void read(const std::shared_ptr<Visitor>& visitor);
    bool hear(const std::shared_ptr<Visitor>& visitor, const std::string& message);
    void hangUp(Visitor& visitor);
    void write(const std::shared_ptr<Visitor>& visitor, std::string bytes);

    World* world_ = nullptr;
    asio::io_context& loop_;
    std::deque<Door> doors_;
    std::map<std::pair<std::string, SOCKET_STP>, std::weak_ptr<Visitor>> visitors_; // by uid and first frame
};

}
