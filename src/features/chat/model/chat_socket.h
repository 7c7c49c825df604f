#pragma once

#include "chat/rules/actions.h"
#include "game/game.h"
#include "net/socket.h"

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

    void connect(const std::string& host, int port, std::function<ChatLogin()> login);
    void close();

    template <class Told>
    void on(Owner& owner, const LinePush<chat::line, Told>& message,
            std::type_identity_t<std::function<void(const Told& told)>> step)
    {
        socket_.onData(owner, message.type,
                       [step = std::move(step)](const Value& frame) { step(readWire<Told>(frame, "chat")); });
    }
    // So many tries in a row to connect have failed that no other one follows.
    Signal<> givenUp;

    // Milliseconds from a beat to its answer; 0 before the first.
    Observable<int> ping{0};

private:
    std::int64_t clock() const;
    void beat();

    Game& game_;
    SocketBase socket_;
    std::function<ChatLogin()> login_;
    Weak<Node> pump_; // gives the socket its turn in every frame
    int failures_ = 0;
    bool isWaiting_ = false; // for the answer to a beat
    std::int64_t lastBeat_ = -1;
};

}
