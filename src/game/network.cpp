#include "game/network.h"

#include "core/log.h"
#include "core/parsing.h"
#include "game/game.h"
#include "game/lang_manager.h"
#include "game/purchases.h"
#include "session/rules/actions.h"

namespace vq
{

namespace
{

constexpr double endOfTime = 1e11; // seconds; a clock that says more is broken
constexpr const char* loginAction = "login";
constexpr const char* reportAction = action::reportFault.name;
constexpr int mostRefusals = 5; // then extra data is dropped: it may itself be why requests are refused
constexpr const char* versionField = "act_unique_version";

// A request on the device.
struct KeptRequest {
    std::string player, action;
    std::map<std::string, std::string> form;

    const std::string& version() const { return form.at(versionField); }

    static void fields(auto& f)
    {
        f("player", &KeptRequest::player);
        f("action", &KeptRequest::action);
        f("form", &KeptRequest::form);
    }
};

// All that the device keeps, in the order in which they were sent.
using KeptRequests = std::vector<KeptRequest>;
constexpr const char* keptPlace = "KEPT_REQUEST";

KeptRequests keptOn(const LocalData& local)
{
    const Value stored = local.getData(keptPlace);
    KeptRequests kept;
    const auto add = [&](const Value& request) {
        guard("kept request", [&] {
            kept.push_back(readRecord<KeptRequest>(request));
            if (!kept.back().form.contains(versionField))
                kept.pop_back();
        });
    };
    if (stored.is_array())
        std::ranges::for_each(stored, add);
    else if (stored.is_object() && !stored.empty())
        add(stored); // older versions had room for one
    return kept;
}

void keep(LocalData& local, KeptRequest request)
{
    KeptRequests kept = keptOn(local);
    if (std::ranges::count(kept, request.version(), &KeptRequest::version) > 0)
        return;
    kept.push_back(std::move(request));
    local.writeData(keptPlace, writeRecord(kept));
}

void forget(LocalData& local, const std::string& version)
{
    KeptRequests kept = keptOn(local);
    std::erase_if(kept, [&](const KeptRequest& request) { return request.version() == version; });
    local.writeData(keptPlace, writeRecord(kept));
}

// The session is over, and what was asked has changed nothing.
bool endsSession(const std::string& msg)
{
    return msg == "err_code_2" || msg == "err_code_3" || msg == "err_code_4";
}

std::string methodOf(const std::string& action)
{
    return action == loginAction ? action::signIn.name : action;
}

// Whole numbers travel without a fraction, however they were worked out.
Value plain(Value value)
{
    constexpr double exact = 9e15;
    if (value.is_structured())
        for (Value& each : value)
            each = plain(std::move(each));
    else if (value.is_number_float() && std::abs(value.get<double>()) < exact && value == value.get<std::int64_t>())
        return value.get<std::int64_t>();
    return value;
}

std::string formText(const Value& value)
{
    if (value.is_string())
        return value.get<std::string>();
    if (value.is_boolean())
        return value.get<bool>() ? "1" : "0";
    return plain(value).dump(-1, ' ', false, Value::error_handler_t::replace);
}

double readTime(const Value& given)
{
    try {
        const auto time = readWire<double>(given);
        return time > 0 && time < endOfTime ? time : 0;
    } catch (const DataError&) {
        return 0;
    }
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
    if (!value.is_object())
        return std::nullopt;
    ServerReply reply;
    if (const auto msg = value.find("msg"); msg != value.end() && msg->is_string())
        reply.msg = *msg;
    if (auto info = value.find("info"); info != value.end() && info->is_structured()) {
        reply.tells = true;
        if (!info->empty())
            reply.info = std::move(*info);
    }
    reply.time = readTime(value.value("time", Value()));
    return reply;
}

// For the log of what a new player does: state 0 as a request is sent, 1 as it is answered.
constexpr const char* sendsRequest = "SendRequestAction";

void tellOf(const GlobalEvent& events, const std::string& action, const HttpRequest& http, int state)
{
    if (!events.hasEvent(sendsRequest))
        return;
    const auto index = http.form.find("index");
    events.dispatchEvent(
        {sendsRequest,
         {{"state", state}, {"action", action}, {"index", index == http.form.end() ? std::string() : index->second}}});
}

// While an answer is applied, the clock shows the time that it tells, so that its changes are dated right. This puts
// the clock back to the present if that time is long past: the answer had to wait for others, or is a repeated one.
void goOn(ServerTime& clock, double present, double given, double sinceAsked)
{
    constexpr double fresh = 2; // seconds: the server tells whole ones, and an answer is under way for a while
    if (given > 0 && present > given + fresh && present < given + 1 + sinceAsked)
        clock.reset(present);
}

}

// A request's life, in this order:
//
//   sendMsgToServer  writes down what is asked
//   sendInTurn       holds back what changes his records until the one before it is answered
//   start            gives it its place in the line
//   attempt          is one transfer; a failed one is followed by the next
//   receive          has the answer, or knows that none will come; one that holds a whole record moves back in the line
//   putOff           takes a request for which nobody waits out of the line, until there is a network again
//   finishInOrder    lets it wait for those that the server dealt with before it, and asks again for one that is late
//   finish           sets the clock, applies the success, then what any reply may bring, and tells the handler
//   fail             comes in place of all that when there is no answer
//
struct GameNetworkEx::Request {
    Weak<Owner> owner;
    std::string action;
    HttpRequest http;
    double asked = 0; // when it was first sent, on the device's clock
    int tellings = 0; // the network's own count by then
    Handler handler;
    SendOptions options;
    Hold loading;
    std::map<std::string, Extend> extend; // what rides along
    int failures = 0;
    int underWay = 0;       // transfers
    int chances = 0;        // how often it was sent again because another request got an answer
    bool isDoubted = false; // its answer may be lost
    bool isNews = false;    // the server has said it by itself
    Owner pause;            // before it is asked anew
    ServerReply reply;

