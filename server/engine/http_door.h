#pragma once

#include "core/value.h"

#include <asio/io_context.hpp>

#include <atomic>
#include <filesystem>
#include <functional>
#include <memory>
#include <string>
#include <thread>

namespace httplib
{
class Server;
struct Response;
}

namespace vq::server
{

// Takes requests from the network, from many clients at once, and has them answered one after the other on the loop.
class HttpDoor
{
public:
    using Answer = std::function<std::string(const std::string& action, Value params)>;
    using Log = std::function<void(const std::string& record)>;

    // Port 0 takes any free one. The files of a folder are handed out below "/res/".
    HttpDoor(asio::io_context& loop, int port, const std::filesystem::path& files, Answer answer, Log log);
    ~HttpDoor();

    int port() const { return port_; }
    // Takes no more requests, and returns when those under way are answered.
    void close();

    // The ways in which a server can fail its clients, for tests.
    enum class Fault { none, slow, status500, half, noJson };
    static constexpr auto faultNames = std::array{"none", "slow", "500", "half", "no json"};
    // The next answers go wrong.
    void fail(Fault fault, int times) { fault_ = fault, faults_ = times; }

private:
    std::string ask(const std::string& action, Value params);
    void takeLogs();
    bool spoil(httplib::Response& response);

    asio::io_context& loop_;
    Answer answer_;
    Log log_;
    std::unique_ptr<httplib::Server> http_;
    int port_;
    std::atomic<Fault> fault_ = Fault::none;
    std::atomic<int> faults_ = 0;
    std::thread thread_;
};

}
