#include "net/frames.h"
#include "net/socket.h"
#include "server/engine/broadcast.h"

#include <asio/io_context.hpp>
#include <gtest/gtest.h>

namespace vq::server
{

TEST(Broadcast, reachesOnlyThoseWhoShowedAGoodToken)
{
    asio::io_context loop;
    Broadcast broadcast(loop, 0, [](const std::string& token) {
        return token == "good" ? std::optional<std::string>("7_1") : std::nullopt;
    });
    Clock clock(1000);
    Owner owner;
    std::string told;
    const auto visit = [&](SocketBase& socket, const std::string& name, const Value& login) {
        socket.onConnected(owner, [&socket, login] { socket.sendMsg(login); });
        socket.onClose(owner, [&told, name] { told += name + " lost "; });
        socket.onData(owner, 10, [&told, name](const Value& data) { told += name + data.dump() + " "; });
        socket.init("127.0.0.1", broadcast.port());
        socket.connect();
    };
    SocketBase player(clock), thief(clock), stranger(clock);
    // Frames go by until so much was told and a little longer, in case there is more.
    const auto expectTold = [&](const std::string& expected) {
        for (int frame = 0, more = 20; frame < 5000 && more > 0; ++frame) {
            loop.poll();
            for (SocketBase* socket : {&player, &thief, &stranger})
                socket->update();
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
            if (told.size() >= expected.size() && player.getState() != SocketBase::State::alreadyInProgress)
                --more;
        }
        EXPECT_EQ(std::exchange(told, {}), expected);
    };
    visit(thief, "thief", {{"stp", 1}, {"u", "7_1"}, {"access_token", "guess"}});
    expectTold("thief lost ");
    visit(stranger, "stranger", "hello");
    expectTold("stranger lost ");
    visit(player, "player", {{"stp", 1}, {"u", "7_1"}, {"access_token", "good"}});
    expectTold("");
    broadcast.send("7_1", R"({"stp":10})");
    broadcast.send("8_1", R"({"stp":10})");
    expectTold(R"(player{"stp":10} )");
    player.close();
    expectTold("player lost ");
    broadcast.send("7_1", R"({"stp":10})");
    expectTold("");
}

}
