#pragma once

#include "core/record.h"
#include "game/lang_manager.h"
#include "scene/text/label.h"

namespace vq
{

// How a text looks, as layouts and code say it.
struct TextOptions {
    std::string text; // the key of a text, or a finished text
    std::string size = "qe_20";
    std::string color = "ricewhite";
    std::string face;    // "bold" or "title"
    std::string outline; // its colour; none when empty
    float outlineWidth = 1.5f;
    std::string shadow;           // its colour; none when empty
    std::string paint;            // a picture that fills the letters, such as "paint_gold"
    float wrap = 0;               // lines wrap at this width
    float shrink = 0;             // letters get smaller where a line would be wider than this
    float height = 0;             // with `shrink`: a long text first takes as many lines as fit into this height
    std::string align = "centre"; // of the text in its box, and of its lines: "left", "top-right"

    static void fields(auto& f)
    {
        f("text", &TextOptions::text);
        f("font", &TextOptions::size);
        f("color", &TextOptions::color);
        f("face", &TextOptions::face);
        f("outline", &TextOptions::outline);
        f("outlineWidth", &TextOptions::outlineWidth);
        f("shadow", &TextOptions::shadow);
        f("paint", &TextOptions::paint);
        f("wrap", &TextOptions::wrap);
        f("shrink", &TextOptions::shrink);
        f("height", &TextOptions::height);
        f("align", &TextOptions::align);
    }
};

TextStyle textStyle(const TextOptions& options);

// A text in the player's language. A name that a player chose is given with `plain`, so that it is never taken for a
// key.
class QELabel : public Label
{
public:
    using Options = TextOptions;
    explicit QELabel(const Options& options = {});

    // A key with what fills its places, or a finished text.
    template <class... Args>
    QELabel& tr(std::string_view keyOrText, const Args&... args)
    {
        return plain(LangManager::current().tryGet(keyOrText, {TextArg(args)...}));
    }
    QELabel& setString(std::string_view keyOrText) { return tr(keyOrText); }
    QELabel& plain(std::string_view text);

    // Counts from the number before to this one.
    QELabel& setNum(std::int64_t number);
    std::int64_t getNum() const { return number_; }

private:
    std::int64_t number_ = 0;
};

// Wraps a text in a room of limited height: one that is too long gets smaller, and still uses the whole width.
template <class Text>
void fitInto(Text& text, Size room)
{
    float scale = 1;
    while (scale > 0.3f && text.wrap(room.width / scale).textSize().height * scale > room.height)
        scale *= 0.95f;
    text.setScale(std::min(scale, room.height / std::max(1.0f, text.textSize().height)));
}

}
