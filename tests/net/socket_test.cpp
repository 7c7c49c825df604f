/*
 * Checks how messages are framed and how the stream and datagram sockets behave against real
 * servers on the loopback address. The fixture's listeners write each event as a word into one
 * string, and expectTold() compares that string with the expected story. The waits call update()
 * in a loop, while the seconds before a new try come from a clock that the tests move by hand.
 */
#include "net/canned_server.h"
#include "net/frames.h"
#include "net/socket.h"
#include "net/socket_udp.h"

#include <gtest/gtest.h>

namespace vq
{

TEST(Frames, areCutBackIntoMessagesHoweverTheyArrive)
{
    const std::string frame = makeFrame(R"({"stp":12})");
    // Four bytes of length, highest first, lead the text: 10 characters give 00 00 00 0A. The
    // explicit 4 keeps the zero bytes, at which a plain literal would end.
    EXPECT_EQ(frame, std::string("\0\0\0\x0A", 4) + R"({"stp":12})");
    const std::string stream = frame + makeFrame("") + makeFrame("x");
    for (std::size_t piece = 1; piece <= stream.size(); ++piece) {
        FrameReader reader;
        std::vector<std::string> messages;
        for (std::size_t at = 0; at < stream.size(); at += piece) {
            reader.add(std::string_view(stream).substr(at, piece));
            while (auto message = reader.next())
                messages.push_back(*message);
        }
        EXPECT_EQ(messages, (std::vector<std::string>{R"({"stp":12})", "", "x"})) << piece;
    }
    FrameReader reader;
    // "HTTP" taken as a length would be over a thousand million bytes, so next() must throw and
    // not wait for them.
    reader.add("HTTP/1.1 200 OK");
    EXPECT_THROW(reader.next(), DataError);
}

class SocketTest : public testing::Test
{
protected:
    SocketTest()
    {
        socket.onConnected(owner, [this] {
            told += "up ";
            socket.sendMsg({{"stp", 1}});
        });
        socket.onConnectFailure(owner, [this] { told += "refused "; });
        socket.onClose(owner, [this] { told += "lost "; });
        socket.onData(owner, 12, [this](const Value& data) { told += data.dump() + " "; });
    }
    // Lets time pass, and frames go by until so much was told and a little longer, in case there is more.
    void expectTold(double seconds, const std::string& expected)
    {
        clock.advance(seconds);
        // With nothing expected the 20 extra rounds start at once, so silence is checked for about
        // 20 ms. The 60,000 rounds bound the wait for something that never comes.
        for (int frame = 0, more = 20; frame < 60'000 && more > 0; ++frame) {
            socket.update();
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
            if (told.size() >= expected.size())
                --more;
        }
        // Taking the text out lets the next call compare only what is new.
        EXPECT_EQ(std::exchange(told, {}), expected);
    }

    Clock clock{1000};
    Owner owner;
    SocketBase socket{clock};
    std::string told;
};

TEST_F(SocketTest, signsInAgainAfterEveryReturnAndSurvivesBadMessages)
{
    std::string asked;
    // Of the five answers only the first and the last are objects with a usable number; the three
    // between must be skipped without ending the connection.
    CannedServer server([&](const std::string& login) {
        asked = login;
        return makeFrame(R"({"stp":12})") + makeFrame("{broken") + makeFrame("[]") + makeFrame(R"({"stp":1e300})") +
               makeFrame(R"({"stp":12,"a":1})");
    });
    EXPECT_FALSE(socket.sendMsg({{"stp", 1}}));
    socket.init("127.0.0.1", server.port());
    socket.connect();
    EXPECT_FALSE(socket.sendMsg({{"stp", 1}}));
    expectTold(0, R"(up {"stp":12} {"a":1,"stp":12} lost )");
    EXPECT_EQ(asked, makeFrame(R"({"stp":1})"));
    EXPECT_EQ(socket.getState(), SocketBase::State::closed);
    // Nine seconds after the loss are too few, and the tenth brings the next try, login included.
    expectTold(9, "");
    expectTold(1, R"(up {"stp":12} {"a":1,"stp":12} lost )");
    socket.close();
    expectTold(60, ""); // who closed it wants no return
}

TEST_F(SocketTest, aRefusedOrForeignServerIsTriedAgainLater)
{
    int port = 0;
    {
        // The server dies with this block, which leaves a port where nobody listens.
        CannedServer gone([](const std::string&) { return ""; });
        port = gone.port();
    }
    socket.init("127.0.0.1", port);
    socket.connect();
    expectTold(0, "refused ");
    CannedServer foreign([](const std::string&) { return "HTTP/1.1 400 Bad Request\r\n\r\n"; }, true);
    socket.init("127.0.0.1", foreign.port());
    socket.connect();
    expectTold(0, "up lost ");
}

TEST_F(SocketTest, aBinaryLineCarriesTypedBodiesAndText)
{
    CannedServer server(
        [](const std::string&) {
            // The first body reaches its listener with the 07 still in it but without the x63. A
            // lone x63 and an empty frame bring nothing, and J leads JSON text.
            return makeFrame(std::string("\x63\x07\x00\x2A", 4)) + makeFrame("\x63") + makeFrame("") +
                   makeFrame(R"(J{"stp":12})");
        },
        true);
    socket.onBody(owner, 7, [this](std::string_view body) { told += fmt::format("{:02x} ", fmt::join(body, "")); });
    socket.init("127.0.0.1", server.port(), SocketBase::Mode::binary);
    socket.connect();
    expectTold(0, R"(up 07002a {"stp":12} )");
}

TEST_F(SocketTest, aListenerMayEndTheSocket)
{
    CannedServer server([](const std::string&) { return makeFrame(R"({"stp":1})") + makeFrame(R"({"stp":12})"); },
                        true);
    auto chat = std::make_unique<SocketBase>(clock);
    chat->onConnected(owner, [&] { chat->sendMsg({{"stp", 1}}); });
    // The socket is destroyed inside its own update(), perhaps with the second message already
    // received; that one must not be told any more.
    chat->onData(owner, 1, [&](const Value&) { chat.reset(); });
    chat->onData(owner, 12, [&](const Value&) { ADD_FAILURE(); });
    chat->init("127.0.0.1", server.port());
    chat->connect();
    for (int i = 0; i < 60'000 && chat; ++i) {
        chat->update();
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    EXPECT_FALSE(chat);
}

TEST(SocketUDP, sendsFramesAndReadsTheAnswers)
{
    asio::io_context io;
    asio::ip::udp::socket server(io, {asio::ip::address_v4::loopback(), 0});
    SocketUDP log("127.0.0.1", server.local_endpoint().port());
    Owner owner;
    std::string told;
    log.onData(owner, 3, [&](const Value& data) { told += data.dump(); });
    while (!log.sendto({{"stp", 2}}))
        std::this_thread::yield();
    std::array<char, 100> asked;
    asio::ip::udp::endpoint sender;
    const std::size_t size = server.receive_from(asio::buffer(asked), sender);
    EXPECT_EQ(std::string(asked.data(), size), makeFrame(R"({"stp":2})"));
    // Each datagram stands alone: bad JSON with two bytes left over and a lone byte are dropped,
    // and the third is still read.
    for (const std::string& answer : {makeFrame("{") + "??", std::string("\x7f"), makeFrame(R"({"stp":3})")})
        server.send_to(asio::buffer(answer), sender);
    for (int i = 0; i < 60'000 && told.empty(); ++i) {
        log.update();
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    EXPECT_EQ(told, R"({"stp":3})");
}

}
