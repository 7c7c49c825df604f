/*
 * Carries one request from the asking to the answer. `send` joins a request that is still on its
 * way or starts one with `post`, which hands the network two callbacks: `apply` takes the answer
 * into the books, `finish` tells those who asked. The two share the flags in `Request`, so `apply`
 * has to come before `finish`. `last_` holds the request only weakly; the callbacks keep it alive.
 */
#include "game/server_action.h"

#include "game/price_check.h"

namespace vq
{

namespace
{

// Where the reply tells a currency's balance, that is applied after the rule, so what the rule has changed is undone
// here. Only costs are compared: a gain may have been given before the answer.
void leaveToReply(Ledger& me, const User& user, const Value& money, const std::string& action)
{
    // With 100 before, 70 after the rule and 65 told by the server, the report says that the rule
    // takes 30 and the server 35, and the purse goes back to 100.
    auto& purse = me.mine<ActorInfo>().user_info.score;
    for (const auto& [id, any] : money.items()) {
        const std::int64_t *before = user.actorInfo.user_info.score.find(id), left = purse.get(id);
        if (const auto told = readField(money, id, left); onOtherPrice && before && left < *before && told != left)
            onOtherPrice(
                fmt::format("{}: the rule takes {} {}, the server {}", action, *before - left, id, *before - told));
        // A currency that had no entry before must have none afterwards, not one of zero.
        if (before)
            purse.set(id, *before);
        else
            purse.remove(id);
    }
}

}

struct ActionCore::Request {
    std::unique_ptr<Exchange> exchange;
    Value params;
    // Only tells who is bound already; the answer itself goes through `over`.
    std::vector<Weak<Owner>> askers;
    Signal<const void*> over;
    int changes = 0; // of the record that it loads, when it was sent
    bool isOvertaken = false;
    bool isSpoilt = false; // it has gone well, but nobody understands the answer
    bool isEmpty = false;  // it has gone well, and nothing was told of a record that lasts
};

ActionCore::ActionCore(ModuleBase& manager, std::string name, Manners manners, Begin begin)
    : manager_(manager), name_(std::move(name)), manners_(manners), begin_(std::move(begin))
{
}

ActionCore::~ActionCore() = default;

Value ActionCore::withoutCommonFields(Value info)
{
    if (info.is_object())
        for (const char* field : GameNetworkEx::stateFields)
            info.erase(field);
    return info;
}

void ActionCore::send(const void* asked, Owner* owner, std::function<void(const void*)> over) const
{
    std::unique_ptr<Exchange> exchange = begin_(asked);
    // Taken before `exchange` is moved away, and needed for the comparison with the request under
    // way.
    Value params = exchange->params();
    // Whoever asks for the same while a request is on its way gets the answer to that, and gets it once.
    std::shared_ptr<Request> request = last_.lock();
    // Asking again to sell 3 of an item joins the first request, and the new exchange is dropped;
    // asking to sell 4 is a request of its own, and `last_` then follows that one.
    const bool isNew = !request || request->params != params;
    if (isNew) {
        last_ = request = std::make_shared<Request>();
        request->exchange = std::move(exchange);
        request->params = std::move(params);
        manager_.game.stage.asksServer();
    }
    // An owner who asks twice is bound once, with its first callback. Without an owner nobody
    // hears `over`, but the exchange's rule and `done` still run.
    if (owner && std::ranges::none_of(request->askers, [&](const Weak<Owner>& asker) { return asker == owner; })) {
        request->askers.emplace_back(owner);
        request->over.bind(*owner, std::move(over));
    }
    if (isNew)
        post(request);
    else
        manager_.game.network.hurry(name_);
}

void ActionCore::post(const std::shared_ptr<Request>& request) const
{
    // Counted anew for each sending. With the old count, a request that `finish` sends again would
    // look overtaken every time.
    if (manners_.loads)
        request->changes = manager_.game.books.changesOf(manners_.loads);
    manager_.game.network.sendMsgToServer(
        manager_, name_, request->params, [this, request](const ServerReply& reply) { finish(request, reply); },
        {.loading = !manners_.silent,
         .isRecord = manners_.loads != nullptr,
         .inTurn = manners_.inTurn,
         .isKept = manners_.isKept,
         .isFree = manners_.silent && !manners_.isBooked,
         .canWait = manners_.silent && manners_.isView,
         .hasLapsed = [request] { return request->exchange->hasLapsed(); },
         .apply = [this, request](const ServerReply& reply) { apply(*request, reply); }});
}

void ActionCore::apply(Request& request, const ServerReply& reply) const
{
    // If the count was 7 at the sending and is 8 now, the answer is older than the client's
    // record. `last_` stays, so that the same question still joins this request.
    request.isOvertaken = manners_.loads && manager_.game.books.changesOf(manners_.loads) != request.changes;
    if (request.isOvertaken)
        return;
    // Cleared before the booking, so that whoever asks from now on gets a fresh request. A newer
    // one with other parameters may stand here already and must stay.
    if (last_.lock().get() == &request)
        last_.reset();
    // What throws here leaves `apply`. Below, `guard` catches it, and the answer becomes a
    // refusal.
    if (manners_.isBooked) {
        require(reply.success(), name_ + ": the server doesn't say whether it has done it");
        return book(request, reply);
    }
    request.isSpoilt = reply.success() && !guard("answer", [&] { book(request, reply); });
}

bool ActionCore::tellsRecord(const Value& told) const
{
    // Needs `lasts` to be set, which `book` checks first: a string_view can't be made from null.
    const std::string_view field = manners_.lasts;
    const Value holds = field.empty() ? withoutCommonFields(told) : readField(told, field, Value());
    return !holds.empty() && !record::isZero(holds);
}

void ActionCore::book(Request& request, const ServerReply& reply) const
{
    // An answer without `info`, read as an empty record, would say that everything has gone.
    require(reply.tells || !manners_.mustTell, "CANNOT RECEIVE DATA: " + name_);
    // Read before anything is changed, so an answer that makes no sense leaves the books as they
    // were.
    request.exchange->read(reply.info, name_);
    Books& books = manager_.game.books;
    if (manners_.loads) {
        Value told = manners_.isField ? readField(reply.info, manners_.loads, Value::object()) : reply.info;
        request.isEmpty = manners_.lasts && !tellsRecord(told);
        if (request.isEmpty && !reply.tells)
            printInfo("CANNOT RECEIVE DATA: {}", name_);
        // The rule is skipped as well, and `finish` skips `done`, but those who asked still hear a
        // success.
        if (request.isEmpty)
            return;
        request.exchange->complete(told);
        books.load(manners_.loads, told, {name_, request.params});
    }
    const Value money = reply.info.is_object() ? reply.info.value("money", Value()) : Value();
    books.change([&](Ledger& me) {
        request.exchange->rule(me);
        if (money.is_object())
            leaveToReply(me, manager_.game.user, money, name_);
    });
}

void ActionCore::finish(const std::shared_ptr<Request>& request, const ServerReply& given) const
{
    const ServerReply reply = request->isSpoilt ? ServerReply{.msg = "err_code_2", .answered = false} : given;
    // The flag is cleared for the next round. The askers stay bound in `over` and hear only the
    // later answer.
    if (std::exchange(request->isOvertaken, false))
        return post(request);
    if (last_.lock() == request)
        last_.reset();
    if (reply.success()) {
        if (manners_.says)
            manager_.game.prompts->showMsg(manners_.says);
        if (!request->isEmpty)
            request->exchange->done();
        return request->over.raise(request->exchange->reply());
    }
    // The exchange's own `refused` is tried first, so it runs for a silent action too.
    if (!request->exchange->refused(reply) && !manners_.silent)
        showRefusal(manager_.game, reply.msg);
    request->over.raise(nullptr);
}

}
