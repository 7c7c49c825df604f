/*
 * Runs one socket from sign-in to giving up. A pump node drives it each frame; connecting sends
 * the login, whose answer starts the beat timer, and the answers to beats give the ping. Closing
 * stops the timer, and connect must come first, since it supplies the login.
 */
#include "chat/model/chat_socket.h"

namespace vq
{

namespace
{

constexpr const char* HEART_BEAT_TIMER = "HEART_BEAT_TIMER";
constexpr std::int64_t mostTime = 4294967295; // the beat's clock begins anew there

}

ChatSocket::ChatSocket(Game& game) : game_(game), socket_(game.device.clock)
{
    socket_.onConnected(*this, [this] {
        failures_ = 0;
        Value frame = frameOf(chat::login.type, login_());
        frame["access_token"] = game_.network.token();
        socket_.sendMsg(frame);
    });
    on(*this, chat::login, [this](auto&) {
        isWaiting_ = false;
        game_.timers.start(*this, HEART_BEAT_TIMER, Timers::forever, DEF_HEART_BEAT_RATE,
                           [this](const TimerEvent&) { beat(); });
    });
    on(*this, chat::beat, [this](auto& answer) {
        isWaiting_ = false;
        const std::int64_t took = clock() - answer.t;
        // Corrects a clock that began anew in between: sent at 4294967290 and answered at 5 gives
        // -4294967285, and adding mostTime makes it 10.
        ping = int(std::clamp<std::int64_t>(took < 0 ? took + mostTime : took, 0, unanswered));
    });
    socket_.onConnectFailure(*this, [this] {
        // Three failures in a row are let pass; the fourth closes the line.
        if (++failures_ <= RECONNECT_LIMIT_COUNT)
            return;
        close();
        ping = 0; // it says nothing of the network any more
        givenUp.raise();
    });
    socket_.onClose(*this, [this] { game_.timers.stop(HEART_BEAT_TIMER, *this); });
}

ChatSocket::~ChatSocket()
{
    Owner::end();
    close();
}

void ChatSocket::connect(const std::string& host, int port, std::function<ChatLogin()> login)
{
    login_ = std::move(login);
    socket_.init(host, port);
    socket_.connect();
    // A repeated connect keeps the existing pump, so the socket isn't updated twice a frame.
    if (!pump_) {
        pump_ = game_.stage.root().add<Node>();
        pump_->onFrame([this](float) { socket_.update(); });
    }
}

void ChatSocket::close()
{
    socket_.close();
    game_.timers.stop(HEART_BEAT_TIMER, *this);
    if (pump_)
        pump_->removeNow();
}

std::int64_t ChatSocket::clock() const
{
    return std::llround(game_.device.clock.now() * 1000) % mostTime;
}

void ChatSocket::beat()
{
    // A long frame holds several beats, and one is enough.
    if (socket_.getState() != SocketBase::State::alreadyConnected || std::exchange(lastBeat_, clock()) == clock())
        return;
    if (std::exchange(isWaiting_, true))
        ping = unanswered;
    socket_.sendMsg(frameOf(chat::beat.type, ChatBeat{login_(), {clock()}}));
}

}
