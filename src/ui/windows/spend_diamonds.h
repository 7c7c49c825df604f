#pragma once

#include "ui/widgets/button.h"
#include "ui/windows/message_box.h"

namespace vq
{

// What diamonds are to be spent on, as it stands at this moment.
struct Spending {
    int num = 0;
    std::string tips;         // the question
    std::string promptKey;    // the player may ask not to hear it again
    std::string moreTips{};   // in green below it
    std::string coin = "D";   // whoever asks for another one has seen to it that the player has enough
    bool priceInTips = false; // more than one thing is paid, so the button names no price
    Value about{};            // what is paid for, where that can change or end meanwhile
    std::string viewId = "app.city.view.UserDiamondTips"; // the question's name for the guide

    bool operator==(const Spending&) const = default;
};

// Asks the player, and then goes on if he has the diamonds; if not, he is shown the way to more. Gives the question,
// unless he has waived it.
//
// `offer` is asked anew for as long as the question stands, and once more at his yes: so nobody pays more than he has
// read, or for something else. A lower price is shown; a higher one, or another `about`, ends the question.
QEMsgBox* spendDiamonds(Game& game, std::function<Spending()> offer, Owner& owner, std::function<void()> ensure);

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
    // For a button that serves one thing after another. It shows the price as it is at any time.
    void setOffer(std::function<Spending()> offer);

private:
    void showPrice();

    std::function<Spending()> offer_;
    int shown_ = 0;
    std::string nilTips_;
};

}
