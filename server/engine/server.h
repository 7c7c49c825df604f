#pragma once

#include "server/engine/broadcast.h"
#include "server/engine/http_door.h"
#include "server/engine/log_taker.h"
#include "server/engine/world.h"

#include <asio/executor_work_guard.hpp>
#include <asio/steady_timer.hpp>

namespace vq::server
{

// The whole game server: one thread on which everything happens in turn, and the doors to it.
class Server
{
public:
    struct Options {
        std::filesystem::path data;    // folder for what is kept; empty: only in memory
        std::filesystem::path content; // pack with the game's tables
        std::filesystem::path updates; // what `publish` has made of that pack, to be handed out below "/res/"
        std::filesystem::path amends;  // for a test: a further pack on top of all
        std::string channel;           // the store whose players come here: "Russia", "QQ", or any other
        int port = 0;                  // 0: any free one
        bool test = false;             // lets anybody prepare accounts, move the clock and cause trouble
        World::Time time = Clock::wallTime;
        std::function<std::string(const std::string& message)> accent; // for a test: how it puts what it pushes
    };

    explicit Server(const Options& options);
    ~Server();

    int port() const { return door_->port(); }
    // For whoever moves its time: returns when the jobs that have fallen due are done.
    void catchUp();
    // Returns when it has read and answered everything that was sent to its sockets.
    void hearOut();
    // For a test or a walk that stands in for a feature: adds to what the server can do.
    void extend(const std::function<void(Actions&)>& add);

private:
    Actions actions(const Options& options);
    void tick();

    asio::io_context loop_{1};
    asio::executor_work_guard<asio::io_context::executor_type> open_{loop_.get_executor()};
    asio::steady_timer timer_{loop_};
    Packs packs_;
    Tables tables_{packs_};
    Broadcast broadcast_;
    LogTaker logs_;
    std::unique_ptr<World> world_;
    std::unique_ptr<HttpDoor> door_;
    std::thread thread_;
};

}
