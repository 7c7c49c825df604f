/*
 * Turns text options into a style and a label, and counts numbers in it. Texts set by key or as
 * they are end in `plain`, which stops a running count before it could overwrite them.
 */
#include "ui/widgets/label.h"

#include "scene/text/digits.h"
#include "ui/look.h"

namespace vq
{

namespace
{

constexpr int countingTag = 168;

}

TextStyle textStyle(const TextOptions& options)
{
    TextStyle look;
    look.size = fontSizeOf(options.size);
    look.face = options.face == "title" ? Face::title : options.face == "bold" ? Face::bold : Face::plain;
    look.color = colorOf(options.color);
    if (!options.outline.empty()) {
        look.outline = options.outlineWidth;
        look.outlineColor = colorOf(options.outline);
    }
    if (!options.shadow.empty()) {
        look.shadow = {1, -1};
        look.shadowColor = colorOf(options.shadow);
    }
    return look;
}

QELabel::QELabel(const Options& options)
{
    style(textStyle(options));
    align(placeOf(options.align));
    if (options.wrap > 0)
        wrap(options.wrap);
    if (options.shrink > 0)
        shrink(options.shrink, options.height);
    if (!options.paint.empty())
        fill(Pictures::current().get(options.paint));
    setString(options.text);
}

QELabel& QELabel::plain(std::string_view text)
{
    stop(countingTag);
    Label::text(text);
    return *this;
}

QELabel& QELabel::setNum(std::int64_t number)
{
    // Writes with `text`, since `plain` would stop the very count that calls it.
    run(countNumber(number_, number, [this](std::int64_t now) { text(std::to_string(now)); }), countingTag);
    // Already the final number while the count still runs, so the next count starts from there.
    number_ = number;
    return *this;
}

}
