#pragma once

#include "core/record.h"
#include "game/game.h"

namespace vq
{

struct NoAnswer {
    static void fields(auto&) {}
};

// One thing the player can ask of the server, declared once in its manager:
//
//     ServerAction<UseItem, Gained> useItem{*this, "BagAction.useItem",
//         [this](const UseItem& sent, const Gained& got) { take(sent.id, sent.count); add(got.items); }};
//
//     bag.useItem({"BS1", 3});                                   // from a view
//     bag.useItem({"BS1", 3}, *this, [this](const Gained& got) { celebrate(got); });
//
// `apply` changes the manager's state when a success arrives, whether or not the view that asked is still there. A
// refusal is told to the player and changes nothing. Nothing is sent twice while the player waits behind the mask.
template <class Asked, class Answer = NoAnswer>
class ServerAction
{
public:
    using Apply = std::function<void(const Asked&, const Answer&)>;
    using Then = std::function<void(const Answer&)>;

    ServerAction(ModuleBase& manager, std::string name, Apply apply = {}, SendOptions options = {})
        : manager_(manager), name_(std::move(name)), apply_(std::move(apply)), options_(options)
    {
    }

    void operator()(const Asked& asked) const { send(asked, {}); }
    // `then` follows once the manager has applied the answer, unless its owner has gone.
    void operator()(const Asked& asked, Owner& owner, Then then) const
    {
        auto call = std::make_shared<Signal<const Answer&>>();
        call->bind(owner, std::move(then));
        send(asked, call);
    }

private:
    void send(const Asked& asked, std::shared_ptr<Signal<const Answer&>> then) const
    {
        auto handler = [this, asked, then](const ServerReply& reply) {
            if (!reply.success())
                return manager_.game.prompts->showMsg(reply.msg);
            const Answer answer = readRecord<Answer>(reply.info, name_);
            if (apply_)
                apply_(asked, answer);
            if (then)
                then->raise(answer);
        };
        manager_.game.network.sendMsgToServer(manager_, name_, writeRecord(asked), handler, options_);
    }

    ModuleBase& manager_;
    std::string name_;
    Apply apply_;
    SendOptions options_;
};

}
