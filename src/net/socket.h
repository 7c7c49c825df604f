#pragma once

#include "core/clock.h"
#include "core/signal.h"
#include "core/value.h"

#include <map>
#include <memory>
#include <string>

namespace vq
{

// A connection to one of the game's push servers. Messages are JSON objects that name their type in "stp"; features
// listen for the types they care about. On a binary connection a message may also be a typed body that starts with its
// type byte. A lost connection comes back by itself until it is closed.
//
// Everything happens in update(), once a frame.
class SocketBase
{
public:
    enum class State { notConnected, alreadyInProgress, alreadyConnected, closed };
    enum class Mode { text, binary };

    static constexpr unsigned char STREAM_TYPE_BIN = 99; // marks a typed body on a binary connection

    explicit SocketBase(const Clock& clock);
    ~SocketBase();

    // Ends an earlier connection and takes a new address. Listeners stay.
    void init(std::string ip, int port, Mode mode = Mode::text);
    void connect();
    void close();
    State getState() const { return state_; }

    // False when there is no connection; nothing is kept for later.
    bool sendMsg(const Value& message);

    // Heard after every connection, also one that came back: the place to sign in.
    void onConnected(Owner& owner, std::function<void()> handler) { connected_.bind(owner, std::move(handler)); }
    void onConnectFailure(Owner& owner, std::function<void()> handler) { failed_.bind(owner, std::move(handler)); }
    void onClose(Owner& owner, std::function<void()> handler) { closed_.bind(owner, std::move(handler)); }
    // Something came that is no message. When not even its length makes sense, the line is given up and tried anew.
    void onRubbish(Owner& owner, std::function<void()> handler) { rubbish_.bind(owner, std::move(handler)); }

    void onData(Owner& owner, int stp, std::function<void(const Value&)> handler)
    {
        data_[stp].bind(owner, std::move(handler));
    }
    // The whole typed body, its type byte included.
    void onBody(Owner& owner, int stp, std::function<void(std::string_view)> handler)
    {
        bodies_[stp].bind(owner, std::move(handler));
    }

    void update();

    // How many messages have left this process by any socket.
    static int sent() { return sent_; }

private:
    struct Line;

    void setState(State state);
    void lose(State state, const Signal<>& event);
    void receive();
    void dispatch(const std::string& message);

    static inline int sent_ = 0;

    const Clock& clock_;
    Owner life_; // tells update() when a listener destroyed the socket
    std::shared_ptr<Line> line_;
    std::string ip_;
    int port_ = 0;
    Mode mode_ = Mode::text;
    State state_ = State::notConnected;
    double giveUpAt_ = 0; // while connecting
    double retryAt_ = 0;  // while a lost connection waits to come back
    bool wanted_ = false;

    Signal<> connected_, failed_, closed_, rubbish_;
    std::map<std::int64_t, Signal<const Value&>> data_;
    std::map<int, Signal<std::string_view>> bodies_;
};

}
