#pragma once

#include <functional>
#include <string>

namespace vq
{

// How the game speaks to the player before any screen of its own is there. The widgets fill it; a test listens.
class Prompts
{
public:
    virtual ~Prompts() = default;

    // A short message that goes by itself: the key of a text, or a text as it stands.
    virtual void showMsg(const std::string& text) = 0;
    // A box with one button over everything else. `closed` follows however the player closes it.
    virtual void tell(const std::string& text, std::function<void()> closed) = 0;
    // A question with two buttons; `yes` follows a confirmation.
    virtual void ask(const std::string& text, std::function<void()> yes, std::function<void()> no = {}) = 0;
    // The mask that keeps the player from touching anything while the server is asked.
    virtual void showLoading(bool shown) = 0;
};

class BaseView;
class Game;

// Tells the player why the server says no. If it is for want of diamonds, he is shown the way to more.
void showRefusal(Game& game, const std::string& msg);
// Offers the way to more diamonds. The `question` that led here stays open behind the offer. It closes when the player
// takes the way, and then `going` is called.
void offerTopUp(Game& game, BaseView* question = nullptr, std::function<void()> going = {});

}
