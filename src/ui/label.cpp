/*
 * Turns the text options of layouts and code into the look of a label, and passes texts through
 * the current language unless they are given as plain.
 */
#include "ui/label.h"

#include "ui/look.h"

namespace vq
{

TextStyle textStyle(const TextOptions& options)
{
    TextStyle look;
    look.size = fontSizeOf(options.size);
    // Any other word, also a misspelt one, gives the plain face.
    look.face = options.face == "title" ? Face::title : options.face == "bold" ? Face::bold : Face::plain;
    look.color = colorOf(options.color);
    // Without an outline colour, outlineWidth has no effect.
    if (!options.outline.empty()) {
        look.outline = options.outlineWidth;
        look.outlineColor = colorOf(options.outline);
    }
    return look;
}

float alignmentOf(const TextOptions& options)
{
    return options.align == "left" ? 0 : options.align == "right" ? 1 : 0.5f;
}

QELabel::QELabel(const Options& options)
{
    style(textStyle(options));
    align(alignmentOf(options), 0.5f);
    if (options.wrap > 0)
        wrap(options.wrap);
    setString(options.text);
}

QELabel& QELabel::translate(std::string_view keyOrText, const std::vector<std::string>& args)
{
    return plain(LangManager::current().tryGet(keyOrText, args));
}

}
