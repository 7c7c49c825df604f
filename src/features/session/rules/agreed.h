#pragma once

#include "session/rules/ledger.h"
#include "session/rules/socket_stp.h"

namespace vq
{

// For an action that takes no parameters, or of whose answer the client reads nothing.
struct NoAnswer {
    static void fields(auto&) {}
};
using NoParams = NoAnswer;

// One thing that a client asks of a server, as both sides have agreed on it: its name, the question, the answer, and
// what a success changes where both keep the same records. Each stands once, in its feature's rules/actions.h:
//
//     namespace vq::action
//     {
//     inline constexpr Agreed<SellItem> sellItem{"ItemAction.sellItem", sell};
//     inline constexpr Agreed<ItemAmount, Gained> openBox{"ItemAction.openbag", vq::openBox};
//     }
//
//     const Request<action::sellItem> sellItem{*this}; // how a manager asks for it: game/server_action.h
//     actions.on(action::sellItem);                    // how the server grants it: server/engine/actions.h
//
// What any reply may bring (`money`, `task`, ...) is in no answer. What the client doesn't look at is marked `unread`.
template <class Question, class Reply = NoAnswer>
struct Agreed {
    using Asked = Question;
    using Answer = Reply;

    constexpr Agreed(const char* its) : name(its) {}
    // A rule may need what the server has answered, or give that answer by itself.
    constexpr Agreed(const char* its, void (*rule)(Ledger& me)) : name(its), plain_(rule) {}
    constexpr Agreed(const char* its, void (*rule)(Ledger& me, const Asked&)) : name(its), asked_(rule) {}
    constexpr Agreed(const char* its, void (*rule)(Ledger& me, const Asked&, const Answer&)) : name(its), told_(rule) {}
    constexpr Agreed(const char* its, Answer (*rule)(Ledger& me, const Asked&)) : name(its), gives_(rule) {}

    const char* name;
    // The block of a kept record, where the answer is all of it; see AgreedRecord.
    const char* record = nullptr;
    bool isField = false;
    const char* lasts = nullptr;
    bool isView = false; // see AgreedView

    // What a success changes.
    void follow(Ledger& me, const Asked& asked, const Answer& answer) const
    {
        if (told_)
            told_(me, asked, answer);
        else
            decide(me, asked);
    }
    // The server's part, where the rule is all there is to it.
    Answer decide(Ledger& me, const Asked& asked) const
    {
        if (gives_)
            return gives_(me, asked);
        if (asked_)
            asked_(me, asked);
        else if (plain_)
            plain_(me);
        return {};
    }
    // Whether the server needs no more than that.
    bool decidesAlone() const { return gives_ || asked_ || plain_; }
    bool hasRule() const { return told_ || decidesAlone(); }
    // Whether it takes over something that the server has answered.
    bool booksAnswer() const { return told_; }

private:
    void (*plain_)(Ledger&) = nullptr;
    void (*asked_)(Ledger&, const Asked&) = nullptr;
    void (*told_)(Ledger&, const Asked&, const Answer&) = nullptr;
    Answer (*gives_)(Ledger&, const Asked&) = nullptr;
};

// One that only looks. Nothing is paid or given for it, so an answer that makes no sense can be dropped without harm,
// even where a rule takes over what it tells. All others change something: they go out one after the other.
template <class Question, class Reply = NoAnswer>
struct AgreedView : Agreed<Question, Reply> {
    constexpr AgreedView(const char* its, void (*rule)(Ledger& me, const Question&, const Reply&) = nullptr)
        : Agreed<Question, Reply>(its, rule)
    {
        this->isView = true;
    }
};

enum RecordPlace { asInfo, inField };

// One whose answer is a whole record of the books, by itself or in a field of its name. `Reply` is what the client
// reads besides.
//
// A record can name in `lasts` what never becomes empty again: one of its fields, or "" for all of it. If that is
// missing or empty in an answer, the record stays as it was.
template <class Question, class Whole, class Reply = NoAnswer>
struct AgreedRecord : AgreedView<Question, Reply> {
    using Record = Whole;

    constexpr AgreedRecord(const char* its, RecordPlace place = asInfo) : AgreedView<Question, Reply>(its)
    {
        this->record = Whole::block;
        this->isField = place == inField;
        if constexpr (requires { Whole::lasts; })
            this->lasts = Whole::lasts;
    }
};

// A message that the server sends by itself over the broadcast socket: its type, what it tells, and where that stands.
//
//     namespace vq::push
//     {
//     inline constexpr AgreedPush<KickedOut> kickedOut{SOCKET_STP::GUILD_KICK_OUT, besideType};
//     }
//
//     call.push(uid, push::kickedOut, {uid});                             // the server
//     onPush(*this, push::kickedOut, [this](const KickedOut& who) { … }); // a manager: game/pushes.h
enum PushPlace { inInfo, besideType };

template <class What = NoAnswer>
struct AgreedPush {
    using Told = What;

    SOCKET_STP type;
    PushPlace place = inInfo;
};

}
