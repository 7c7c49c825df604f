#pragma once

#include "ui/widgets/button.h"

namespace vq
{

class Game;

// How much of one resource something costs. While the player has less, the amount is red and a button leads to more.
class QEResourceNumBtn : public Node
{
public:
    struct Options {
        std::string color = "brown";
        std::string font = "qe_20";
        bool button = true; // for an amount that isn't a price: false

        static void fields(auto& f)
        {
            f("color", &Options::color);
            f("font", &Options::font);
            f("button", &Options::button);
        }
    };
    explicit QEResourceNumBtn(const Options& options);

    // `id` is the letter of a resource or the id of an item; `add` stands in brackets behind the amount.
    void setNeed(Game& game, const std::string& id, std::int64_t num, std::int64_t add = 0);

protected:
    void onResize() override;

private:
    Options options_;
    Sprite& icon_;
    QELabel& number_;
    QELabel& extra_;
    QEButton& more_;
    Owner purse_;
};

}
