#pragma once

#include "core/tables.h"

#include <memory>
#include <typeinfo>

namespace vq
{

// Items, currencies or both, by id: a price, a reward, what a box holds.
using Items = std::map<std::string, std::int64_t>;

// The most of anything that a player can hold, far from where numbers end.
inline constexpr std::int64_t mostOfAnything = 1'000'000'000'000;

// What every player may be told when a request makes no sense. Honest clients never see it.
inline constexpr auto badRequest = "msg_code_1";

// Ends a rule. Nothing that it has changed is kept, and the player is shown the text of this key.
struct Refusal final : std::exception {
    explicit Refusal(std::string key) : msg(std::move(key)) {}
    const char* what() const noexcept override { return msg.c_str(); }

    std::string msg;
};

// One player's records, as a rule sees them. A rule is a plain function that says what an action changes:
//
//     void heal(Ledger& me, const Heal& order)
//     {
//         Ward& ward = me.need(me.mine<Hospital>().wards.find(order.kind));
//         me.require(order.num <= ward.wounded, "heal_too_many");
//         me.pay(me.table<Soldier>().at(order.kind).heal_cost, order.num);
//         ward.wounded = ward.wounded - order.num;
//     }
//
// The server runs it to decide, and the client runs it again when it hears of the success. Either all that it changes
// is kept or nothing.
class Ledger
{
public:
    // A record that names its `block`, to be changed in place. The server has to know it (Actions::block or keep). On
    // the client, one that no manager keeps is blank, and forgotten afterwards.
    template <class T>
    T& mine()
    {
        return *static_cast<T*>(openAs(typeid(T), T::block, [] { return own(new T()); }));
    }

    template <class Row>
    const Table<Row>& table()
    {
        return tables().template get<Row>();
    }
    virtual Tables& tables() = 0;

    // Server time in seconds; on the client, that of the reply.
    virtual std::int64_t now() const = 0;

    // Takes a price so many times, or refuses with what is short. Gives a reward so many times. Both know currencies,
    // items, stamina, experience, heroes, equipment: all that has a row in holdings.cpp.
    void pay(const Items& price, std::int64_t times = 1);
    void grant(const Items& reward, std::int64_t times = 1);
    // What an answer says of a balance has the last word over what either side has worked out. Nothing told changes
    // nothing.
    void setHeld(const std::string& id, const std::optional<std::int64_t>& told);
    std::int64_t count(const std::string& id);

    // Whether this is the side that decides. The client only follows: what the server has allowed is right.
    virtual bool decides() const = 0;
    // Only the server obeys this, so the lines after it must be safe to run either way.
    void require(bool holds, std::string_view msg = badRequest) const;
    // These end the rule on both sides. A client that can't follow a success has to sign in again.
    [[noreturn]] void refuse(std::string_view msg = badRequest) const;
    template <class T>
    T& need(T* found, std::string_view msg = badRequest) const
    {
        if (!found)
            refuse(msg);
        return *found;
    }

    // These are the server's; on the client they do nothing. One notes what the player did ("drill", "S1", 12), for
    // tasks to count; the other puts an entry into a map of the reply.
    virtual void note(std::string_view /*deed*/, std::string_view /*what*/, std::int64_t /*times*/ = 1) {}
    virtual void tell(const std::string& /*field*/, const std::string& /*key*/, const Value&) {}

protected:
    // Of what type a record is, and how it ends.
    struct Kind {
        const std::type_info* type;
        void (*end)(void* record);
        void operator()(void* record) const { end(record); }
    };
    using AnyRecord = std::unique_ptr<void, Kind>;

    template <class T>
    static AnyRecord own(T* record)
    {
        return AnyRecord(record, {&typeid(T), [](void* it) { delete static_cast<T*>(it); }});
    }

    struct Opened {
        void* record;
        const std::type_info* type;
        Opened(void* its, const std::type_info* itsType) : record(its), type(itsType) {}
        explicit Opened(const AnyRecord& it) : Opened(it.get(), it.get_deleter().type) {}
    };

    virtual ~Ledger() = default;
    virtual Opened open(std::string_view block, AnyRecord (*blank)()) = 0;

private:
    // A second type with the same `block` must not be taken for the first one.
    void* openAs(const std::type_info& type, std::string_view block, AnyRecord (*blank)());
};

// One kind of thing that prices and rewards can name, and where a player keeps it.
struct Holding {
    bool (*is)(Ledger& me, const std::string& id);
    std::int64_t (*count)(Ledger& me, const std::string& id);
    void (*add)(Ledger& me, const std::string& id, std::int64_t amount); // less than 0 takes away
};
const Holding& holdingOf(Ledger& me, const std::string& id);

}
