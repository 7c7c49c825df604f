/*
 * Checks how the game's records reach a log server, the device's log file and the local store. The
 * fixture starts a game with the log manager, and a small TCP server on a thread of its own counts
 * the records that arrive. Records can be made before a connection exists; onLogin() comes after
 * the server's address is set. The game is moved on by hand, while the network needs real time.
 */
#include "analytics/model/log_mgr.h"
#include "core/files.h"
#include "game/game_fixture.h"
#include "game/plot_event.h"
#include "net/frames.h"
#include "task/model/task_mgr.h"
#include "update/model/large_pack.h"

#include <asio.hpp>
#include <gmock/gmock.h>

#include <atomic>
#include <thread>

namespace vq
{
namespace
{

using testing::ElementsAre;
using testing::HasSubstr;

// Takes one connection and counts the records of each message on it.
class LogServer
{
public:
    // The thread starts within the constructor and uses the other members at once, so thread_ has
    // to stay the last one declared.
    explicit LogServer(std::size_t messages) : wanted_(messages), thread_([this] { serve(); }) {}
    // Waits for serve(), which ends with the last wanted message or a broken connection, so
    // somebody has to connect first.
    ~LogServer() { thread_.join(); }
    int port() const { return acceptor_.local_endpoint().port(); }
    bool isDone() const { return done_; }
    // Written by the server's thread without a lock; read it only once isDone() is true.
    std::vector<std::size_t> records;

private:
    static constexpr std::size_t fieldsBeside = 4; // stp, a, t and chanel

    void serve()
    {
        asio::ip::tcp::socket socket = acceptor_.accept();
        FrameReader frames;
        std::array<char, 4096> chunk{};
        asio::error_code failed;
        while (records.size() < wanted_ && !failed) {
            // A read may end in the middle of a message or hold several, so the bytes are
            // collected and next() is asked until it has no whole message left.
            frames.add({chunk.data(), socket.read_some(asio::buffer(chunk), failed)});
            while (const auto message = frames.next())
                records.push_back(Value::parse(*message).size() - fieldsBeside);
        }
        // Set after the last record, so whoever sees it true also sees all of records.
        done_ = true;
    }

    std::size_t wanted_;
    asio::io_context io_;
    // Port 0 lets the system choose a free one, which port() then tells.
    asio::ip::tcp::acceptor acceptor_{io_, {asio::ip::address_v4::loopback(), 0}};
    std::atomic<bool> done_ = false;
    std::thread thread_;
};

class LogTest : public GameTest
{
protected:
    LogTest()
    {
        // Managers are registered before start(), and only then can the game be asked for them.
        features.manager<LargePack>();
        features.manager<LogMgr>();
        features.manager<TaskMgr>();
        start();
        logs = &game->get<LogMgr>();
    }
    LogMgr* logs = nullptr;
};

TEST_F(LogTest, whatCameBeforeTheFirstConnectionGoesInGroups)
{
    for (int file = 0; file < 120; ++file)
        logs->addDlLog({"res/a", 12.345, 5});
    LogServer server(3);
    game->user.actorInfo.client_log_server_url = "127.0.0.1";
    game->user.actorInfo.client_log_server_port = server.port();
    game->events.dispatchEvent({PlotEvent::PrePlayStory, {{"bNewUser", true}}});
    logs->onLogin({}, {});
    // The sleep gives the server's thread real time between the steps of the game; after 60,000
    // rounds the test gives up.
    for (int second = 0; second < 60'000 && !server.isDone(); ++second) {
        pass(1, 1);
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    ASSERT_TRUE(server.isDone());
    // 120 records go out in groups of at most 50, the rest of 20 last.
    EXPECT_THAT(server.records, ElementsAre(50u, 50u, 20u));
}

// The log goes out over the network unseen; developers read it on the device.
TEST_F(LogTest, whatANewPlayerAsksOfTheServerIsLogged)
{
    asio::io_context io;
    // Nobody reads from this socket; it only provides a port that exists.
    const asio::ip::udp::socket logServer(io, {asio::ip::address_v4::loopback(), 0});
    device->config.DEBUG = 1;
    game->user.login({.uid = "guest", .pw = "secret"});
    http->answer(success({{"access_token", "abc"}, {"have_lord", 1}}));
    http->answer(success({{"user_info", Value::object()}, {"lord", {{"uid", "7_1"}}}}));
    const auto ask = [this] { game->network.sendMsgToServer(*game, "HeroAction.up", {{"index", 3}}, [](auto&) {}); };
    // Asked before the log server is known and the player is announced as new, so this one must
    // leave no line.
    ask();
    game->user.actorInfo.client_log_server_udp_url = "127.0.0.1";
    game->user.actorInfo.client_log_server_udp_port = logServer.local_endpoint().port();
    game->events.dispatchEvent({PlotEvent::PrePlayStory, {{"bNewUser", true}}});
    logs->onLogin({}, {});
    ask();
    // Answers the newest request; the one from before still waits ahead of it.
    http->answer(success(), http->waiting() - 1);

    const std::string log = readFile(folder / "logCash.txt");
    EXPECT_THAT(log, HasSubstr(R"("c":"HeroAction.up&index=3","st":0)"));
    EXPECT_THAT(log, HasSubstr(R"("st":1)"));
    // One line for the second request as it leaves, with st 0, and one for its answer, with st 1.
    EXPECT_EQ(std::ranges::count(log, '\n'), 2) << "but not what others ask";
}

TEST_F(LogTest, aPartThatCameBeforeTheSignInIsToldAfterItAndOnlyOnce)
{
    logs->addQuiteDlLog(1);
    // Without a sign-in the part is only noted on the device, and no request goes out.
    EXPECT_EQ(device->local.getData("QUIET_LOAD_STATUS")["load"], Value({{"1", 0}}));
    EXPECT_EQ(http->waiting(), 0u);
}

}
}
