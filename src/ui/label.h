#pragma once

#include "core/record.h"
#include "game/lang_manager.h"
#include "scene/label.h"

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
    float wrap = 0;               // lines wrap at this width
    std::string align = "centre"; // of the lines: "left", "centre", "right"

    static void fields(auto& f)
    {
        f("text", &TextOptions::text);
        f("font", &TextOptions::size);
        f("color", &TextOptions::color);
        f("face", &TextOptions::face);
        f("outline", &TextOptions::outline);
        f("outlineWidth", &TextOptions::outlineWidth);
        f("wrap", &TextOptions::wrap);
        f("align", &TextOptions::align);
    }
};

TextStyle textStyle(const TextOptions& options);
// Where lines stand: 0 left, 0.5 centre, 1 right.
float alignmentOf(const TextOptions& options);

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
        return translate(keyOrText, {textOf(args)...});
    }
    QELabel& setString(std::string_view keyOrText) { return translate(keyOrText, {}); }
    QELabel& plain(std::string_view text)
    {
        Label::text(text);
        return *this;
    }

private:
    QELabel& translate(std::string_view keyOrText, const std::vector<std::string>& args);
};

}
