#pragma once

#include "net/socket.h"
#include "session/rules/socket_stp.h"

#include "game/game.h"

namespace vq
{

// The chat's own line to the server. It signs in at every connection, also at one that came back by itself, and from
// then on measures every few seconds how long an answer takes.
class ChatSocket : public Owner
{
public:
    static constexpr int DEF_HEART_BEAT_RATE = 5; // seconds
    static constexpr int RECONNECT_LIMIT_COUNT = 3;
    static constexpr int unanswered = 9999;

    explicit ChatSocket(Game& game);
    ~ChatSocket();

    void connect(const std::string& host, int port, std::function<Value()> login);
    void close();

    // Hears the messages of a type. The reply to the login comes as CHAT_LOGIN.
    void on(Owner& owner, SOCKET_STP type, std::function<void(const Value&)> handler)
    {
        socket_.onData(owner, int(type), std::move(handler));
    }
    // There was no way through so often in a row that it isn't worth waiting for.
    Signal<> givenUp;

    // Milliseconds from a beat to its answer; 0 before the first.
    Observable<int> ping{0};

private:
    std::int64_t clock() const;
    void beat();

    Game& game_;
    SocketBase socket_;
    std::function<Value()> login_;
    Weak<Node> pump_; // gives the socket its turn in every frame
    int failures_ = 0;
    bool isWaiting_ = false; // for the answer to a beat
    std::int64_t lastBeat_ = -1;
};

}
