/*
 * Plays a web server for tests of the real network code. One thread runs all connections: each is
 * accepted, read once, answered with what the test's function returns and then closed or kept
 * silent. The function runs on that thread, so what it captures must outlive the server.
 */
#pragma once

#include <asio.hpp>

#include <functional>
#include <memory>
#include <string>
#include <thread>
#include <vector>

namespace vq
{

// A server on a free port that reads what each visitor sends first and answers with prepared bytes, right or wrong.
class CannedServer
{
public:
    // What to send back. The connection ends after it unless `keepOpen`, and then it says nothing more.
    explicit CannedServer(std::function<std::string(const std::string& asked)> answer, bool keepOpen = false)
        : answer_(std::move(answer)), keepOpen_(keepOpen), thread_([this] { serve(); })
    {
    }
    ~CannedServer()
    {
        // Accepting never runs out of work by itself, so the thread can be joined only after this.
        io_.stop();
        thread_.join();
    }
    int port() const { return port_; }
    std::string url() const { return "http://127.0.0.1:" + std::to_string(port_) + "/index.php"; }

private:
    // Shared by the handlers of one connection. The buffers must stay in place until reading and
    // writing are done, and the socket closes when the last handler lets go.
    struct Visit {
        explicit Visit(asio::ip::tcp::socket taken) : socket(std::move(taken)) {}
        asio::ip::tcp::socket socket;
        std::string asked = std::string(1 << 16, 0), answer;
    };

    void serve()
    {
        accept();
        io_.run();
    }

    void accept()
    {
        acceptor_.async_accept([this](asio::error_code failed, asio::ip::tcp::socket socket) {
            if (failed)
                return;
            auto visit = std::make_shared<Visit>(std::move(socket));
            visit->socket.async_read_some(asio::buffer(visit->asked), [this, visit](asio::error_code,
                                                                                    std::size_t size) {
                visit->answer = answer_(visit->asked.substr(0, size));
                asio::async_write(visit->socket, asio::buffer(visit->answer), [this, visit](asio::error_code, auto) {
                    if (keepOpen_)
                        kept_.push_back(visit);
                });
            });
            accept();
        });
    }

    std::function<std::string(const std::string&)> answer_;
    bool keepOpen_;
    asio::io_context io_;
    // Used on the server's thread alone, and so without a lock.
    std::vector<std::shared_ptr<Visit>> kept_;
    // Port 0 lets the system choose a free one.
    asio::ip::tcp::acceptor acceptor_{io_, {asio::ip::address_v4::loopback(), 0}};
    int port_ = acceptor_.local_endpoint().port();
    // Last, because the thread starts at once and uses the members above.
    std::thread thread_;
};

}
