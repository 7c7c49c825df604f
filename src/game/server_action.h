#pragma once

#include "game/game.h"

namespace vq
{

// For an action that takes no parameters, or whose answer isn't read.
struct NoAnswer {
    static void fields(auto&) {}
};
using NoParams = NoAnswer;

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
        // Gives the answer.
        virtual const void* done() const = 0;
        // False when the action has nothing of its own to say to that.
        virtual bool refused(const ServerReply& reply) const = 0;
    };
    struct Manners {
        const char* loads;
        bool isField;
        const char* says;
        bool silent, isKept;
        bool isBooked; // it has a rule
    };
    using Begin = std::function<std::unique_ptr<Exchange>(const void* asked)>;

    ActionCore(ModuleBase& manager, std::string name, Manners manners, Begin begin);
    ~ActionCore();

    // Of an answer that is a map or a list, what any reply may bring is no entry.
    static Value withoutCommonFields(Value info);

    // `over` gets the answer, or null after a refusal.
    void send(const void* asked, Owner* owner = nullptr, std::function<void(const void*)> over = {}) const;

private:
    struct Request;

    void post(const std::shared_ptr<Request>& request) const;
    void apply(Request& request, const ServerReply& reply) const;
    void book(Request& request, const ServerReply& reply) const;
    void finish(const std::shared_ptr<Request>& request, const ServerReply& reply) const;

    ModuleBase& manager_;
    std::string name_;
    Manners manners_;
    Begin begin_;
    mutable std::weak_ptr<Request> last_;
};

// One thing the player can ask of the server. Its manager's header names it, the constructor says what it does:
//
//     const ServerAction<ItemAmount, Gained> openBox;
//
//     openBox(*this, "ItemAction.openbag",
//             {.rule = [](Ledger& me, auto& box, auto& got) { vq::openBox(me, box, got); },
//              .done = [this](auto&, auto& got) { showGained(game, got); }})
//
//     items.openBox({"PARCEL1", 3}); // from a view
//     items.openBox({"PARCEL1", 3}, *this, [this](const Gained&) { thank(); });
//
// A success runs the rule, then what any reply may bring (`money`, `stamina`, ...), then `done`, all of it whether or
// not the view that asked is still there. If the rule throws, or gets an answer in which anything is wrong, the session
// ends; without a rule such an answer is like a refusal. That changes nothing. A request that is still on its way isn't
// sent a second time.
template <class Asked, class Answer = NoAnswer>
class ServerAction final : public ActionCore
{
public:
    struct How {
        // The block of a kept record: the answer is all of it, and is taken over before the rule. If the record has
        // changed since it was asked for, it is asked for again.
        const char* loads = nullptr;
        // Adds to the record what the server tells elsewhere.
        std::function<void(Value& told)> completes;
        // The answer holds that record in a field of its name.
        bool isField = false;
        // What a success changes. The server has called the same rule.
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
    };

    ServerAction(ModuleBase& manager, std::string name, How how = {})
        : ActionCore(manager, std::move(name), {how.loads, how.isField, how.says, how.silent, how.isKept, bool(how.rule)},
                     [how](const void* asked) {
                         return std::unique_ptr<Exchange>(new Typed(how, *static_cast<const Asked*>(asked)));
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
    struct Typed final : Exchange {
        Typed(const How& its, const Asked& what) : how(its), asked(what) {}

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
        }
        const void* done() const override
        {
            if (how.done)
                how.done(asked, answer);
            return &answer;
        }
        bool refused(const ServerReply& reply) const override
        {
            if (how.refused)
                how.refused(asked, reply);
            return bool(how.refused);
        }

        void take(const Value& told, std::string_view action)
        {
            answer = how.rule ? readBooked<Answer>(told, action) : readWire<Answer>(told, action);
        }

        const How& how;
        Asked asked;
        Answer answer{};
    };
};

}
