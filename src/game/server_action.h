#pragma once

#include "game/game.h"
#include "session/rules/agreed.h"

namespace vq
{

// All of a ServerAction that needs no types.
class ActionCore
{
public:
    ActionCore(const ActionCore&) = delete;

    // Whether a request is on its way.
    bool waiting() const { return !last_.expired(); }

protected:
    // One request and its answer.
    struct Exchange {
        virtual ~Exchange() = default;
        virtual Value params() const = 0;
        virtual void complete(Value& told) const = 0;
        virtual void read(const Value& info, std::string_view action) = 0;
        virtual void rule(Ledger& me) const = 0;
        virtual bool hasLapsed() const = 0;
        virtual void done() const = 0;
        virtual const void* reply() const = 0;
        // False when the action has no `refused` of its own.
        virtual bool refused(const ServerReply& reply) const = 0;
    };
    struct Manners {
        const char* loads;
        bool isField;
        const char* lasts; // see AgreedRecord
        const char* says;
        bool silent, isKept;
        bool mustTell; // it only looks, so an answer without `info` is no answer
        bool inTurn;   // it changes something, or takes over what it tells
        bool isBooked; // it may pay or give something
        bool isView;
    };
    using Begin = std::function<std::unique_ptr<Exchange>(const void* asked)>;

    ActionCore(ModuleBase& manager, std::string name, Manners manners, Begin begin);
    ~ActionCore();

    // What any reply may bring is no part of the answer.
    static Value withoutCommonFields(Value info);

    // `over` gets the answer, or null after a refusal.
    void send(const void* asked, Owner* owner = nullptr, std::function<void(const void*)> over = {}) const;

private:
    struct Request;

    void post(const std::shared_ptr<Request>& request) const;
    void apply(Request& request, const ServerReply& reply) const;
    void book(Request& request, const ServerReply& reply) const;
    bool tellsRecord(const Value& told) const;
    void finish(const std::shared_ptr<Request>& request, const ServerReply& reply) const;

    ModuleBase& manager_;
    std::string name_;
    Manners manners_;
    Begin begin_;
    mutable std::weak_ptr<Request> last_;
};

// One thing the player can ask of the server, as it is agreed. A Request below names it in its type; here it is given.
//
// A success runs the manager's own rule and the agreed one, then what any reply may bring (`money`, `stamina`, ...),
// then `done`, all of it whether or not the view that asked is still there. If a rule throws, or anything is wrong in
// the answer that it takes, the session ends. Where there is no rule, or the action only looks (AgreedView), an answer
// that makes no sense or has no `info` counts as a refusal, and changes nothing. An exception is a record that never
// becomes empty (`lasts` in AgreedRecord): if nothing is told of it, it stays as it was, and that is a success. A
// request that is still on its way isn't sent a second time.
//
// A whole record in an answer is taken over before the rules. If the client has changed its own since the request was
// sent, the answer is dropped and the record is asked for again.
template <class Asked, class Answer = NoAnswer>
class ServerAction : public ActionCore
{
public:
    struct How {
        // Adds to a whole record what the server tells elsewhere.
        std::function<void(Value& told)> completes;
        // Runs before the agreed rule. It changes what only the client keeps, or what that rule needs.
        std::function<void(Ledger& me, const Asked&, const Answer&)> rule;
        // What follows: events, popups, other requests.
        std::function<void(const Asked&, const Answer&)> done;
        // The key of a message that tells the player that it went well.
        const char* says = nullptr;
        // In place of showRefusal.
        std::function<void(const Asked&, const ServerReply&)> refused;
        // The player isn't kept waiting behind the mask, nor told of a refusal.
        bool silent = false;
        // It must arrive, even after the next sign-in; see SendOptions.
        bool isKept = false;
        // Whether it would by now do something else than what was asked; see there, too.
        std::function<bool(const Asked&)> hasLapsed;
    };

