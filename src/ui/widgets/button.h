#pragma once

#include "scene/sprite.h"
#include "ui/widgets/label.h"

namespace vq
{

// What a player presses. It shrinks a little under the finger, greys when it is disabled, and sounds.
//
// A button takes every click unless it has a `limit`: then it rests for so many seconds after each.
class QEButton : public Node
{
public:
    struct Options {
        std::string style = "green"; // "green", "yellow", "blue", "red", "grey": a stretched button of that colour
        std::string image; // or a picture of its own; "_pressed" and "_disabled" behind its name are its states
        std::string text;  // a key or a finished text
        std::string font = "qe_20";
        std::string color = "white";
        std::string icon; // a picture in front of the text
        std::string sound = "click_button_public";
        float limit = 0;
        float margin = 12; // around it that a finger may miss it by
        bool enabled = true;

        static void fields(auto& f)
        {
            f("style", &Options::style);
            f("image", &Options::image);
            f("text", &Options::text);
            f("font", &Options::font);
            f("color", &Options::color);
            f("icon", &Options::icon);
            f("sound", &Options::sound);
            f("limit", &Options::limit);
            f("margin", &Options::margin);
            f("enabled", &Options::enabled);
        }
    };
    explicit QEButton(const Options& options);
    QEButton() : QEButton(Options()) {}

    QEButton& onClicked(Owner& owner, std::function<void()> handler);
    // For whoever made the button: a new handler takes the place of the one before.
    QEButton& onClicked(std::function<void()> handler)
    {
        maker_.endTies();
        return onClicked(maker_, std::move(handler));
    }
    // Comes every `interval` seconds while the button is held down.
    QEButton& onLongPressed(std::function<void()> handler, double interval = 0.3);
    // Says more about the button when it is held down for long; that press doesn't count as a click.
    QEButton& onLongPressedShowTips(std::string keyOrText);
    // The same with any card of ui/tips.
    template <class Facts>
    requires(!std::convertible_to<Facts, std::string>) QEButton& onLongPressedShowTips(Facts facts)
    {
        tips_ = [this, facts = std::move(facts)] { showTips(*this, facts); };
        return *this;
    }

    QEButton& setIsEnabled(bool enabled);
    bool getIsEnabled() const { return enabled_; }
    // Disables the button while anybody keeps the hold: for a click that waits for its answer.
    [[nodiscard]] Hold rest() { return resting_.take(); }
    // Looks pressed for good: the chosen one of several.
    QEButton& setIsSelected(bool selected);
    bool getIsSelected() const { return selected_; }

    QELabel& label() { return label_; }
    QEButton& setLabelString(std::string_view keyOrText);

protected:
    void onResize() override;

private:
    bool touched(Touch& touch);
    void press(bool down);
    void refresh();
    void arrange();

    Options options_;
    Node& body_; // all that shrinks under the finger
    Sprite& face_;
    QELabel& label_;
    Sprite* icon_ = nullptr;
    Signal<> clicked_;
    Owner maker_;
    Holds resting_;
    std::function<void()> tips_;
    std::function<void()> longPress_;
    double longInterval_ = 0;
    bool enabled_ = true;
    bool pressed_ = false;
    bool selected_ = false;
};

}
