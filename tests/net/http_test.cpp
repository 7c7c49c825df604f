/*
 * Tests the real HTTP client and the download queue against a small server on this machine. The
 * client moves only when `update` is called, so the fixture plays the frames of a game until
 * enough replies have come into `ended`. What the servers send is written out byte by byte, which
 * makes broken, silent and oversized answers as easy to give as good ones.
 */
#include "net/canned_server.h"
#include "net/curl_http.h"
#include "net/downloads.h"
#include "temp_folder.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace vq
{

class HttpTest : public testing::Test
{
protected:
    // Lets frames pass until so many requests have ended, or for a minute at least.
    void wait(std::size_t requests = 1)
    {
        // 60,000 frames with a pause of one millisecond each make the minute.
        for (int frame = 0; frame < 60'000 && ended.size() < requests; ++frame) {
            http.update();
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
        }
    }
    // Sends one request and waits for it. `ended` has to be empty before, or the wait is over at
    // once; any count other than one gives the status -1, which no server sends.
    HttpReply ask(const CannedServer& server, HttpRequest request = {})
    {
        request.url = server.url();
        http.send(owner, request, [this](const HttpReply& reply) { ended.push_back(reply); });
        wait();
        return ended.size() == 1 ? ended[0] : HttpReply{.status = -1};
    }

    // Less than the minute in `wait`, so that a request reaches its own limit before the test
    // stops waiting.
    static constexpr double enough = 30; // seconds, for an answer on a busy machine
    CurlHttp http;
    Owner owner;
    std::vector<HttpReply> ended;
};

TEST_F(HttpTest, postsAFormAndHearsTheAnswer)
{
    // Declared before the server, whose thread writes to it. It is read only after the reply has
    // come.
    std::string asked;
    CannedServer server([&](const std::string& request) {
        asked = request;
        return "HTTP/1.1 200 OK\r\nContent-Length: 2\r\n\r\nhi";
    });
    const HttpReply reply = ask(server, {.form = {{"name", "Ann & Bob=1"}, {"uid", "ü"}}});
    EXPECT_TRUE(reply.ok());
    EXPECT_EQ(reply.body, "hi");
    EXPECT_THAT(asked, testing::StartsWith("POST /index.php "));
    // The characters that would split the form are escaped: a space becomes %20, & becomes %26 and
    // = becomes %3D. The ü is sent as its two bytes in UTF-8, C3 and BC.
    EXPECT_THAT(asked, testing::EndsWith("\r\n\r\nname=Ann%20%26%20Bob%3D1&uid=%C3%BC"));
}

TEST_F(HttpTest, everyBadEndIsOneClearOutcome)
{
    // An error status is still an answer. The second case promises 20 bytes and sends 4 before the
    // connection closes; it counts as failed, and neither its status 200 nor the half body is
    // handed on.
    const struct {
        const char* answer;
        HttpReply::End end;
        int status;
    } cases[] = {
        {"HTTP/1.1 500 Oops\r\nContent-Length: 0\r\n\r\n", HttpReply::End::answered, 500},
        {"HTTP/1.1 200 OK\r\nContent-Length: 20\r\n\r\nhalf", HttpReply::End::failed, 0},
        {"HTTP/1.1 200 OK\r\nContent-Length: 200000\r\n\r\n", HttpReply::End::failed, 0},
        {"rubbish", HttpReply::End::failed, 0},
        {"", HttpReply::End::failed, 0},
    };
    for (const auto& [answer, end, status] : cases) {
        CannedServer server([text = answer](const std::string&) { return text; });
        const HttpReply reply = ask(server);
        EXPECT_EQ(reply.end, end) << answer;
        EXPECT_EQ(reply.status, status) << answer;
        EXPECT_EQ(reply.body, "") << answer;
        ended.clear();
    }
    // No length is announced, so the limit has to be noticed while the bytes arrive: 2000 come
    // where 1000 are allowed.
    CannedServer large([](const std::string&) { return "HTTP/1.1 200 OK\r\n\r\n" + std::string(2000, 'x'); });
    EXPECT_EQ(ask(large, {.sizeLimit = 1000}).fault, "the answer is too large");
    ended.clear();
    // Sends nothing and stays open, so only the time limit can end the request.
    CannedServer silent([](const std::string&) { return ""; }, true);
    EXPECT_EQ(ask(silent, {.timeLimit = 0.05}).end, HttpReply::End::timedOut);
}

TEST_F(HttpTest, aRequestEndsWithItsOwnerAndReleasesWhatItHeld)
{
    CannedServer server([](const std::string&) { return "HTTP/1.1 200 OK\r\nContent-Length: 0\r\n\r\n"; });
    Owner window;
    auto mask = std::make_shared<int>();
    // Tells whether the handler still exists without keeping it alive: after the move, the handler
    // has the only strong reference.
    const std::weak_ptr<int> held = mask;
    http.send(window, {.url = server.url()},
              [kept = std::move(mask)](const HttpReply&) { FAIL() << "its owner is gone"; });
    http.update();
    EXPECT_FALSE(held.expired());
    // Must release the handler right away, not at some later update.
    window.end();
    EXPECT_TRUE(held.expired());
    EXPECT_TRUE(ask(server).ok()) << "others go on";
}

// As after a phone has changed its network: nobody says that the old connections are dead.
TEST_F(HttpTest, afterASilenceNoOldConnectionIsTrusted)
{
    CannedServer server(
        [](const std::string& asked) {
            // The server answers once per connection and then stays silent. The later requests are
            // told to close theirs, so that none of them reuses a new connection that would not
            // answer again.
            const char* const end = asked.ends_with("after") ? "Connection: close\r\n" : "";
            return fmt::format("HTTP/1.1 200 OK\r\n{}Content-Length: 2\r\n\r\nhi", end);
        },
        true);
    const auto askOnce = [&](const char* when, double timeLimit) {
        ended.clear();
        return ask(server, {.form = {{"when", when}}, .timeLimit = timeLimit}).end;
    };
    constexpr std::size_t connections = 4;
    // Sent together, so that each needs a connection of its own and four are left over for reuse.
    for (std::size_t connection = 0; connection < connections; ++connection)
        http.send(owner, {.url = server.url(), .form = {{"when", "before"}}, .timeLimit = enough},
                  [this](const HttpReply& reply) { ended.push_back(reply); });
    wait(connections);
    EXPECT_EQ(std::ranges::count(ended, HttpReply::End::answered, &HttpReply::end), connections);
    // Goes out on an old connection, where nothing answers any more. This timeout is the sign that
    // the others may be dead as well.
    EXPECT_EQ(askOnce("before", 1.1), HttpReply::End::timedOut);
    // As many requests as there were old connections: if the client still held on to some, one of
    // these would meet it and time out.
    for (std::size_t request = 0; request < connections; ++request)
        EXPECT_EQ(askOnce("after", enough), HttpReply::End::answered) << request;
}

TEST_F(HttpTest, aCrowdOfSlowPicturesHoldsNoActionUp)
{
    CannedServer server(
        [](const std::string& asked) {
            return asked.starts_with("GET") ? "" : "HTTP/1.1 200 OK\r\nContent-Length: 2\r\n\r\nhi";
        },
        true);
    // Thirty requests that get no answer and outlast the one below. Their handlers leave `ended`
    // alone, so that `ask` counts only its own reply.
    for (int picture = 0; picture < 30; ++picture)
        http.send(owner, {.url = server.url(), .timeLimit = 2 * enough}, [](const HttpReply&) {});
    http.update();
    EXPECT_EQ(ask(server, {.form = {{"a", "1"}}, .timeLimit = enough}).body, "hi");
}

TEST_F(HttpTest, aDownloadTakesItsPlaceOnlyWhenItIsWholeAndRight)
{
    const TempFolder folder;
    // The folder `packs` is not made here; the download has to do it.
    const auto file = folder.path() / "packs" / "art.zip";
    std::string answer;
    CannedServer server([&](const std::string&) { return answer; });
    const auto download = [&](const std::string& digest) {
        // Holds the last progress heard, and only if the whole was given as 5 bytes.
        std::uint64_t seen = 0;
        ended.clear();
        http.download(
            owner, {.url = server.url(), .file = file, .digest = digest},
            [this](const HttpReply& reply) { ended.push_back(reply); },
            [&](std::uint64_t arrived, std::uint64_t whole) { seen = whole == 5 ? arrived : 0; });
        wait();
        return std::pair(ended.at(0), seen);
    };
    answer = "HTTP/1.1 200 OK\r\nContent-Length: 5\r\n\r\nhello";
    const auto [first, seen] = download("5d41402abc4b2a76b9719d911017c592");
    EXPECT_TRUE(first.ok()) << first.fault;
    EXPECT_EQ(seen, 5u);
    EXPECT_EQ(readFile(file), "hello");
    // The same five bytes pass with a digest of 32 digits and with one of 64.
    EXPECT_TRUE(download("2cf24dba5fb0a30e26e83b2ac5b9e29e1b161e5c1fa7425e73043362938b9824").first.ok());

    // From here on each download goes wrong in another way: one wrong letter, 3 bytes of 5, and an
    // error page. The error page must not be taken for the file either.
    answer = "HTTP/1.1 200 OK\r\nContent-Length: 5\r\n\r\nhullo";
    EXPECT_EQ(download("5d41402abc4b2a76b9719d911017c592").first.fault, "the file's digest is wrong");
    answer = "HTTP/1.1 200 OK\r\nContent-Length: 5\r\n\r\nhul";
    EXPECT_EQ(download("").first.end, HttpReply::End::failed);
    answer = "HTTP/1.1 404 Gone\r\nContent-Length: 4\r\n\r\ngone";
    EXPECT_EQ(download("").first.status, 404);
    EXPECT_EQ(readFile(file), "hello") << "what was there stays";
    // The single entry is the good file, so the failed attempts have left no partial files beside
    // it.
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(file.parent_path()), {}), 1) << "nothing is left over";
}

