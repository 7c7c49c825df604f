#pragma once

#include "core/clock.h"
#include "core/owner.h"
#include "session/rules/ledger.h"

namespace vq
{

// The client's own books: all records that the server keeps too. Managers own them and rules change them.
//
// As a Ledger this is the records as they are now, for views and red dots to read with the functions of the rules:
// `canAfford(game.books, price)`. Whatever changes them goes through change().
class Books final : public Ledger
{
public:
    using Rule = FunctionRef<void(Ledger& me)>;

    Books(Tables& tables, const ServerTime& time);
    ~Books() override;

    // Runs a rule for what needs no request: a push, a countdown's end, a change that is shown before it is answered.
    // It works on copies. When it has come through, all records take their new state, and only then observers hear of
    // what differs. A rule that throws changes nothing.
    void change(Rule rule);

    // Where a record comes from: its block of the basic information, all of that, or an action of its own.
    enum class Source { ownBlock, allOfIt, later };

    template <class T>
    void keep(Owner& owner, T& record, Source source)
    {
        static constexpr Type type{
            &typeid(T), [](const void* it) { return own(new T(*static_cast<const T*>(it))); },
            [](const Value& value, record::LeftOut& leftOut) {
                AnyRecord fresh = own(new T());
                record::read(*static_cast<T*>(fresh.get()), value,
                             {.name = T::block, .fromWire = true, .leftOut = &leftOut});
                return fresh;
            },
            [](const void* it, WrittenFor reader) { return writeRecord(*static_cast<const T*>(it), reader); },
            [](void* it, const void* fresh, bool isReload, record::News& news) {
                record::settle(*static_cast<T*>(it), *static_cast<const T*>(fresh), isReload, news);
            }};
        keep(T::block, {owner, &record, &type, source});
    }

    // A request whose answer is a whole record.
    struct Loader {
        std::string action;
        Value params;
    };
    // Takes over a record as the server tells it. A member stays as it was if the client has added it, or if what the
    // server tells for it makes no sense.
    void load(std::string_view block, const Value& value, Loader from = {});
    // How often rules have changed a record. If that differs from when the record was asked for, the answer may be out
    // of date: two requests that are under way at once can reach the server in either order.
    int changesOf(std::string_view block) const;
    // All that come with the basic information. One that can't be read is reported, and costs only itself.
    void loadBlocks(const Value& basicInfo);

    // Every field in which the records differ from what the server says now, a line each, and every record that it
    // tells and rules or views have used although no manager keeps it. `ask` gives the `info` of an answer.
    std::vector<std::string> audit(FunctionRef<Value(const Loader&)> ask) const;

    Tables& tables() override { return tables_; }
    std::int64_t now() const override { return static_cast<std::int64_t>(time_.now()); }
    bool decides() const override { return false; }

private:
    class Draft;

    // All that depends on a record's type. It is compiled where the record is kept, and nowhere else.
    struct Type {
        const std::type_info* its;
        AnyRecord (*copy)(const void* record);
        AnyRecord (*read)(const Value& value, record::LeftOut& leftOut);
        Value (*write)(const void* record, WrittenFor reader);
        void (*settle)(void* record, const void* fresh, bool isReload, record::News& news);
    };
    struct Kept {
        Weak<Owner> owner;
        void* record;
        const Type* type;
        Source source;
        Loader loader;
        int changes = 0;
    };

    void keep(std::string_view block, Kept kept);
    static AnyRecord read(const Kept& kept, const Value& value);
    Kept* find(std::string_view block);
    Opened open(std::string_view block, AnyRecord (*blank)()) override;

    Tables& tables_;
    const ServerTime& time_;
    std::map<std::string_view, Kept> kept_;
    std::map<std::string_view, AnyRecord> blanks_; // of records that nobody keeps
};

}
