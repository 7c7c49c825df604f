/*
 * Runs the game server as a program of its own: it reads the options, opens the log under the data
 * folder, starts the server and waits until SIGINT or SIGTERM ends it. The exit status is 2 for
 * wrong arguments, 1 when the guarded run fails and 0 otherwise.
 */
#include "core/log.h"
#include "server/engine/server.h"

#include <asio/signal_set.hpp>

#include <iostream>

// vorquill-server [--port N] [--data DIR] [--content DIR] [--updates DIR] [--channel NAME] [--test]
int main(int count, char** words)
{
    using namespace vq;
    server::Server::Options options{.data = "server-data", .content = "content", .port = 8790};
    const std::vector<std::string> arguments(words + 1, words + count);
    for (std::size_t i = 0; i < arguments.size(); ++i) {
        const std::string& name = arguments[i];
        // An option that stands last without its value matches no branch below and ends in the
        // usage text, as an unknown one does.
        const bool hasValue = i + 1 < arguments.size();
        if (name == "--test")
            options.test = true;
        else if (name == "--data" && hasValue)
            options.data = arguments[++i];
        else if (name == "--content" && hasValue)
            options.content = arguments[++i];
        else if (name == "--updates" && hasValue)
            options.updates = arguments[++i];
        else if (name == "--channel" && hasValue)
            options.channel = arguments[++i];
        else if (name == "--port" && hasValue)
            options.port = std::atoi(arguments[++i].c_str());
        else {
            std::cerr << "usage: vorquill-server [--port N] [--data DIR] [--content DIR] [--updates DIR] "
                         "[--channel NAME] [--test]\n";
            return 2;
        }
    }

    Log log({.folder = options.data / "log"});
    const bool ran = guard("start of the server", [&] {
        server::Server game(options);
        // The port is asked of the server, not of the options, and endl flushes it at once for
        // whoever reads the output through a pipe.
        std::cout << "http://127.0.0.1:" << game.port() << "/" << std::endl;
        asio::io_context end;
        asio::signal_set signals(end, SIGINT, SIGTERM);
        // The handler has nothing to do: the pending wait alone keeps run() from returning. After
        // a signal run() ends, and leaving the block destroys the server.
        signals.async_wait([](asio::error_code, int) {});
        end.run();
    });
    return ran ? 0 : 1;
}
