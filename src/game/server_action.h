#pragma once

#include "core/record.h"
#include "game/game.h"

namespace vq
{

struct NoAnswer {
    static void fields(auto&) {}
};

// What a success does whose player is only told about it: saying("word_PS").
inline auto saying(std::string text)
{
    return [text = std::move(text)](Game& game, const auto&) { game.prompts->showMsg(text); };
}

// One thing the player can ask of the server, declared once in its manager:
//
//     const ServerAction<FeedHero> lvUp{*this, "HeroAction.lvUp"};
//     const ServerAction<ItemAmount, Gained> openBox{*this, "ItemAction.openbag", showGained};
//
//     items.openBox({"GIFT1", 3}); // from a view
//     items.openBox({"GIFT1", 3}, *this, [this](const Gained&) { thank(); });
//
// Money, items and all else that both sides keep have changed when the answer arrives, since their records follow the
// server. What a success does besides stands in the declaration and happens whether or not the view that asked is still
// there. A refusal is told to the player and changes nothing. Nothing is sent twice while he waits behind the mask.
template <class Asked, class Answer = NoAnswer>
class ServerAction
{
public:
    using Done = std::function<void(Game&, const Answer&)>;
    using Then = std::function<void(const Answer&)>;

    ServerAction(ModuleBase& manager, std::string name, Done done = {}, SendOptions options = {})
        : manager_(manager), name_(std::move(name)), done_(std::move(done)), options_(options)
    {
    }

    void operator()(const Asked& asked) const { send(asked, {}); }
    // `then` follows a success unless its owner has gone.
    void operator()(const Asked& asked, Owner& owner, Then then) const
    {
        auto call = std::make_shared<Signal<const Answer&>>();
        call->bind(owner, std::move(then));
        send(asked, call);
    }

private:
    void send(const Asked& asked, std::shared_ptr<Signal<const Answer&>> then) const
    {
        auto handler = [this, then](const ServerReply& reply) {
            if (!reply.success())
                return showRefusal(manager_.game, reply.msg);
            const Answer answer = readRecord<Answer>(reply.info, name_);
            if (done_)
                done_(manager_.game, answer);
            if (then)
                then->raise(answer);
        };
        manager_.game.network.sendMsgToServer(manager_, name_, writeRecord(asked), handler, options_);
    }

    ModuleBase& manager_;
    std::string name_;
    Done done_;
    SendOptions options_;
};

}
