#pragma once

#include "core/value.h"
#include "net/frames.h"

#include <asio/ip/tcp.hpp>
#include <asio/ip/udp.hpp>

#include <array>
#include <filesystem>
#include <memory>

namespace vq::server
{

// Takes what clients tell of themselves: datagrams about what new players do, and a line for each download. It believes
// nothing of it, answers nothing, and keeps the newest.
class LogTaker
{
public:
    // Port 0 takes any free one; lines (TCP) and datagrams (UDP) come to the same number. Without a folder nothing is
    // kept.
    LogTaker(asio::io_context& loop, int port, const std::filesystem::path& folder);

    int port() const { return acceptor_.local_endpoint().port(); }
    // On the loop's thread.
    void take(const std::string& line);

private:
    struct Visitor {
        explicit Visitor(asio::ip::tcp::socket taken) : socket(std::move(taken)) {}
        asio::ip::tcp::socket socket;
        std::array<char, 4096> chunk{};
        FrameReader frames;
    };

    void accept();
    void read(const std::shared_ptr<Visitor>& visitor);
    void receive();
    bool takeFrames(FrameReader& frames, std::string_view bytes);

    asio::ip::tcp::acceptor acceptor_;
    asio::ip::udp::socket datagrams_;
    std::array<char, 65536> datagram_{};
    std::filesystem::path file_;
};

}
