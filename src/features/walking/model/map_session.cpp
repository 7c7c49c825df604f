/*
 * Runs the socket of one walking map. `connect` stores the function that builds the enter frame,
 * and each connection calls it and sends the result with the network's token. A node under the
 * stage's root updates the socket until `close` removes it.
 */
#include "walking/model/map_session.h"

#include "game/game.h"

namespace vq
{

MapSocket::MapSocket(Game& game, std::string name) : game_(game), socket_(game.device.clock)
{
    socket_.onConnected(*this, [this] {
        Value frame = enterFrame_();
        frame["access_token"] = game_.network.token();
        socket_.sendMsg(frame);
    });
    socket_.onConnectFailure(*this, [this, name] {
        printInfo("the socket of {} can't connect", name);
        failed.raise();
    });
    socket_.onClose(*this, [this, name] {
        printInfo("the socket of {} is closed", name);
        lost.raise();
    });
}

MapSocket::~MapSocket()
{
    // Ends the listeners first, so that closing the socket doesn't raise `lost` from an object
    // that is being destroyed.
    Owner::end();
    close();
}

void MapSocket::connect(const std::string& host, int port, std::function<Value()> enterFrame)
{
    // A call that comes too early changes nothing: the earlier `enterFrame_` stays in use.
    if (connected() || socket_.getState() == SocketBase::State::alreadyInProgress)
        return;
    enterFrame_ = std::move(enterFrame);
    socket_.init(host, port, SocketBase::Mode::binary);
    socket_.connect();
    // `close` removes the node, so a later `connect` has to make a new one.
    if (!pump_) {
        pump_ = game_.stage.root().add<Node>();
        pump_->onFrame([this](float) { socket_.update(); });
    }
}

void MapSocket::close()
{
    socket_.close();
    if (pump_)
        pump_->removeNow();
}

void MapSocket::send(const Value& frame)
{
    if (connected())
        socket_.sendMsg(frame);
    else
        printInfo("a frame for a map is dropped: there is no connection");
}

// Each message begins with its type.
void MapSocket::onBytes(Owner& owner, std::uint8_t type, std::function<void(std::string_view)> handler)
{
    socket_.onBody(owner, type, [handler = std::move(handler)](std::string_view body) { handler(body.substr(1)); });
}

}
