#include "ui/notices/toast.h"

#include "scene/sprite.h"

namespace vq
{

namespace
{

constexpr float aboveCentre = 120;
constexpr float leastWidth = 286;
constexpr Vec2 fadingEdge{90, 9}; // the sheet fades away beside the text
constexpr double reading = 2, leaving = 0.5;

}

Toast::Toast(std::string_view keyOrText, Size screen)
{
    auto& text = add<QERichText>(TextOptions{.text = std::string(keyOrText),
                                             .size = "qe_25",
                                             .color = "white",
                                             .outline = "darkbrown",
                                             .wrap = screen.width - 2 * fadingEdge.x});
    const Size words = text.textSize();
    size(std::max(words.width, leastWidth) + 2 * fadingEdge.x, words.height + 2 * fadingEdge.y);
    text.pos(size().width / 2, size().height / 2);
    add<Sprite>("toast").size(size()).pos(size().width / 2, size().height / 2).z(-1);
    pos(screen.width / 2, screen.height / 2 + aboveCentre);
    setScale(0.8f).run(ease(Ease::backOut, scaleTo(0.15, 1)));
    run(sequence(wait(reading), together(moveBy(leaving, {0, 30}), fadeOut(leaving)), removal()));
}

}
