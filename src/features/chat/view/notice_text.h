#pragma once

#include "chat/rules/chat.h"
#include "ui/widgets/rich_text.h"

namespace vq
{

// A message or a notice as it is read, in the player's language. What players wrote is never obeyed as markup.
struct FormattedNotice {
    std::string title, content; // markup
    std::string link;           // the words of its link; empty when it leads nowhere
};
FormattedNotice getData(Game& game, const ChatRecord& record);

// Shows markup with the link behind it, underlined. `tapped` hears a tap on that.
void showWithLink(RichText& text, const std::string& markup, const TextOptions& look, const std::string& link = {},
                  std::function<void()> tapped = {});

// The words without any markup, for where there is only room for words.
std::string plainWords(const std::string& markup);

}
