#pragma once

#include "core/byte_record.h"
#include "net/socket.h"
#include "session/rules/line.h"

namespace vq
{

class Game;
class Node;

// The socket of one walking map: JSON frames go out, binary messages come in. MapSession knows which.
class MapSocket : public Owner
{
public:
    // The name is for the log.
    MapSocket(Game& game, std::string name);
    ~MapSocket();

    void close();
    bool connected() const { return socket_.getState() == SocketBase::State::alreadyConnected; }

    // It can't get through, or has lost the line. Unless it is closed it tries again by itself.
    Signal<> failed, lost;

protected:
    void connect(const std::string& host, int port, std::function<Value()> enterFrame);
    void send(const Value& frame);
    void onBytes(Owner& owner, std::uint8_t type, std::function<void(std::string_view)> handler);

private:
    Game& game_;
    SocketBase socket_;
    std::function<Value()> enterFrame_;
    Weak<Node> pump_; // gives the socket its turn in every frame
};

// The messages of this line, and no others.
template <SOCKET_STP line>
class MapSession final : public MapSocket
{
public:
    using MapSocket::MapSocket;

    // While it is open it enters the map at every connection, also at one that came back by itself: `entry` is asked
    // anew for each, and the session's token is added. Nothing changes while there is a connection or one is under way.
    template <class Said, class Answer>
    void open(const std::string& host, int port, const LineFrame<line, Said, Answer>& frame,
              std::type_identity_t<std::function<Said()>> entry)
    {
        connect(host, port, [type = frame.type, entry = std::move(entry)] { return frameOf(type, entry()); });
    }

    // Without a connection it is dropped: the next entry tells how things stand.
    template <class Said, class Answer>
    void say(const LineFrame<line, Said, Answer>& frame, const std::type_identity_t<Said>& what)
    {
        send(frameOf(frame.type, what));
    }

    // Listeners outlast connections. Of a message that is cut short they hear what is there.
    template <class Told>
    void on(Owner& owner, const LinePush<line, Told>& message,
            std::type_identity_t<std::function<void(const Told& told)>> step)
    {
        onBytes(owner, message.type, [step = std::move(step)](std::string_view told) { step(readBytes<Told>(told)); });
    }
};

}
