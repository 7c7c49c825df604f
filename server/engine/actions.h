#pragma once

#include "core/wire_shape.h"
#include "server/engine/call.h"
#include "session/rules/agreed.h"

#include <functional>
#include <typeindex>

namespace vq::server
{

// What the server tells features of the place where it runs: Actions::common<Premises>().
struct Premises {
    const Packs* packs = nullptr;
    int warPort = 0; // of the guild war's own door
};

// Everything the server can do, put together by the features.
class Actions
{
public:
    using Handler = std::function<void(Call&)>;

    // A request of a signed-in player. `step` takes the Call and, if it has a second parameter, the question, and
    // returns the answer. Without a step, only the agreed rule runs.
    template <class Asked, class Answer, class Step>
    void on(const Agreed<Asked, Answer>& action, Step step)
    {
        on(action.name, [step = std::move(step)](Call& call) { answer<Asked, Answer>(call, step); });
        told_[action.name] = {{"", &shapeOf<Answer>}};
    }
    template <class Asked, class Answer>
    void on(const Agreed<Asked, Answer>& action)
    {
        assert(action.decidesAlone());
        on(action, [&action](Call& call, const Asked& asked) { return action.decide(call, asked); });
    }
    // A request that asks for a whole record: the step returns it, or brings the kept one up to date and returns the
    // other fields of the answer.
    template <class Asked, class Record, class Answer, class Step>
    void on(const AgreedRecord<Asked, Record, Answer>& action, Step step)
    {
        on(action.name, [isField = action.isField, step = std::move(step)](Call& call) {
            Value record;
            if constexpr (std::same_as<decltype(take<Asked>(call, step)), Record>) {
                record = writeRecord(take<Asked>(call, step));
            } else {
                answer<Asked, Answer>(call, step);
                record = writeRecord(call.mine<Record>());
            }
            call.answer(isField ? Value{{Record::block, record}} : record);
        });
        told_[action.name] = {{action.isField ? Record::block : "", &shapeOf<Record>}, {"", &shapeOf<Answer>}};
    }
    template <class Asked, class Record>
    void on(const AgreedRecord<Asked, Record>& action)
    {
        on(action, [](Call&) {});
    }
    // A request that may come before the sign-in; the Call has no player then.
    template <class Asked, class Answer, class Step>
    void onAnybody(const Agreed<Asked, Answer>& action, Step step)
    {
        onAnybody(action.name, [step = std::move(step)](Call& call) { answer<Asked, Answer>(call, step); });
        told_[action.name] = {{"", &shapeOf<Answer>}};
    }

    void on(const std::string& action, Handler handler) { add(handlers_, action, {std::move(handler), false}); }
    void onAnybody(const std::string& action, Handler handler) { add(handlers_, action, {std::move(handler), true}); }

    // Said when all features have registered. From then on a test may replace what they have registered.
    void complete() { isComplete_ = true; }

    // A parameter that the client may send along with any request.
    void onParam(const std::string& name, Handler handler) { add(params_, name, std::move(handler)); }

    // Runs before every request of a player, for what the passing of time has changed since his last one.
    void beforeEach(Handler handler) { beforehand_.push_back(std::move(handler)); }
    // Runs after every successful request of a player, for the fields that any reply may bring.
    void afterEach(Handler handler) { afterwards_.push_back(std::move(handler)); }

    // A frame that a player sends over a feature's own socket line. His first frame opens the line and shows his token;
    // each frame is a Call of his. He has one such line at a time: a new one ends the one before. The step returns the
    // answer, or pushes it itself where something else has to follow the answer.
    template <SOCKET_STP line, class Said, class Answer, class Step>
    void on(const LineFrame<line, Said, Answer>& frame, Step step)
    {
        require(isComplete_ || !lines_[line].frames.contains(frame.type), "two steps hear one frame");
        lines_[line].frames[frame.type] = [=](Call& call) {
            using Given = decltype(take<Said>(call, step));
            if constexpr (std::is_void_v<Given>) {
                take<Said>(call, step);
            } else {
                static_assert(std::same_as<Answer, Given>, "another answer is agreed");
                call.push(call.uid(), frame, take<Said>(call, step));
            }
        };
    }
    // Runs when a player's line has ended, for whatever reason.
    void onHangUp(SOCKET_STP line, Handler handler) { lines_[line].hangUp = std::move(handler); }

