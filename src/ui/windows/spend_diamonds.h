#pragma once

#include "ui/widgets/button.h"
#include "ui/windows/message_box.h"

namespace vq
{

// What diamonds are to be spent on.
struct Spending {
    int num = 0;
    std::string tips;               // the question
    std::string promptKey;          // the player may ask not to hear it again
    std::string coin = "D";         // whoever asks for another one has seen to it that the player has enough
    bool priceInTips = false;       // more than one thing is paid, so the button names no price
    std::function<Value()> about{}; // the question ends when that changes: see endWith
};

// Asks the player, and then goes on if he has the diamonds; if not, he is shown the way to more. Gives the question,
// unless he has waived it.
QEMsgBox* spendDiamonds(Game& game, const Spending& spending, Owner& owner, std::function<void()> ensure);

// Does at once, for diamonds, what would take time: a caption and its price.
class QEUseDiamondBtn : public QEButton
{
public:
    struct Options {
        std::string text; // the caption above the button
        int num = 0;
        std::string tips;
        std::string promptKey;
        std::string nilTips; // said when there is nothing to pay for

        static void fields(auto& f)
        {
            f("text", &Options::text);
            f("num", &Options::num);
            f("tips", &Options::tips);
            f("promptKey", &Options::promptKey);
            f("nilTips", &Options::nilTips);
        }
    };
    explicit QEUseDiamondBtn(const Options& options);

    // `ensure` follows once the player has agreed and has the diamonds.
    void onBought(Game& game, std::function<void()> ensure);
    // For a button that serves one thing after another.
    void setOffer(Spending spending);
    void setNum(int num);
    int getNum() const { return spending_.num; }
    void setTips(std::string text) { spending_.tips = std::move(text); }

private:
    Spending spending_;
    std::string nilTips_;
};

}
