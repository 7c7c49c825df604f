/*
 * Asks before diamonds are spent and keeps the question true to an offer that may change while it
 * stands. spendDiamonds shares the offer last read between a timer on the box and the handler of
 * the answer, and both run the same check on it. The button polls an offer of its own for the
 * price it shows, and hands that offer to spendDiamonds on a click.
 */
#include "ui/windows/spend_diamonds.h"

namespace vq
{

namespace
{

constexpr double lookAgain = 0.25; // seconds

MsgBoxOptions questionFor(const Spending& spending)
{
    return {.text = spending.tips,
            .moreText = spending.moreTips,
            .type = MsgBoxType::eUseDiamond,
            .btns = spending.priceInTips ? std::vector<MsgBoxButton>{{"word_ok", "green", true}}
                                         : std::vector<MsgBoxButton>(),
            .needItem = spending.priceInTips ? std::nullopt : std::optional(ItemCount{spending.coin, spending.num}),
            .promptKey = spending.promptKey,
            .viewId = spending.viewId};
}

}

QEMsgBox* spendDiamonds(Game& game, std::function<Spending()> offer, Owner& owner, std::function<void()> ensure)
{
    const auto read = std::make_shared<Spending>(offer());
    const auto stands = [&game, read, offer = std::move(offer)](QEMsgBox* box) {
        Spending now = offer();
        const bool isOver = now.about != read->about;
        // What counts is the offer read last, not the first one: after 100 has fallen to 80, a
        // rise to 90 ends the question.
        if (isOver || now.num > read->num) {
            game.prompts->showMsg(isOver ? "sale_over" : "price_rose");
            return false;
        }
        if (box && now != *read)
            box->renew(questionFor(now));
        *read = std::move(now);
        return true;
    };
    auto answered = [&game, read, stands, ensure = std::move(ensure)](const MsgBoxAnswer& answer) {
        if (!answer.confirmed)
            return;
        // If he lacks the diamonds, his tick "don't ask again" counts only once he goes on to buy some.
        const std::string key = read->promptKey;
        const bool ticked = game.promptKeys.ticked(key, false);
        if (!stands(answer.instance))
            return game.promptKeys.confirmed(key, false);
        if (read->coin != "D" || game.user.checkItem("D", read->num))
            return ensure();
        // Without a box there is nothing to keep open and no tick to hold back.
        if (!answer.instance)
            return offerTopUp(game);
        // The tick is taken back while he is led to more diamonds, and the callback restores the
        // value remembered above.
        game.promptKeys.confirmed(key, false);
        answer.instance->stay();
        offerTopUp(game, answer.instance, [&game, key, ticked] { game.promptKeys.confirmed(key, ticked); });
    };
    QEMsgBox* box = createMsgBox(game, questionFor(*read), owner, std::move(answered));
    if (!box)
        return nullptr;
    // Once the asker has gone, `offer` is no longer called here, as it may point into the asker;
    // the one from QEUseDiamondBtn does.
    const auto look = [box, stands, asker = Weak<Owner>(owner)] {
        if (asker && !stands(box))
            box->closeView();
    };
    box->schedule(look, lookAgain);
    game.controls.registerControlID("btn_barracks_diamond_quick", {.ctrl = box->getButtonByIndex(1)});
    return box;
}

QEUseDiamondBtn::QEUseDiamondBtn(const Options& options)
    : QEButton({.style = "red", .text = "0", .icon = "D_28_28"}), nilTips_(options.nilTips)
{
    size(160, 50);
    add<QELabel>(TextOptions{.text = options.text, .size = "qe_18", .outline = "darkbrown", .shrink = 200})
        .pos(size().width / 2, size().height + 14);
    // The fixed offer holds until setOffer is called again. It has to be there before showPrice
    // runs, because calling an empty std::function throws.
    setOffer([spending = Spending{options.num, options.tips, options.promptKey}] { return spending; });
    schedule([this] { showPrice(); }, lookAgain);
}

void QEUseDiamondBtn::onBought(Game& game, std::function<void()> ensure)
{
    onClicked([this, &game, ensure = std::move(ensure)] {
        // The price may have changed since the timer last looked. If it went from 50 to 60, he
        // gets the message and sees 60, and has to click again; if it went to 40, the question
        // opens with the lower price.
        const int read = shown_;
        showPrice();
        if (shown_ > read)
            game.prompts->showMsg("price_rose");
        else if (shown_ > 0)
            spendDiamonds(
                game, [this] { return offer_(); }, *this, ensure);
        else if (!nilTips_.empty())
            game.prompts->showMsg(nilTips_);
    });
}

void QEUseDiamondBtn::setOffer(std::function<Spending()> offer)
{
    offer_ = std::move(offer);
    showPrice();
}

void QEUseDiamondBtn::showPrice()
{
    // exchange stores the new price and gives back the old one, so the label is set only on a
    // change. The "0" from the constructor matches the first value of shown_.
    if (const int now = offer_().num; std::exchange(shown_, now) != now)
        setLabelString(std::to_string(now));
}

}