    // Something that Call::later can ask for.
    void job(const std::string& name, Handler handler) { add(jobs_, name, std::move(handler)); }

    // A record of each player's that rules may open.
    template <class T>
    void keep()
    {
        const Kept its{&typeid(T), [](Call& call) -> void* { return &call.mine<T>(); }};
        require(*kept_.emplace(T::block, its).first->second.type == *its.type,
                fmt::format("two types of records are called {}", T::block));
    }
    // One that also belongs to the basic information, which the client asks for after signing in.
    template <class T>
    void block()
    {
        keep<T>();
        onEnter([](Call& call) { call.answer({{T::block, writeRecord(call.mine<T>())}}); });
        told_[""].push_back({T::block, &shapeOf<T>});
    }
    // For those parts of the basic information that have to be worked out first.
    void onEnter(Handler handler) { entering_.push_back(std::move(handler)); }

    // What the answers look like by action, for tests that say the same in another way: a part stands in the field of
    // its name or, without one, beside the others. Under "" are the blocks of the basic information.
    struct Told {
        std::string field;
        WireShape::Get shape;
    };
    const std::map<std::string, std::vector<Told>>& told() const { return told_; }

    // What is there before the first player comes.
    void newWorld(Handler handler) { founding_.push_back(std::move(handler)); }

    // What every new account begins with, and what the prepared account of a name has besides.
    void newAccount(Handler handler) { prepared_[std::string()].push_back(std::move(handler)); }
    void prepared(const std::string& name, Handler handler) { prepared_[name].push_back(std::move(handler)); }

    // One object of a type for all features, in which one of them collects what the others register with it.
    template <class T>
    std::shared_ptr<T> common()
    {
        std::shared_ptr<void>& it = common_[typeid(T)];
        return std::static_pointer_cast<T>(it ? it : it = std::make_shared<T>());
    }

private:
    friend class Call;
    friend class World;

    template <class Asked, class Step>
    static auto take(Call& call, const Step& step)
    {
        if constexpr (std::invocable<const Step&, Call&>)
            return step(call);
        else if constexpr (record::Record<Asked>)
            return step(call, call.read<Asked>());
        else
            return step(call, readRecord<Asked>(call.params()));
    }
    template <class Asked, class Answer, class Step>
    static void answer(Call& call, const Step& step)
    {
        using Given = decltype(take<Asked>(call, step));
        if constexpr (std::is_void_v<Given>) {
            static_assert(std::same_as<Answer, NoAnswer>, "the client expects an answer");
            take<Asked>(call, step);
        } else {
            static_assert(std::same_as<Answer, Given>, "another answer is agreed");
            call.answer(writeRecord(take<Asked>(call, step)));
        }
    }

    struct Entry {
        Handler handler;
        bool forAnybody = false;
    };
    // A second one of the same name would take the first one's place without a word.
    template <class Made, class... Order>
    void add(std::map<std::string, Made, Order...>& all, const std::string& name, std::type_identity_t<Made> made)
    {
        require(isComplete_ || !all.contains(name), "two features answer " + name);
        all[name] = std::move(made);
    }

    bool isComplete_ = false;

    std::map<std::string, Entry, std::less<>> handlers_;
    std::map<std::string, std::vector<Told>> told_;
    std::map<std::string, Handler> params_;
    struct Line {
        std::map<std::int64_t, Handler> frames; // by type
        Handler hangUp;
    };
    std::map<SOCKET_STP, Line> lines_; // by the type that opens them
    struct Kept {
        const std::type_info* type;
        void* (*open)(Call&);
    };
    std::map<std::string_view, Kept> kept_;
    std::vector<Handler> beforehand_, afterwards_;
    std::map<std::string, Handler, std::less<>> jobs_;
    std::map<std::type_index, std::shared_ptr<void>> common_;
    std::vector<Handler> entering_;
    std::vector<Handler> founding_;
    std::map<std::string, std::vector<Handler>> prepared_;
};

}
