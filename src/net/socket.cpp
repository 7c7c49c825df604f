#include "net/socket.h"

#include "core/log.h"
#include "core/parsing.h"
#include "net/frames.h"

#include <asio.hpp>

#include <array>
#include <thread>

namespace vq
{

namespace
{

constexpr double connectLimit = 3; // seconds
constexpr double retryPause = 10;
constexpr std::size_t mostUnsent = 1 << 20; // bytes; a server that reads nothing for so long is taken for gone

// A phone that changes its network leaves a line that nobody ends. The system asks on it now and then, and gives it up
// when nothing comes back.
void endWhenDead([[maybe_unused]] asio::ip::tcp::socket& socket)
{
#ifdef TCP_USER_TIMEOUT                    // Linux and Android
    constexpr int silence = 30, pause = 5; // seconds before the first question and the next
    constexpr int patience = 15000;        // milliseconds for an answer, also to what the game has sent
    asio::error_code ignored;
    socket.set_option(asio::socket_base::keep_alive(true), ignored);
    for (const auto& [option, value] :
         {std::pair{TCP_KEEPIDLE, silence}, {TCP_KEEPINTVL, pause}, {TCP_USER_TIMEOUT, patience}})
        setsockopt(socket.native_handle(), IPPROTO_TCP, option, &value, sizeof value);
#endif
}

const char* nameOf(SocketBase::State state)
{
    constexpr std::array names{"not connected", "in progress", "connected", "closed"};
    return names[static_cast<std::size_t>(state)];
}

}

// One connection, from its attempt to its end. What happens to it in the background of the frames only leaves notes
// here; update() reads them, so no listener ever runs inside the network library.
struct SocketBase::Line {
    asio::io_context io;
    asio::ip::tcp::resolver resolver{io};
    asio::ip::tcp::socket socket{io};
    std::array<char, 1 << 16> chunk;
    std::size_t arrived = 0;
    std::string sending, unsent;
    FrameReader frames;
    bool isLookingUp = false;
    bool isUp = false;
    asio::error_code fault;

    void open(const std::string& host, int port)
    {
        asio::error_code isName;
        const auto address = asio::ip::make_address(host, isName);
        if (!isName)
            return connect(std::array{asio::ip::tcp::endpoint(address, static_cast<asio::ip::port_type>(port))});
        isLookingUp = true;
        resolver.async_resolve(host, std::to_string(port), [this](asio::error_code failed, const auto& places) {
            isLookingUp = false;
            if (failed)
                fault = failed;
            else
                connect(places);
        });
    }

    void connect(const auto& places)
    {
        asio::async_connect(socket, places, [this](asio::error_code refused, const auto&) {
            fault = refused;
            isUp = !refused;
            if (!isUp)
                return;
            socket.set_option(asio::ip::tcp::no_delay(true), fault);
            endWhenDead(socket);
        });
    }

    void read()
    {
        arrived = 0;
        socket.async_read_some(asio::buffer(chunk), [this](asio::error_code failed, std::size_t count) {
            fault = failed ? failed : fault;
            arrived = count;
        });
    }

    void write()
    {
        if (!sending.empty() || unsent.empty())
            return;
        sending.swap(unsent);
        asio::async_write(socket, asio::buffer(sending), [this](asio::error_code failed, std::size_t) {
            fault = failed ? failed : fault;
            sending.clear();
            write();
        });
    }

    void poll()
    {
        io.restart();
        io.poll();
    }

    // The system's name lookup can't be cut short, so a line that still waits for one ends on a thread of its own.
    static void drop(std::shared_ptr<Line>& line)
    {
        if (line && line->isLookingUp)
            std::thread([ending = std::move(line)]() mutable { ending.reset(); }).detach();
        line.reset();
    }
};

SocketBase::SocketBase(const Clock& clock) : clock_(clock) {}
SocketBase::~SocketBase()
{
    Line::drop(line_);
}

void SocketBase::init(std::string ip, int port, Mode mode)
{
    if (ip.empty() || port <= 0) {
        printError("Socket Need Ip and Port !!!");
        return;
    }
    Line::drop(line_);
    wanted_ = false;
    ip_ = std::move(ip);
    port_ = port;
    mode_ = mode;
    setState(State::notConnected);
}

void SocketBase::connect()
{
    if (ip_.empty())
        return;
    wanted_ = true;
    Line::drop(line_);
    const bool isOpening = guard("socket", [this] {
        line_ = std::make_shared<Line>(); // may find the system out of handles
        line_->open(ip_, port_);
    });
    if (!isOpening)
        return lose(State::notConnected, failed_);
    giveUpAt_ = clock_.now() + connectLimit;
    setState(State::alreadyInProgress);
}

void SocketBase::close()
{
    wanted_ = false;
    if (line_)
        lose(State::closed, closed_);
}

bool SocketBase::sendMsg(const Value& message)
{
    if (state_ != State::alreadyConnected) {
        printError("socket is not connected!!");
        return false;
    }
    ++sent_;
    line_->unsent += frameMessage(message);
    line_->write();
    return true;
}

void SocketBase::update()
{
    if (!line_) {
        if (wanted_ && clock_.now() >= retryAt_)
            connect();
        return;
    }
    line_->poll();
    if (state_ == State::alreadyInProgress) {
        if (line_->isUp) {
            setState(State::alreadyConnected);
            line_->read();
            connected_.raise();
        } else if (line_->fault || clock_.now() >= giveUpAt_) {
            lose(State::notConnected, failed_);
        }
    } else {
        receive();
    }
}

// A listener may close, restart or destroy the socket, so each step looks again whether this is still the same line.
void SocketBase::receive()
{
    const std::shared_ptr<Line> line = line_;
    const Weak<Owner> alive(life_);
    const bool isReadOut = line->arrived > 0;
    line->frames.add({line->chunk.data(), line->arrived});
    try {
        while (const auto message = line->frames.next()) {
            if (!guard("socket message", [&] { dispatch(*message); }))
                rubbish_.raise();
            if (!alive || line_ != line)
                return;
        }
    } catch (const DataError& error) {
        printError("socket {}:{}: {}", ip_, port_, error.what());
        line->fault = asio::error::message_size;
        rubbish_.raise();
        if (!alive || line_ != line)
            return;
    }
    if (line->fault || line->unsent.size() > mostUnsent)
        lose(State::closed, closed_);
    else if (isReadOut)
        line->read();
}

void SocketBase::dispatch(const std::string& message)
{
    std::string_view body = message;
    if (mode_ == Mode::binary) {
        if (body.size() < 2)
            throw DataError("a binary message without a body");
        const auto kind = static_cast<unsigned char>(body[0]);
        body.remove_prefix(1);
        if (kind == STREAM_TYPE_BIN) {
            if (auto found = bodies_.find(static_cast<unsigned char>(body[0])); found != bodies_.end())
                found->second.raise(body);
            return;
        }
    }
    const Value data = parseOutside(body);
    if (auto found = data_.find(typeOf(data)); found != data_.end())
        found->second.raise(data);
}

void SocketBase::lose(State state, const Signal<>& event)
{
    Line::drop(line_);
    retryAt_ = clock_.now() + retryPause;
    setState(state);
    event.raise();
}

void SocketBase::setState(State state)
{
    state_ = state;
    printInfo("SocketBase:setState = {}", nameOf(state));
}

}
