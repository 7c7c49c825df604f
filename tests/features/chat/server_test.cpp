/*
 * Checks the chat from the server's side: who may speak, who hears it, and which notices are
 * raised and when. TestPlayer makes requests, and Listener is a bare socket on the chat's line
 * that logs in and gathers what is sent to it. A Listener opened before something is said hears it
 * live; one opened afterwards finds it in the history that comes with the login. Hours and days
 * are passed by moving the server's clock with TestAction.pass.
 */
#include "chat/rules/chat.h"
#include "net/socket.h"
#include "server/features/chat/notices.h"
#include "serverlib/test_server.h"
#include "session/rules/socket_stp.h"

#include <gtest/gtest.h>

namespace vq
{

namespace
{

using server::Call;

// A player on the chat's line, and what he hears there.
class Listener
{
public:
    // The handlers are set before connect, so neither the moment of connecting nor the first reply
    // can be missed. It returns once the login is answered, so what is said afterwards finds this
    // listener on the line. The handlers hold this, so the object must stay where it was made.
    Listener(const TestPlayer& player, const std::string& language = "en") : socket_(clock_)
    {
        socket_.onConnected(owner_, [this, token = player.token, language] {
            socket_.sendMsg({{"stp", int(SOCKET_STP::CHAT_LOGIN)}, {"access_token", token}, {"l", language}});
        });
        socket_.onData(owner_, int(SOCKET_STP::CHAT_LOGIN), [this](const Value& reply) { found = reply; });
        socket_.onData(owner_, int(SOCKET_STP::CHAT_MSG), [this](const Value& said) { heard.push_back(said); });
        socket_.onData(owner_, int(SOCKET_STP::CHAT_SYS_MSG), [this](const Value& news) {
            for (const Value& notice : news.at("contents").at("system"))
                heard.push_back(notice);
        });
        socket_.init("127.0.0.1", player.info.at("chat_port"));
        socket_.connect();
        EXPECT_TRUE(await([this] { return !found.is_null(); }));
    }

    // The socket is moved on only in here, so found and heard don't change between calls. It gives
    // up after 60,000 rounds of at least a millisecond each, about a minute or more, and then asks
    // one last time.
    bool await(const std::function<bool()>& holds)
    {
        for (int i = 0; i < 60'000 && !holds(); ++i) {
            socket_.update();
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
        }
        return holds();
    }
    // The next line that somebody says or that is announced.
    Value next()
    {
        EXPECT_TRUE(await([this] { return !heard.empty(); }));
        // The check above has failed by then but doesn't stop the test, and front() of an empty
        // vector would be undefined.
        if (heard.empty())
            return {};
        Value first = heard.front();
        heard.erase(heard.begin());
        return first;
    }