    // False when it stays without an answer although others get theirs, so it isn't for want of a network. Then it is
    // sent like a new request, and enters the line only with its answer, so that no other answer waits for it.
    bool mayGoAgain() const { return chances < 2; }
    // Whether its answer has its turn among the others. If none comes, both sides may no longer agree: the session
    // ends.
    bool isOfSession() const { return !options.isWayIn && action != reportAction; }
    bool hasLapsed() const { return options.hasLapsed && options.hasLapsed(); }
    // Its extra data goes with the next request that is sent, unless there is a newer value.
    void leaveExtend(std::map<std::string, Extend>& toNext)
    {
        for (auto& [key, value] : std::exchange(extend, {})) {
            http.form.erase(key);
            toNext.emplace(key, std::move(value));
        }
    }
};

GameNetworkEx::GameNetworkEx(Game& game, Http& http)
    : game_(game), http_(http), times_([this](const std::string& notes) { reportTimes(notes); })
{
    changeServer(game.device.config.HTTP_SERVER_URL);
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

    isSigningIn_ |= login;
    auto request = std::make_shared<Request>();
    request->owner = owner;
    request->action = action;
    request->handler = std::move(handler);
    if (options.loading)
        request->loading = game_.loading.take();
    request->options = std::move(options);

    auto& form = request->http.form;
    for (const auto& [name, value] : params.items())
        if (!value.is_null())
            form[name] = formText(value);
    form.try_emplace(versionField, std::to_string(uniqueVersion()));
    if (request->options.isKept)
        keep(game_.device.local, {game_.user.accountId(), action, {form.begin(), form.end()}});
    if (game_.device.local.get(isQQSpace))
        form["qq_to_mb"] = game_.device.config.QQ_SPACE_HOST;
    request->http.url = url_ + (login ? "index.php?method=" : "proxy.php?method=") + methodOf(action);
    if (!login && !token_.empty())
        form["access_token"] = token_;
    // A report is welcome from anybody, so its success says nothing about what rides along.
    if (!login && action != reportAction)
        request->extend = std::exchange(extend_, {});
    for (const auto& [key, extend] : request->extend)
        if (!form.insert_or_assign(key, formText(extend.value)).second)
            report("设置扩展数据时发现已存在的key: " + key);
    enter(request);
}

void GameNetworkEx::enter(const std::shared_ptr<Request>& request)
{
    waiting_.insert(request);
    if (!request->options.inTurn)
        return start(request);
    turns_.push_back(request);
    sendInTurn();
}

void GameNetworkEx::hear(Owner& owner, double time, std::function<void()> step)
{
    askAgain(true);
    auto news = std::make_shared<Request>();
    news->owner = owner;
    news->handler = [step = std::move(step)](const ServerReply&) { step(); };
    news->reply.time = time;
    news->isNews = true;
    line_.push_back(std::move(news));
    finishInOrder();
}

void GameNetworkEx::sendInTurn()
{
    if (turns_.empty())
        return;
    const auto underWay = std::ranges::find_if(
        line_, [this](const auto& request) { return request->options.inTurn && waiting_.contains(request); });
    if (underWay != line_.end())
        return doubt(*underWay);
    const std::shared_ptr<Request> next = turns_.front();
    turns_.pop_front();
    start(next);
}

void GameNetworkEx::start(const std::shared_ptr<Request>& request)
{
    if (request->hasLapsed()) {
        request->leaveExtend(extend_);
        waiting_.erase(request);
        return sendInTurn();
    }
    const double now = game_.device.clock.now();
    if (request->asked == 0) {
        request->asked = now;
        request->tellings = tellings_;
    }
    if (request->isOfSession() && request->mayGoAgain())
        line_.push_back(request);
    if (game_.device.config.DEBUG > 0)
        printInfo("Post To Server:{}", request->http.url);
    tellOf(game_.events, request->action, request->http, 0);
    if (game_.device.config.ENABLE_NET_LOG)
        times_.sent(methodOf(request->action), game_.user.uid(), request->http.form[versionField], now);
    attempt(request);
}

// Sent past everything else: a report that gets lost isn't worth another try.
void GameNetworkEx::reportTimes(const std::string& notes)
{
    http_.send(game_,
               {.url = url_ + "proxy.php?method=" + action::noteTimes.name,
                .form = {{"access_token", token_}, {"data_json", notes}}},
               [](const HttpReply&) {});
}

void GameNetworkEx::attempt(const std::shared_ptr<Request>& request)
{
    ++request->underWay;
    if (request->hasLapsed())
        return receive(request, {}); // as if no answer came: an earlier try may have got through, or not
    // The transfer belongs to the game, so that money and extra data of a reply count even when the asker has gone.
    http_.send(game_, request->http, [this, asked = std::weak_ptr(request)](const HttpReply& answer) {
        if (const auto request = asked.lock(); request && waiting_.contains(request))
            receive(request, answer);
    });
}

void GameNetworkEx::doubt(const std::shared_ptr<Request>& request)
{
    if (!std::exchange(request->isDoubted, true))
        attemptLater(request);
}

void GameNetworkEx::attemptLater(const std::shared_ptr<Request>& request)
{
    const auto again = [this, asked = std::weak_ptr(request)] {
        if (const auto request = asked.lock(); request && waiting_.contains(request))
            attempt(request);
    };
    game_.timers.performWithDelay(game_, again, patience);
}

// Until the player has chosen, no other request waits for this one.
void GameNetworkEx::askWhetherToTry(const std::shared_ptr<Request>& request)
{
    request->loading.release();
    waiting_.erase(request);
    std::erase(line_, request);
    finishInOrder();
    const auto again = [this, request] {
        request->failures = 0;
        if (request->options.loading)
            request->loading = game_.loading.take();
        enter(request);
    };
    game_.prompts->ask("request_kept", again, [this] { game_.restart(); });
}

// Takes a request out of the line, so that it holds up no other answer, and sends it again later.
void GameNetworkEx::putOff(const std::shared_ptr<Request>& request)
{
    constexpr int longest = 6; // doublings: some three minutes
    constexpr double aMinute = 60;
    request->leaveExtend(extend_);
    waiting_.erase(request);
    std::erase(line_, request);
    request->failures = 0;
    request->isDoubted = false;
    putOff_.push_back(request);
    if (!request->mayGoAgain()) {
        if (request->options.canWait) // else it keeps its number, by which the server knows what it has done
            request->http.form[versionField] = std::to_string(uniqueVersion());
        game_.timers.performWithDelay(
            request->pause, [this, request] { goAgain(request, false); }, aMinute);
    } else if (!std::exchange(isPausing_, true)) {
        game_.timers.performWithDelay(
            silence_, [this] { askAgain(false); }, patience * (1 << std::min(silences_, longest)));
    }
    finishInOrder();
}

void GameNetworkEx::askAgain(bool isHeard)
{
    silence_.endTies();
    isPausing_ = false;
    std::vector<std::shared_ptr<Request>> all = putOff_;
    std::erase_if(all, [](const auto& request) { return !request->mayGoAgain(); });
    silences_ = isHeard ? 0 : silences_ + !all.empty();
    for (const auto& request : all)
        goAgain(request, isHeard);
}

void GameNetworkEx::hurry(const std::string& action)
{
    for (const auto& request : std::vector(putOff_))
        if (request->action == action)
            goAgain(request, false);
}

// The server may have acted on it long ago, and then it repeats the answer that was lost. So the request goes to the
// front of the line: that answer is applied before all that came later.
void GameNetworkEx::goAgain(const std::shared_ptr<Request>& request, bool isHeard)
{
    std::erase(putOff_, request);
    request->pause.endTies();
    if (!request->mayGoAgain())
        return enter(request);
    request->chances += isHeard;
    waiting_.insert(request);
    line_.insert(line_.begin(), request);
    attempt(request);
}

void GameNetworkEx::deliverKept(std::function<void()> then)
{
    const KeptRequests kept = keptOn(game_.device.local);
    const auto next = std::ranges::find(kept, game_.user.accountId(), &KeptRequest::player);
    if (next == kept.end())
        return then();
    const auto over = [this, request = *next, then](const ServerReply& reply) {
        forget(game_.device.local, request.version());
        // Without an answer it stays for the next sign-in, now as the last: else one that the server never answers
        // would hold back the others for good. The player gets into the game in any case.
        if (!reply.answered || endsSession(reply.msg)) {
            keep(game_.device.local, request);
            return then();
        }
        belated_.emplace_back(request.action, reply);
        deliverKept(then);
    };
    sendMsgToServer(game_, next->action, Value(next->form), over, {.isWayIn = true});
}

std::optional<ServerReply> GameNetworkEx::takeBelated(const std::string& action)
{
    const auto found = std::ranges::find(belated_, action, &std::pair<std::string, ServerReply>::first);
    if (found == belated_.end())
        return {};
    const ServerReply reply = std::move(found->second);
    belated_.erase(found);
    return reply;
}

void GameNetworkEx::receive(const std::shared_ptr<Request>& request, const HttpReply& answer)
{
    std::optional<ServerReply> reply = answer.ok() ? readReply(answer.body) : std::nullopt;
    // For a free request any text will do. But one that begins like JSON is half an answer, and may have held news.
    if (!reply && answer.ok() && request->options.isFree && !answer.body.starts_with('{'))
        reply.emplace();
    // A request whose answer was late is under way twice. If both transfers fail, as when the phone changes its
    // network, that counts as one failure.
    if (--request->underWay > 0 && !reply)
        return;
    if (!reply) {
        ++request->failures;
        printInfo("retry: {} {} (status {}, {})", request->action, request->failures, answer.status,
                  answer.ok() ? "no JSON" : answer.fault);
        const bool isCutOff = answer.end == HttpReply::End::failed && request->failures > 1;
        if (request->failures < tries)
            return isCutOff ? attemptLater(request) : attempt(request);
        if (request->options.isKept && !told_)
            return askWhetherToTry(request);
        if (request->options.canWait || request->options.isFree)
            return putOff(request);
    } else {
        askAgain(true);
    }
    waiting_.erase(request);
    request->reply =
        reply.value_or(ServerReply{.msg = answer.status == 0 ? "err_code_12" : "err_code_2", .answered = false});
    if (reply)
        tellOf(game_.events, request->action, request->http, 1);
    if (reply && game_.device.config.ENABLE_NET_LOG)
        times_.received(methodOf(request->action), game_.user.uid(), request->http.form[versionField],
                        game_.device.clock.now());
    if (!request->isOfSession())
        return finish(*request);
    if (std::ranges::find(line_, request) == line_.end())
        line_.push_back(request);
    // The server repeats an answer that it gave earlier than those to other requests in the line.
    const bool isOld = request->chances > 0 && std::ranges::any_of(line_, [&](const auto& each) {
                           return each->reply.time > request->reply.time;
                       });
    // A whole record may hold what any request that was sent until now has changed, so it moves behind them. It needn't
    // wait for other whole records, which change nothing.
    if (!isOld && (request->options.isRecord || request->chances > 0)) {
        const auto place = std::ranges::find(line_, request);
        const auto isRecord = [](const auto& each) { return each->options.isRecord; };
        const auto last = std::find_if_not(line_.rbegin(), std::reverse_iterator(place + 1), isRecord);
        std::rotate(place, place + 1, last.base());
    }
    finishInOrder();
}

void GameNetworkEx::finishInOrder()
{
    const auto isOpen = [this](const auto& request) { return waiting_.contains(request); };
    // The server tells whole seconds. Answers of the same second are applied in the order of their requests.
    const auto moment = [](const auto& request) { return request->reply.time; };
    for (;;) {
        const auto open = std::ranges::find_if(line_, isOpen);
        const auto next = std::ranges::min_element(line_.begin(), open, {}, moment);
        if (next == open)
            break;
        const std::shared_ptr<Request> request = *next;
        line_.erase(next);
        if (request->isNews) {
            if (request->owner)
                guard("news", [&] { request->handler(request->reply); });
            continue;
        }
        const double present = game_.serverTime.now();
        // Whoever asks after that gets no older answer, unless the server's clock has gone back.
        if (const double time = request->reply.time; time > toldUpTo_ || (time > 0 && request->tellings == tellings_))
            toldUpTo_ = time, ++tellings_;
        guard("reply", [&] { finish(*request); });
        goOn(game_.serverTime, present, request->reply.time, game_.device.clock.now() - request->asked);
    }
    // What is left begins with an unanswered request. Where a later one has its answer, there is a network, so the
    // earlier answers may be lost: they are asked for again.
    const auto last = std::find_if_not(line_.rbegin(), line_.rend(), isOpen).base();
    for (const auto& request : std::ranges::subrange(line_.begin(), last))
        if (isOpen(request))
            doubt(request);
    sendInTurn();
}

// The request is over. Its handler and mask go with this call.
void GameNetworkEx::finish(Request& request)
{
    const ServerReply& reply = request.reply;
    request.loading.release();
    if (!reply.answered)
        return fail(request);
    if (request.options.isKept && !endsSession(reply.msg))
        forget(game_.device.local, request.http.form[versionField]);
    if (reply.time > 0)
        game_.serverTime.reset(reply.time);
    const auto& apply = request.options.apply;
    const bool mayHaveDone = reply.success() || reply.msg.empty();
    if (mayHaveDone && apply && request.owner && !guard("success", [&] { apply(reply); }))
        return endSession("err_code_2");
    applyBlocks(reply);
    for (auto& [key, extend] : request.extend)
        if (!reply.success() && ++extend.refusals < mostRefusals)
            extend_.emplace(key, std::move(extend)); // the server keeps nothing of a request that it refuses
        else if (extend.done)
            guard("extra data", [&] { extend.done(reply.success()); });
    if (!request.options.isWayIn) {
        if (reply.msg == "err_code_2" || reply.msg == "err_code_4")
            return endSession(reply.msg);
        if (reply.msg == "err_code_3" && request.action != reportAction) {
            // A new sign-in ends the session before it, and a note of that one may still be on its way.
            if (isSigningIn_ || request.http.form.at("access_token") != token_)
                return;
            printInfo("the session is over: the game starts anew");
            // Another device has signed in, as a rule. If both came back by themselves, each would put the other out
            // for ever.
            game_.device.settings.lastLoginType = std::nullopt;
            game_.device.settings.saveSetting();
            return game_.restart(reply.msg);
        }
    }
    if (reply.msg.empty())
        request.reply.msg = "err_code_2"; // so that whoever waits is told something
    if (request.owner && !guard("reply", [&] { request.handler(reply); }))
        game_.prompts->showMsg("err_code_2");
}

void GameNetworkEx::fail(Request& request)
{
    request.leaveExtend(extend_);
    if (request.options.isWayIn && request.owner)
        guard("failed request", [&] { request.handler(request.reply); });
    // Nobody knows whether the server has done what it was asked. Only a new sign-in brings both sides together again.
    if (request.isOfSession())
        endSession(request.reply.msg);
}

void GameNetworkEx::applyBlocks(const ServerReply& reply)
{
    for (const auto& [name, block] : reply.info.items())
        if (const auto handlers = blocks_.find(name); handlers != blocks_.end())
            handlers->second.raise(block);
}

// One box is enough, however many requests were on their way.
void GameNetworkEx::endSession(const std::string& why)
{
    if (std::exchange(told_, true))
        return;
    const bool hasPaid = game_.device.purchases->isRedeeming();
    game_.prompts->tell(hasPaid ? tr(why) + "<br/>" + tr("purchase_kept") : why, [this] { game_.restart(); });
}

void GameNetworkEx::sendErrorMsgToServer(const std::string& text, int level)
{
    const auto& version = game_.device.config.VERSION;
    const std::string& uid = game_.user.uid();
    const FaultReport fault{.error_msg = fmt::format("\n{:-<40}{}\n{:=<40}", "", text, ""),
                            .version = fmt::to_string(version.bigVersion) + version.updVersion,
                            .uid = uid.empty() ? std::nullopt : std::optional(uid),
                            .error_level = level};
    sendMsgToServer(game_, reportAction, writeRecord(fault), [](const ServerReply&) {}, {.loading = false});
}

}
