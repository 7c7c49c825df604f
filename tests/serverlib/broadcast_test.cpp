/*
 * Connects three clients to a broadcast over real sockets and checks who gets what the world
 * pushes. The action "tell" pushes a message to a player, the broadcast carries it, and each
 * client's handlers write what they hear into told. Server and clients run on the test's one
 * thread, so nothing moves except while expectTold() turns the loop.
 */
#include "net/socket.h"
#include "places.h"
#include "server/engine/broadcast.h"
#include "server/engine/world.h"

#include <asio/io_context.hpp>
#include <gtest/gtest.h>

namespace vq::server
{

struct Told {
    std::string uid;
    static void fields(auto& f) { f("uid", &Told::uid); }
};

TEST(Broadcast, reachesOnlyThoseWhoShowedAGoodToken)
{
    asio::io_context loop;
    Packs packs;
    packs.open(inSource("content"));
    Tables tables(packs);
    Actions actions;
    actions.onAnybody("tell", [](Call& call) { call.push(call.read<Told>().uid, SOCKET_STP::MAIL_RECV, {{"n", 1}}); });
    World world({}, tables, std::move(actions));
    const std::string ann = world.accounts().create("ann", "secret"), bob = world.accounts().create("bob", "secret");
    const auto tell = [&](const std::string& uid) { world.act("tell", {{"uid", uid}}); };
    // Port 0 lets the system choose a free one, which visit() then asks for.
    Broadcast broadcast(loop, 0);
    broadcast.serve(world);
    Clock clock(1000);
    Owner owner;
    std::string told;
    // Sets the handlers before it connects and sends the login only once connected. name and login
    // are copied, because the handlers run after visit() has returned.
    const auto visit = [&](SocketBase& socket, const std::string& name, const Value& login) {
        socket.onConnected(owner, [&socket, login] { socket.sendMsg(login); });
        socket.onClose(owner, [&told, name] { told += name + " lost "; });
        socket.onData(owner, 10, [&told, name](const Value& data) { told += name + data.at("info").dump() + " "; });
        socket.init("127.0.0.1", broadcast.port());
        socket.connect();
    };
    SocketBase player(clock), thief(clock), stranger(clock);
    // Frames go by until so much was told and a little longer, in case there is more.
    const auto expectTold = [&](const std::string& expected) {
        // At most 60000 rounds of at least a millisecond. An expected "" is reached at once, so
        // the 20 further rounds are counted only when the player is no longer connecting.
        for (int frame = 0, more = 20; frame < 60'000 && more > 0; ++frame) {
            loop.poll();
            for (SocketBase* socket : {&player, &thief, &stranger})
                socket->update();
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
            if (told.size() >= expected.size() && player.getState() != SocketBase::State::alreadyInProgress)
                --more;
        }
        EXPECT_EQ(std::exchange(told, {}), expected);
    };
    visit(thief, "thief", {{"stp", 1}, {"u", ann}, {"access_token", "guess"}});
    expectTold("thief lost ");
    visit(stranger, "stranger", "hello");
    expectTold("stranger lost ");
    visit(player, "player", {{"stp", 1}, {"u", ann}, {"access_token", world.accounts().newToken(ann)}});
    expectTold("");
    tell(ann);
    // Nobody is connected as bob, so only the message to ann may arrive.
    tell(bob);
    expectTold(R"(player{"n":1} )");
    player.close();
    expectTold("player lost ");
    tell(ann);
    expectTold("");
}

}
