#include "ui/windows/spend_diamonds.h"

namespace vq
{

QEMsgBox* spendDiamonds(Game& game, const Spending& spending, Owner& owner, std::function<void()> ensure)
{
    const MsgBoxOptions question{
        .text = spending.tips,
        .type = MsgBoxType::eUseDiamond,
        .btns =
            spending.priceInTips ? std::vector<MsgBoxButton>{{"word_ok", "green", true}} : std::vector<MsgBoxButton>(),
        .needItem = spending.priceInTips ? std::nullopt : std::optional(ItemCount{spending.coin, spending.num}),
        .promptKey = spending.promptKey,
        .viewId = "app.city.view.UserDiamondTips",
        .about = spending.about};
    auto answered = [&game, key = spending.promptKey, num = spending.coin == "D" ? spending.num : 0,
                     ensure = std::move(ensure)](const MsgBoxAnswer& answer) {
        if (!answer.confirmed)
            return;
        if (game.user.checkItem("D", num))
            return ensure();
        if (!answer.instance)
            return offerTopUp(game);
        // Nothing is bought yet, so his tick counts only if he goes for more diamonds.
        const bool ticked = game.promptKeys.isDoNotPrompt(key);
        game.promptKeys.confirmed(key, false);
        answer.instance->stay();
        offerTopUp(game, answer.instance, [&game, key, ticked] { game.promptKeys.confirmed(key, ticked); });
    };
    QEMsgBox* box = createMsgBox(game, question, owner, std::move(answered));
    if (box)
        game.controls.registerControlID("btn_barracks_diamond_quick", {.ctrl = box->getButtonByIndex(1)});
    return box;
}

QEUseDiamondBtn::QEUseDiamondBtn(const Options& options)
    : QEButton({.style = "red", .text = std::to_string(options.num), .icon = "D_28_28"}), spending_{options.num,
                                                                                                    options.tips,
                                                                                                    options.promptKey},
      nilTips_(options.nilTips)
{
    size(160, 50);
    add<QELabel>(TextOptions{.text = options.text, .size = "qe_18", .outline = "darkbrown", .shrink = 200})
        .pos(size().width / 2, size().height + 14);
}

void QEUseDiamondBtn::onBought(Game& game, std::function<void()> ensure)
{
    onClicked([this, &game, ensure = std::move(ensure)] {
        if (spending_.num > 0)
            spendDiamonds(game, spending_, *this, ensure);
        else if (!nilTips_.empty())
            game.prompts->showMsg(nilTips_);
    });
}

void QEUseDiamondBtn::setOffer(Spending spending)
{
    spending_ = std::move(spending);
    setNum(spending_.num);
}

void QEUseDiamondBtn::setNum(int num)
{
    spending_.num = num;
    setLabelString(std::to_string(num));
}

}
