#pragma once

#include "bag/rules/items.h"
#include "core/byte_record.h"
#include "lord/rules/lord.h"
#include "server/engine/params.h"
#include "server/engine/records.h"
#include "session/rules/line.h"

namespace vq::server
{

class Accounts;
class World;

// One player's request, or a job that fell due for him, on its way through a handler. All that a handler changes is
// kept when it returns, and nothing of it when it refuses or fails.
class Call final : public Ledger
{
public:
    Call(World& world, std::string uid, Value params, std::int64_t now);

    // What came with the request, as a record whose wrong or missing members refuse it.
    template <record::Record T>
    T read() const
    {
        return read<T>(params_);
    }
    // For parameters whose names have to be translated first.
    const Value& params() const { return params_; }
    template <record::Record T>
    T read(const Value& params) const
    {
        try {
            return readParams<T>(params);
        } catch (const DataError& error) {
            refuseData(error);
        }
    }

    // Adds to the reply's `info`. A list becomes all of it.
    void answer(const Value& info);
    void tell(const std::string& field, const std::string& key, const Value& value) override;
    // A refusal that carries data.
    [[noreturn]] void refuseWith(std::string_view msg, Value info);

    std::int64_t now() const override { return now_; }

    const std::string& uid() const { return uid_; }

    // A record of the player's own, of somebody else's, or of the world that all share. A call opens any record;
    // a rule, which sees only the Ledger, those that Actions has been told of.
    template <class T>
    T& mine()
    {
        return of<T>(uid_);
    }
    template <class T>
    T& of(const std::string& uid)
    {
        return records(uid).template get<T>();
    }
    template <class T>
    T& shared()
    {
        return of<T>(std::string());
    }

    // Asks a question about another player, for whom the call stands meanwhile: call.as(enemy, swordOf).
    template <class Question>
    auto as(std::string other, Question question)
    {
        return as(std::move(other), now_, std::move(question));
    }
    // The same at an earlier moment, for what he did then.
    template <class Deed>
    auto as(std::string other, std::int64_t moment, Deed deed)
    {
        struct Return {
            Call& call;
            std::string own;
            std::int64_t now;
            ~Return() { call.uid_ = std::move(own), call.now_ = now; }
        } back{*this, std::exchange(uid_, std::move(other)), std::exchange(now_, moment)};
        return deed(*this);
    }

    // Everybody in this world, those whom nobody plays included.
    std::vector<Lord> lords();

    Tables& tables() override;
    bool decides() const override { return true; }

    // Chance: a number below this one.
    static std::size_t roll(std::size_t sides);

    // Sends a message over the broadcast socket, once the call has succeeded and if the player is there.
    template <class Told>
    void push(const std::string& uid, const AgreedPush<Told>& message, const std::type_identity_t<Told>& told = {})
    {
        Value fields = writeRecord(told);
        pushFields(uid, message.type, message.place == inInfo ? Value{{"info", std::move(fields)}} : std::move(fields));
    }
    void push(const std::string& uid, SOCKET_STP type, Value info);
    // The same on a line of a feature's own.
    template <SOCKET_STP line, class Told>
    void push(const std::string& uid, const LinePush<line, Told>& message, const std::type_identity_t<Told>& told = {})
    {
        if constexpr (line == SOCKET_STP::CHAT_LOGIN)
            send(uid, line, writeJson(frameOf(message.type, told)));
        else
            sendBytes(uid, line, message.type, writeBytes(told));
    }

    // Runs a job for this player after some seconds, even if the server restarts in between. A job can't be taken back:
    // it looks for itself whether there is still something to do.
    void later(std::int64_t seconds, std::string_view job, const Value& params = Value::object());

    // Notes what the player did ("build", "B7"), and counts what he has done since some time: with an empty `what`,
    // all deeds of the kind.
    void note(std::string_view deed, std::string_view what, std::int64_t times = 1) override;
    std::int64_t deeds(std::string_view deed, std::string_view what, std::int64_t since = 0);

    // For the sign-in: the call goes on as this player.
    Accounts& accounts();
    void become(std::string uid) { uid_ = std::move(uid); }
    // Gives him what every new account begins with, or what the prepared one of a name has besides.
    void begin(const std::string& prepared = {});
    // Puts everything that belongs to the basic information into the reply.
    void enter();

    // For tests: lets time pass when the call has succeeded. Jobs on the way run at their own moments.
    void pass(std::int64_t seconds) { passing_ = seconds, now_ += seconds; }

private:
    friend class World;

    struct Push {
        std::string uid;
        SOCKET_STP line;
        std::string message;
    };

    void pushFields(const std::string& uid, SOCKET_STP type, Value fields);
    void sendBytes(const std::string& uid, SOCKET_STP line, std::uint8_t type, const std::string& told);
    void send(const std::string& uid, SOCKET_STP line, std::string message);

    [[noreturn]] void refuseData(const DataError& error) const;
    Records& records(const std::string& owner);
    Opened open(std::string_view block, AnyRecord (*blank)()) override;
    void save();

    World& world_;
    std::string uid_;
    Value params_;
    std::int64_t now_;
    Value info_ = Value::object();
    Value refusalInfo_ = Value::object();
    std::map<std::string, Records> records_;
    std::vector<Push> pushes_;
    std::int64_t passing_ = 0;
};

}
