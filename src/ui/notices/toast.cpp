/*
 * Drops a message in from above the room, leaves it to be read, then lifts and fades it until it
 * removes itself. The constructor and repeat both end in stayAwhile, which alone sets the time of
 * leaving.
 */
#include "ui/notices/toast.h"

#include "scene/sprite.h"

namespace vq
{

namespace
{

constexpr float toEdge = 11; // the title of a large window lies just behind
constexpr float leastWords = 280;
constexpr Vec2 sheetEdge{24, 9};
constexpr double dropping = 0.25, nodding = 0.1, reading = 2, leaving = 0.5;

}

Toast::Toast(std::string_view keyOrText, const Rect& room) : said_(keyOrText)
{
    auto& text = add<QERichText>(TextOptions{.text = said_,
                                             .size = "qe_25",
                                             .color = "white",
                                             .outline = "darkbrown",
                                             .wrap = std::max(room.width - 2 * sheetEdge.x, leastWords)});
    const Size words = text.textSize();
    size(std::max(words.width, leastWords) + 2 * sheetEdge.x, words.height + 2 * sheetEdge.y);
    text.pos(size().width / 2, size().height / 2);
    add<Sprite>("tip").size(size()).pos(size().width / 2, size().height / 2).z(-1);
    place_ = {room.centre().x, room.top() - toEdge - size().height / 2};
    // Its lower edge then lies just on the room's top, from outside.
    pos(place_ + Vec2{0, size().height + toEdge});
    run(ease(Ease::backOut, moveTo(dropping, place_)));
    stayAwhile();
}

void Toast::repeat()
{
    // The old wait would otherwise remove it in the middle of the new one; it may also be caught
    // half dropped or half faded.
    stopAll();
    pos(place_).opacity(255);
    run(sequence(scaleTo(nodding, 1.08f), scaleTo(nodding, 1)));
    stayAwhile();
}

void Toast::stayAwhile()
{
    run(sequence(wait(reading), together(moveBy(leaving, {0, 30}), fadeOut(leaving)), removal()));
}

}
