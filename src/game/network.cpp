#include "game/network.h"

#include "core/log.h"
#include "core/outside.h"
#include "game/game.h"
#include "game/plot_event.h"

namespace vq
{

namespace
{

constexpr const char* loginAction = "login";
constexpr const char* reportAction = "ClientAction.setClientData";

// Sent before the player is known, or about a failure itself: they never ask for his attention.
bool isExempt(const std::string& action)
{
    return action == loginAction || action == reportAction;
}

std::string formText(const Value& value)
{
    if (value.is_string())
        return value.get<std::string>();
    if (value.is_boolean())
        return value.get<bool>() ? "1" : "0";
    return value.dump();
}

// What an answer says, or nothing when it isn't one.
std::optional<ServerReply> readReply(const std::string& body)
{
    Value value;
    try {
        value = parseOutside(body);
    } catch (const DataError&) {
        return std::nullopt;
    }
    if (!value.is_object() || !value.contains("msg") || !value["msg"].is_string())
        return std::nullopt;
    ServerReply reply;
    reply.msg = value["msg"];
    if (auto info = value.find("info"); info != value.end() && info->is_object())
        reply.info = *info;
    if (auto time = value.find("time"); time != value.end() && time->is_number())
        reply.time = *time;
    return reply;
}

}

namespace
{
void leaveOut(Value& changes, const Value& newer)
{
    for (const auto& [key, value] : newer.items()) {
        const auto same = changes.find(key);
        if (same == changes.end())
            continue;
        if (same->is_object() && value.is_object())
            leaveOut(*same, value);
        else
            changes.erase(same);
    }
}
}

Value NewestChanges::take(Value changes, double time)
{
    constexpr double latest = 120; // no answer comes later than that
    std::erase_if(known_, [&](const auto& known) { return known.first < time - latest; });
    known_.emplace_back(time, changes);
    for (const auto& [when, newer] : known_)
        if (when > time)
            leaveOut(changes, newer);
    return changes;
}

struct GameNetworkEx::Request {
    Weak<Owner> owner;
    std::string action;
    HttpRequest http;
    Handler handler;
    SendOptions options;
    Hold loading;
    int failures = 0;
    std::map<std::string, Extend> extend; // what rides along
};

GameNetworkEx::GameNetworkEx(Game& game, Http& http)
    : game_(game), http_(http), url_(game.device.config.HTTP_SERVER_URL),
      times_([this](const std::string& notes) { reportTimes(notes); })
{
}

void GameNetworkEx::changeServer(const std::string& url)
{
    if (!url.empty())
        url_ = url.ends_with('/') ? url : url + "/";
}

std::uint64_t GameNetworkEx::uniqueVersion()
{
    const std::uint64_t counter = game_.device.requests++ % 10000;
    const auto seconds = static_cast<std::uint64_t>(game_.device.clock.now());
    return std::stoull(std::to_string(seconds) + std::to_string(counter));
}

void GameNetworkEx::onBlock(Owner& owner, const std::string& name, BlockHandler handler)
{
    blocks_[name].bind(owner, std::move(handler));
}

void GameNetworkEx::setExtendData(const std::string& key, Value value, std::function<void(bool)> done)
{
    extend_[key] = {std::move(value), std::move(done)};
}

void GameNetworkEx::sendMsgToServer(Owner& owner, const std::string& action, Value params, Handler handler,
                                    SendOptions options)
{
    const bool login = action == loginAction;
    if (!login && action != reportAction && !check(!token_.empty(), "CANNOT GET ACCESS_TOKEN !!! " + action))
        return;

    auto request = std::make_shared<Request>();
    request->owner = owner;
    request->action = action;
    request->handler = std::move(handler);
    request->options = options;
    if (options.loading)
        request->loading = game_.loading.take();

    auto& form = request->http.form;
    for (const auto& [name, value] : params.items())
        if (!value.is_null())
            form[name] = formText(value);
    form["act_unique_version"] = std::to_string(uniqueVersion());
    if (login) {
        request->http.url = url_ + "index.php?method=IndexAction.index";
    } else {
        request->http.url = url_ + "proxy.php?method=" + action;
        if (!token_.empty())
            form["access_token"] = token_;
        request->extend = std::exchange(extend_, {});
        for (const auto& [key, extend] : request->extend)
            form[key] = formText(extend.value);
    }
    waiting_.insert(request);
    if (game_.device.config.ENABLE_NET_LOG)
        times_.sent(action, game_.user.uid(), form["act_unique_version"], game_.device.clock.now());
    attempt(request);
}

// Sent past everything else: a report that gets lost isn't worth another try.
void GameNetworkEx::reportTimes(const std::string& notes)
{
    http_.send(game_,
               {.url = url_ + "proxy.php?method=ClientAction.setActLog",
                .form = {{"access_token", token_}, {"data_json", notes}}},
               [](const HttpReply&) {});
}

void GameNetworkEx::attempt(const std::shared_ptr<Request>& request)
{
    // The transfer belongs to the game, so that money and extra data of a reply count even when the asker has gone.
    http_.send(game_, request->http, [this, request](const HttpReply& answer) { finish(request, answer); });
}

void GameNetworkEx::finish(const std::shared_ptr<Request>& request, const HttpReply& answer)
{
    std::optional<ServerReply> reply;
    if (answer.ok())
        reply = readReply(answer.body);
    if (!reply) {
        ++request->failures;
        printInfo("retry: {} {} (status {}, {})", request->action, request->failures, answer.status,
                  answer.ok() ? "no JSON" : answer.fault);
        if (request->failures < tries)
            return attempt(request);
    }

    // From here on the request is over. Its handler and mask go with this call.
    waiting_.erase(request);
    request->loading.release();
    const bool exempt = isExempt(request->action);
    if (!reply) {
        for (auto& [key, extend] : request->extend)
            extend_.emplace(key, std::move(extend)); // a newer value of the same key stays
        if (request->options.hearFailure && request->owner)
            guard("failed request", [&] { request->handler({"", Value::object(), 0, false}); });
        if (!exempt)
            tellNoNetwork(answer.status == 0 ? "err_code_12" : "err_code_2");
        return;
    }

    told_ = false;
    if (game_.device.config.ENABLE_NET_LOG)
        times_.received(request->action, game_.user.uid(), request->http.form["act_unique_version"],
                        game_.device.clock.now());
    applyBlocks(*reply);
    for (const auto& [key, extend] : request->extend)
        if (extend.done)
            guard("extra data", [&] { extend.done(reply->success()); });
    if (reply->msg == "err_code_2" || reply->msg == "err_code_4" || (reply->msg == "err_code_3" && !exempt))
        return endSession(reply->msg);
    if (request->owner && !guard("reply", [&] { request->handler(*reply); }))
        game_.prompts->showMsg("err_code_2");
}

void GameNetworkEx::applyBlocks(const ServerReply& reply)
{
    if (reply.time > 0)
        game_.serverTime.reset(reply.time);
    for (const auto& [name, block] : reply.info.items()) {
        auto handlers = blocks_.find(name);
        if (handlers == blocks_.end())
            continue;
        if (name == "money") {
            if (reply.time > 0 && reply.time < moneyTime_)
                continue;
            moneyTime_ = reply.time;
        }
        handlers->second.raise(block, reply.time);
    }
}

void GameNetworkEx::endSession(const std::string& msg)
{
    if (msg == "err_code_3") {
        printInfo("the session is over: the game starts anew");
        game_.restart(msg);
    } else {
        game_.prompts->tell(msg, [this] { game_.restart(); });
    }
}

void GameNetworkEx::tellNoNetwork(const std::string& key)
{
    if (std::exchange(told_, true))
        return;
    game_.prompts->tell(key, [this] { game_.restart(); });
}

void GameNetworkEx::sendErrorMsgToServer(const std::string& text, int level)
{
    const Value params{
        {"world", 1},
        {"error_msg", text},
        {"error_level", level},
        {"device", 2},
        {"uid", game_.user.uid()},
        {"version", fmt::to_string(game_.device.config.VERSION.bigVersion) + game_.device.config.VERSION.updVersion}};
    sendMsgToServer(game_, reportAction, params, [](const ServerReply&) {}, {.loading = false});
}

}