    Value found;
    std::vector<Value> heard;

private:
    // The order matters: the socket is built on the clock, so the clock comes first. Members are
    // destroyed from the last to the first, so the socket goes while the clock, the owner and the
    // lists its handlers write to are still there.
    Clock clock_;
    Owner owner_;
    SocketBase socket_;
};

Value say(TestPlayer& player, const std::string& words, CHAT_CHANNEL_TYPE channel = CHAT_CHANNEL_TYPE::WORLD)
{
    return player.call("ChatAction.sendContent", {{"type", std::to_string(int(channel))}, {"content", words}});
}

}

TEST(ChatServer, whatIsSaidReachesEverybodyUnderTheSpeakersOwnName)
{
    TestServer server;
    TestPlayer speaker(server, "lord60"), other(server, "lord60");
    Listener line(other);
    // The mark that turns the direction of writing and the space at the end are taken out, while
    // the markup stays as it was typed.
    const Value stored = say(speaker, "Who has seen \u202emy <b>horse</b>? ");
    ASSERT_EQ(stored.at("msg"), "success");
    const Value heard = line.next();
    EXPECT_EQ(heard.at("content"), "Who has seen my <b>horse</b>?");
    EXPECT_EQ(heard.at("name"), speaker.info.at("lord").at("name"));
    EXPECT_EQ(heard.at("mtime"), stored.at("info").at("mtime"));
    EXPECT_EQ(heard.at("chat_type"), 1);
    // The speaker logs in only now, so he finds his words in the history and not as a live
    // message.
    const Value found = Listener(speaker).found;
    EXPECT_EQ(found.at("contents").at("world").back().at("content"), heard.at("content"));
}

TEST(ChatServer, refusesWhoMayNotTalk)
{
    TestServer server;
    TestPlayer young(server), lord(server, "lord60");
    EXPECT_EQ(say(young, "Hello").at("msg"), "chat_too_young");
    EXPECT_EQ(say(lord, "Hello", CHAT_CHANNEL_TYPE::GUILD).at("msg"), "chat_tips4");
    // An ideographic space and a zero-width space count as nothing said, just like a plain space.
    EXPECT_EQ(say(lord, " \u3000\u200b").at("msg"), "chat_empty");
    EXPECT_EQ(say(lord, std::string(61, 'a')).at("msg"), "guild_text_long");
    std::string sixty;
    // The limit goes by characters, not bytes: 60 of these take 120 bytes in UTF-8 and are
    // accepted, where 61 plain letters were refused. The refusals before it don't count as
    // speaking, or this would be too fast.
    for (int i = 0; i < 60; ++i)
        sixty += "ä";
    EXPECT_EQ(say(lord, sixty).at("msg"), "success");
    EXPECT_EQ(say(lord, "And another thing").at("msg"), "chat_too_fast");
    lord.call("TestAction.pass", {{"seconds", "3"}});
    EXPECT_EQ(say(lord, "And another thing").at("msg"), "success");
    // Time passes first, so that the made-up notice isn't turned down merely for coming too fast.
    lord.call("TestAction.pass", {{"seconds", "3"}});
    const auto called = lord.call("ChatAction.sendContent",
                                  {{"type", "1"}, {"content", "x"}, {"data", R"({"type": 33, "hero": "H1"})"}});
    EXPECT_NE(called.at("msg"), "success") << "a player can't make up a notice";
}

TEST(ChatServer, aGuildTalksAmongItself)
{
    TestServer server;
    TestPlayer leader(server, "guildLeader"), stranger(server, "lord60");
    Listener inside(leader), outside(stranger);
    ASSERT_EQ(say(leader, "Supper at eight", CHAT_CHANNEL_TYPE::GUILD).at("msg"), "success");
    ASSERT_EQ(say(stranger, "Anybody there?").at("msg"), "success");
    // The guild's words were said first. Had they leaked out, the stranger would hear them before
    // his own, so one look at his next line is enough.
    EXPECT_EQ(inside.next().at("chat_type"), 2);
    EXPECT_EQ(outside.next().at("content"), "Anybody there?");
}

TEST(ChatServer, aNoticeIsRaisedWhereSomebodyReachesItsCondition)
{
    TestServer server;
    server.extend([](server::Actions& actions) {
        actions.on("Test.grow", [](Call& call) {
            // The value before and after the step: 20 to 22 in the first call, 24 to 26 in the
            // second.
            const auto from = std::stoll(call.params().at("from").get<std::string>());
            raiseReached(call, SYSTEM_MSG_TYPE::CITY_UP_LV, from, from + 2);
        });
    });
    TestPlayer lord(server, "lord60");
    Listener line(lord);
    lord.call("Test.grow", {{"from", "20"}});
    lord.call("Test.grow", {{"from", "24"}});
    const Value notice = line.next();
    EXPECT_EQ(notice.at("id"), 10);
    EXPECT_EQ(notice.at("tp"), 2);
    EXPECT_EQ(notice.at("priority"), 3) << "it runs through the marquee";
    EXPECT_EQ(notice.at("name"), lord.info.at("lord").at("name"));
    // Who comes a day later finds it in the list, but no marquee tells it again.
    lord.call("TestAction.pass", {{"seconds", "3600"}});
    const Value later = Listener(lord).found;
    // The notice is found again by its time. Without this flag the test would pass even if the
    // list didn't hold it.
    bool isThere = false;
    for (const Value& each : later.at("contents").at("system"))
        if (each.at("mtime") == notice.at("mtime")) {
            isThere = true;
            EXPECT_FALSE(each.contains("priority"));
        }
    EXPECT_TRUE(isThere);
}

TEST(ChatServer, onlyAdministratorsRaiseNoticesByHand)
{
    TestServer server;
    TestPlayer administrator(server, "administrator"), lord(server, "lord60");
    Listener line(lord);
    const TestPlayer::Params order{{"type", "33"}, {"id", "38"}};
    EXPECT_NE(lord.call("ChatAction.sendSystemMessage", order).at("msg"), "success");
    EXPECT_TRUE(line.heard.empty());
    EXPECT_EQ(administrator.call("ChatAction.sendSystemMessage", order).at("msg"), "success");
    EXPECT_EQ(line.next().at("type"), 33);
}

TEST(ChatServer, newsComesAtItsHour)
{
    TestServer server;
    TestPlayer lord(server, "lord60");
    Listener line(lord);
    std::set<std::pair<int, int>> heard; // by kind and row
    constexpr int looks = 160;           // that make a day
    // The day passes in 160 steps of 86400 / 160 = 540 seconds, with a look at the chat after
    // each, so no hour is leapt over.
    for (int look = 0; look < looks; ++look) {
        lord.call("TestAction.pass", {{"seconds", std::to_string(86400 / looks)}});
        lord.call("ChatAction.viewContent", {{"gid", "0"}, {"appsid", "0"}});
    }
    constexpr int gifts = int(SYSTEM_MSG_TYPE::KING_GIFT_BEGINS), giants = int(SYSTEM_MSG_TYPE::WORLD_BOSS_ACTIVITY);
    // Asked again after each round of the socket. It reads the whole list each time, which the set
    // makes harmless, and a notice without an id goes in as row 0.
    const auto hasHeardAll = [&] {
        for (const Value& each : line.heard)
            heard.emplace(each.at("type"), each.value("id", 0));
        return heard.contains({gifts, 39}) && heard.contains({giants, 29});
    };
    EXPECT_TRUE(line.await(hasHeardAll));
}

TEST(ChatServer, theWorldTalksALittleWhileNobodyPlays)
{
    TestServer server;
    TestPlayer lord(server, "lord60");
    Listener line(lord);
    // Here the day passes in one leap. What was said meanwhile is read from the history of a new
    // login, and has to stay within the limit of stored messages.
    lord.call("TestAction.pass", {{"seconds", "86400"}});
    const Value contents = Listener(lord).found.at("contents");
    EXPECT_GE(contents.at("world").size(), 10u);
    EXPECT_LE(contents.at("world").size(), CHAT_MAX_STORE_MSG);
    EXPECT_GE(contents.at("system").size(), 1u);
    std::set<std::string> lines;
    for (const Value& each : contents.at("world")) {
        EXPECT_FALSE(each.value("content", "").empty());
        EXPECT_FALSE(each.value("content", "").starts_with("lord_talk")) << "it is said in words";
        // insert tells whether the line was new, so two lords who say the same thing fail the
        // test, and the line is named.
        EXPECT_TRUE(lines.insert(each.at("content")).second) << each.at("content");
    }
}

}
