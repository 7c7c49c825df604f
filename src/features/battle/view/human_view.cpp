#include "battle/view/human_view.h"

namespace vq
{

namespace
{
constexpr int scaleTag = 1;
constexpr double lying = 3, fading = 1; // seconds
}

BattleHumanView::BattleHumanView(std::string_view model, std::string_view camp, float size)
    : Figure(model, camp), size_(size), height_((point("top").y - point("feet").y) * size)
{
    setScale(size);
}

void BattleHumanView::carryOn(bool running)
{
    if (frozen_ || std::exchange(running_, running) == running)
        return;
    if (running && act_ <= Act::attack)
        act_ = Act::none;
    if (act_ == Act::none)
        loop(running ? "run" : "stand");
}

void BattleHumanView::act(Act act, std::string_view move)
{
    // A blow follows a blow at once: the fight doesn't wait for a move to end.
    if (frozen_ || act < act_ || (act == act_ && act != Act::attack && act != Act::skill))
        return;
    act_ = act;
    play(move, [this] {
        act_ = Act::none;
        loop(running_ ? "run" : "stand");
    });
}

void BattleHumanView::rejoice()
{
    act_ = Act::last;
    loop("cheer");
}

void BattleHumanView::die(Vec2 knockBack)
{
    act_ = Act::last;
    filter({}).color({}).visible(true);
    speed(1).play("dead");
    const double falling = lengthOf("dead");
    run(ease(Ease::sineOut, moveBy(falling / 2, knockBack)));
    run(sequence(wait(falling), call([this] { z(-1); }), tintTo(0.6, rgb(0xb0a8a0)), wait(lying - 0.6), fadeOut(fading),
                 removal()));
}

void BattleHumanView::grow()
{
    run(scaleTo(0.1, size_ * 1.2f), scaleTag);
}

void BattleHumanView::setNormalScale()
{
    run(sequence(wait(0.3), scaleTo(0.2, size_)), scaleTag);
}

}