    ServerAction(ModuleBase& manager, Agreed<Asked, Answer> action, How how = {})
        : ActionCore(manager, action.name,
                     {.loads = action.record,
                      .isField = action.isField,
                      .lasts = action.lasts,
                      .says = how.says,
                      .silent = how.silent,
                      .isKept = how.isKept,
                      .mustTell = action.isView && !action.lasts && (action.record || !std::same_as<Answer, NoAnswer>),
                      .inTurn = !action.record && (!action.isView || hasRule(how, action)),
                      .isBooked = hasRule(how, action) && !action.isView,
                      .isView = action.isView},
                     [how, action](const void* asked) {
                         return std::unique_ptr<Exchange>(new Typed(how, action, *static_cast<const Asked*>(asked)));
                     })
    {
    }

    void operator()(const Asked& asked = {}) const { send(&asked); }
    // `then` follows a success and `otherwise` a refusal, unless their owner has gone.
    void operator()(const Asked& asked, Owner& owner, std::function<void(const Answer&)> then,
                    std::function<void()> otherwise = {}) const
    {
        send(&asked, &owner, [then = std::move(then), otherwise = std::move(otherwise)](const void* answer) {
            if (answer && then)
                then(*static_cast<const Answer*>(answer));
            else if (!answer && otherwise)
                otherwise();
        });
    }

private:
    static bool hasRule(const How& how, const Agreed<Asked, Answer>& action) { return how.rule || action.hasRule(); }

    struct Typed final : Exchange {
        Typed(const How& its, const Agreed<Asked, Answer>& on, const Asked& what) : how(its), agreed(on), asked(what) {}

        Value params() const override { return writeRecord(asked); }
        void read(const Value& info, std::string_view action) override
        {
            if constexpr (record::Map<Answer> || record::IsVector<Answer>::value || std::same_as<Answer, Value>)
                take(withoutCommonFields(info), action);
            else if constexpr (!std::same_as<Answer, NoAnswer>)
                take(info, action);
        }
        void complete(Value& told) const override
        {
            if (how.completes)
                how.completes(told);
        }
        void rule(Ledger& me) const override
        {
            if (how.rule)
                how.rule(me, asked, answer);
            agreed.follow(me, asked, answer);
        }
        bool hasLapsed() const override { return how.hasLapsed && how.hasLapsed(asked); }
        void done() const override
        {
            if (how.done)
                how.done(asked, answer);
        }
        const void* reply() const override { return &answer; }
        bool refused(const ServerReply& reply) const override
        {
            if (how.refused)
                how.refused(asked, reply);
            return bool(how.refused);
        }

        void take(const Value& told, std::string_view action)
        {
            const bool isBooked = (how.rule || agreed.booksAnswer()) && !agreed.isView;
            answer = isBooked ? readBooked<Answer>(told, action) : readWire<Answer>(told, action);
        }

        const How& how;
        const Agreed<Asked, Answer>& agreed;
        Asked asked;
        Answer answer{};
    };
};

// How a manager asks for an action of its feature's rules/actions.h. Its header lists what it can do, and its
// constructor says what follows:
//
//     const Request<action::sellItem> sellItem;
//     const Request<action::buyItems> buyItems{*this, {.says = "word_PS"}};
//
//     sellItem(*this, {.done = [this](auto& sale, auto&) { showProceeds({{sale.item_id, sale.item_num}}); }})
//
//     items.sellItem({"PARCEL1", 3}); // from a view
//     items.openBox({"PARCEL1", 3}, *this, [this](const Gained&) { thank(); });
template <const auto& action>
class Request final : public ServerAction<typename std::remove_cvref_t<decltype(action)>::Asked,
                                          typename std::remove_cvref_t<decltype(action)>::Answer>
{
    using Base = ServerAction<typename std::remove_cvref_t<decltype(action)>::Asked,
                              typename std::remove_cvref_t<decltype(action)>::Answer>;

public:
    explicit Request(ModuleBase& manager, typename Base::How how = {}) : Base(manager, action, std::move(how)) {}
};

}
