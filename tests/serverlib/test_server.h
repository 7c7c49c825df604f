#pragma once

#include "core/days.h"
#include "core/digest.h"
#include "net/curl_http.h"
#include "places.h"
#include "server/engine/dice.h"
#include "server/engine/server.h"

#include <thread>

namespace vq
{

// A game server of the test's own, with an empty world that is gone afterwards. Its luck is the same each time, and its
// clock starts on a Wednesday at noon: no test depends on when it runs.
class TestServer : public server::Server
{
public:
    explicit TestServer(const std::filesystem::path& data = {}, const std::string& channel = {})
        : Server(options(data, channel))
    {
    }

private:
    static Options options(const std::filesystem::path& data, const std::string& channel)
    {
        server::loadDice(1);
        return {.data = data, .content = inSource("content"), .channel = channel, .test = true, .time = time};
    }
    static double time()
    {
        static const double ahead = 20'005.5 * secondsADay - serverZone() - Clock::wallTime();
        return Clock::wallTime() + ahead;
    }
};

// Somebody who plays without a screen: signs in, calls actions, reads the replies.
class TestPlayer
{
public:
    using Params = std::map<std::string, std::string>;

    // A new guest, or the prepared account of a name.
    explicit TestPlayer(const server::Server& server, const std::string& prepared = {}) : port_(server.port())
    {
        account = {{"uid", randomHex(8)}, {"pw", randomHex(8)}, {"reg", "1"}};
        if (!prepared.empty()) {
            const Value made = call("TestAction.prepare", {{"name", prepared}}).at("info");
            account = {{"uid", made.at("uid")}, {"pw", made.at("pw")}};
        }
        signIn();
        info = call("IndexAction.run").at("info");
    }

    Value signIn()
    {
        const Value reply = call("IndexAction.index", account);
        token = reply["info"].value("access_token", "");
        return reply;
    }

    Value call(const std::string& action, Params params = {})
    {
        params.try_emplace("access_token", token);
        params.try_emplace("act_unique_version", std::to_string(++calls_));
        std::optional<HttpReply> reply;
        http_.send(
            owner_,
            {.url = fmt::format("http://127.0.0.1:{}/proxy.php?method={}", port_, action), .form = std::move(params)},
            [&](const HttpReply& answer) { reply = answer; });
        while (!reply) {
            http_.update();
            std::this_thread::sleep_for(std::chrono::microseconds(200));
        }
        if (!reply->ok())
            throw Error(fmt::format("{}: status {}, {}", action, reply->status, reply->fault));
        return Value::parse(reply->body);
    }

    Params account;
    std::string token;
    Value info; // what came with the sign-in

private:
    CurlHttp http_{12};
    Owner owner_;
    int port_;
    int calls_ = 0;
};

}
