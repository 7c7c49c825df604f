#pragma once

#include "bag/rules/items.h"
#include "core/tables.h"
#include "lord/rules/lord.h"
#include "server/engine/params.h"
#include "server/engine/records.h"
#include "session/rules/socket_stp.h"

namespace vq::server
{

class Accounts;
class World;

// Ends a call without a trace; the player is shown the text of this key.
struct Refusal {
    std::string msg;
};

// What every player may be told when a request makes no sense. Honest clients never see it.
inline constexpr auto badRequest = "msg_code_1";

// One player's request, or a job that fell due for him, on its way through a handler. All that a handler changes is
// kept when it returns, and nothing of it when it refuses or fails.
class Call
{
public:
    Call(World& world, std::string uid, Value params, std::int64_t now);

    // What came with the request, as a record whose wrong or missing members refuse it.
    template <record::Record T>
    T read() const
    {
        try {
            return readParams<T>(params_);
        } catch (const DataError& error) {
            refuseData(error);
        }
    }

    [[noreturn]] void refuse(std::string_view msg) const { throw Refusal{std::string(msg)}; }
    void require(bool holds, std::string_view msg = badRequest) const
    {
        if (!holds)
            refuse(msg);
    }

    // Adds to the reply's `info`.
    void answer(const Value& info) { info_.update(info); }

    // Server time in seconds.
    std::int64_t now() const { return now_; }
    const std::string& uid() const { return uid_; }

    // A record of the player's own, of somebody else's, or of the world that all share.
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

    // Everybody in the world, those whom nobody plays included.
    std::vector<Lord> lords();

    template <class Row>
    const Table<Row>& table()
    {
        return tables().template get<Row>();
    }

    // Takes a price so many times, or refuses with what is short. Gives a reward so many times; a piece of equipment
    // gets a key of its own.
    void pay(const Items& price, std::int64_t times = 1);
    void grant(const Items& reward, std::int64_t times = 1);
    std::int64_t count(const std::string& id);
    // Chance: a number below this one.
    static std::size_t roll(std::size_t sides);

    // Sends a message over the broadcast socket, once the call has succeeded and if the player is there.
    void push(const std::string& uid, SOCKET_STP type, Value info);

    // Runs a job for this player after some seconds, even if the server restarts in between. A job can't be taken back:
    // it looks for itself whether there is still something to do.
    void later(std::int64_t seconds, std::string_view job, const Value& params = Value::object());

    // Notes what the player did ("build", "B7"), and counts what he has done since some time.
    void note(std::string_view deed, std::string_view what, std::int64_t times = 1);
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
        Value message;
    };

    [[noreturn]] void refuseData(const DataError& error) const;
    Records& records(const std::string& owner);
    Tables& tables();
    bool inPurse(const std::string& id);
    void change(const std::string& id, std::int64_t difference);
    void save();

    World& world_;
    std::string uid_;
    Value params_;
    std::int64_t now_;
    Value info_ = Value::object();
    std::map<std::string, Records> records_;
    std::vector<Push> pushes_;
    std::int64_t passing_ = 0;
    bool entered_ = false; // everything is in the reply already
};

}
