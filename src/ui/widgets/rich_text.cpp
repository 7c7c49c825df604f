/*
 * Translates a key or takes markup as it is, and lays the text out with the game's colours.
 */
#include "ui/widgets/rich_text.h"

#include "ui/look.h"

namespace vq
{

QERichText::QERichText(const Options& options) : look_(textStyle(options))
{
    align(placeOf(options.align).x);
    if (options.shrink > 0)
        shrink(options.shrink, options.height);
    else
        wrap(options.wrap);
    setString(options.text);
}

QERichText& QERichText::translate(std::string_view keyOrText, const TextArgs& args)
{
    std::string markup = LangManager::current().tryGet(keyOrText, args);
    // Compared after translation, so the same key with other arguments still counts as new.
    if (markup == markup_)
        return *this;
    markup_ = std::move(markup);
    show(readMarkup(markup_, look_, findColor));
    return *this;
}

}
