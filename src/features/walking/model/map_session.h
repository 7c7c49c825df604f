#pragma once

#include "core/byte_record.h"
#include "net/socket.h"
#include "session/rules/socket_stp.h"

namespace vq
{

class Game;
class Node;

// The socket of one walking map: JSON frames go out, binary messages come in. While it is open it enters the map at
// every connection, also at one that came back by itself.
class MapSession : public Owner
{
public:
    // The name is for the log.
    MapSession(Game& game, std::string name);
    ~MapSession();

    // `enterFrame` is asked anew for each connection, and the session's token is added to it. False, and nothing
    // changes, while there is a connection or one is under way.
    bool open(const std::string& host, int port, std::function<Value()> enterFrame);
    void close();
    bool connected() const { return socket_.getState() == SocketBase::State::alreadyConnected; }

    // It can't get through, or has lost the line. Unless it is closed it tries again by itself.
    Signal<> failed, lost;

    // Without a connection the frame is dropped: the next entry tells how things stand.
    void send(const Value& frame);

    // Listeners outlast connections. A message that is cut short is reported, and reaches nobody.
    template <class Message, class Type>
    void on(Owner& owner, Type type, std::function<void(const Message&)> handler)
    {
        onBytes(owner, type,
                [handler = std::move(handler)](std::string_view body) { handler(readBytes<Message>(body)); });
    }
    // For a message that not everybody gets in the same form.
    template <class Type>
    void onBytes(Owner& owner, Type type, std::function<void(std::string_view)> handler)
    {
        socket_.onBody(owner, static_cast<int>(type), std::move(handler));
    }

private:
    Game& game_;
    SocketBase socket_;
    std::function<Value()> enterFrame_;
    Weak<Node> pump_; // gives the socket its turn in every frame
};

}
