#pragma once

#include "game/game.h"
#include "ui/windows/mask.h"

namespace vq
{

// Where a control is on the screen; nothing while it isn't registered or can't be seen.
std::optional<Rect> spotOf(Game& game, std::string_view controlId);

// The node leaves when the owner ends.
void removeWith(Owner& owner, Node& node);

// Shows the player the one thing to tap. It waits until the control is in sight and stands still, and follows it when
// it moves. His tap doesn't reach the control: whoever hears of it taps for him, once all is ready for what follows.
class GuidePointer final : public Node
{
public:
    enum class Style { roomy = 1, tight, free }; // free: nothing is darkened, and a tap anywhere will do

    struct Options {
        std::vector<std::string> controls; // the first that is there
        Style style = Style::roomy;
        bool flies = false; // the arrow comes from where it was last
        std::string tip;
    };
    GuidePointer(Game& game, Options options);

    Signal<> shown;
    Signal<> missed; // no control has come in time
    Signal<> tapped; // a frame after the tap

    // Takes the mask away, and gives what taps the control for the player and shuts the screen again.
    [[nodiscard]] std::function<void()> withdraw();

    static Rect holeAround(const Rect& spot, Style style);

private:
    void frame(float seconds);
    bool isOvertaken() const;
    void point();
    void hear();

    Game& game_;
    const Options options_;
    std::string control_;
    Rect spot_;
    float still_ = 0, missing_ = 0; // seconds
    Weak<QEMask> mask_;
    Hold heard_;
};

void registerGuidePointer(Features& features);

}
