/*
 * Animates a scroll by moving its sheet into a clip that grows with each step of a tween, then
 * calls `open` if one was given.
 */
#include "ui/windows/parchment.h"

#include "scene/clip.h"
#include "scene/tween.h"

namespace vq
{

// The sheet is seen through a clip that grows downwards, with the lower roller at its edge.
void unroll(Node& scroll, std::function<void()> open)
{
    constexpr double lying = 0.2, unrolling = 0.7;
    Node &sheet = *scroll.child("sheet"), &roller = *scroll.child("lower_roller");
    const Size whole = scroll.size();
    Node& clip = scroll.visible(true).add<ClipRect>(whole).anchor(0, 0).z(-1);
    sheet.changeParent(clip);
    const auto reveal = [=, &clip, &sheet, &roller](Node&, float, float done) {
        // At 400 high and done = 0.25, edge is 300: the clip shows the top 100, and the sheet's
        // centre, at -100 in the clip, stays at 200 in the scroll.
        const float edge = whole.height * (1 - done);
        clip.pos(0, edge).size(whole.width, whole.height - edge);
        sheet.pos(whole.width / 2, whole.height / 2 - edge);
        roller.pos(whole.width / 2, edge);
    };
    // Without this first step the sheet would lie open during the wait.
    reveal(scroll, 0, 0);
    scroll.run(sequence(wait(lying), ease(Ease::sineInOut, tween(unrolling, nothingDone, reveal)),
                        call([open = std::move(open)] { open ? open() : void(); })));
}

}