TEST_F(HttpTest, aQueueTriesThreeTimesAndGoesOn)
{
    const TempFolder folder;
    std::map<std::string, int> asked;
    CannedServer server([&](const std::string& request) {
        // The letter after the question mark tells which file is asked for.
        const std::string name = request.substr(request.find('?') + 1, 1);
        // Counts the attempts for each file. The first two get the wrong content and the third the
        // right one, except for `b`, which is wrong every time.
        return fmt::format("HTTP/1.1 200 OK\r\nContent-Length: 5\r\n\r\n{}",
                           ++asked[name] < 3 || name == "b" ? "hullo" : "hello");
    });
    Downloads queue(http, 2);
    std::map<std::string, HttpReply::End> ends;
    for (const std::string name : {"a", "b", "c", "d"})
        queue.fetch(
            {.url = server.url() + "?" + name, .file = folder / name, .digest = "5d41402abc4b2a76b9719d911017c592"},
            [&, name](const HttpReply& reply) {
                ends[name] = reply.end;
                // Only the fourth ending adds to `ended`, so the one `wait` below covers all four
                // files.
                if (ends.size() == 4)
                    ended.push_back(reply);
            });
    wait();
    EXPECT_EQ(ends["a"], HttpReply::End::answered);
    EXPECT_EQ(readFile(folder / "a"), "hello");
    EXPECT_EQ(ends["b"], HttpReply::End::wrong);
    // `d` was queued after `b`, whose failure must not stop the rest.
    EXPECT_EQ(ends["d"], HttpReply::End::answered);
    EXPECT_EQ(asked["b"], 3);
}

}
