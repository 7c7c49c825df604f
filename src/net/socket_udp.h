#pragma once

#include "core/signal.h"
#include "core/value.h"

#include <map>
#include <memory>
#include <string>

namespace vq
{

// Sends messages to a log server without waiting for anything. Frames are those of the other sockets, and each datagram
// carries whole ones.
class SocketUDP
{
public:
    SocketUDP(const std::string& host, int port);
    // False when the message couldn't be handed to the network, as while the server's address is still looked up.
    bool sendto(const Value& message);

    // Answers are read in update().
    void onData(Owner& owner, int stp, std::function<void(const Value&)> handler)
    {
        data_[stp].bind(owner, std::move(handler));
    }
    void update();

private:
    struct Line;

    std::shared_ptr<Line> line_;
    std::map<std::int64_t, Signal<const Value&>> data_;
};

}
