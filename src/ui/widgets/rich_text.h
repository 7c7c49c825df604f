#pragma once

#include "scene/text/rich_text.h"
#include "ui/widgets/label.h"

namespace vq
{

// A text with colours, pictures and links inside it, as markup says; scene/text/rich_text.h tells what markup can say,
// and colours have the game's names. Names and messages of players go in as arguments, where no markup is obeyed.
class QERichText : public RichText
{
public:
    using Options = TextOptions;
    explicit QERichText(const Options& options = {});

    // A key with what fills its places, or finished markup.
    template <class... Args>
    QERichText& tr(std::string_view keyOrText, const Args&... args)
    {
        return translate(keyOrText, {TextArg(args)...});
    }
    QERichText& setString(std::string_view keyOrText) { return translate(keyOrText, {}); }

private:
    QERichText& translate(std::string_view keyOrText, const TextArgs& args);

    TextStyle look_;
    std::string markup_;
};

}
