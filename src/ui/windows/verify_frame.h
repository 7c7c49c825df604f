#pragma once

#include "ui/view.h"

namespace vq
{

struct VerifyOptions {
    std::string prompt; // a key, or markup as it stands; {1} is the word
    std::string word = tr("word_verify");
    bool caseInsensitive = true;    // nor do accents and blanks count
    bool keepOpenUntilMatch = true; // else a wrong word closes it, too
};

// Has the player type a word before something that can't be undone. `answered` hears whether he did, or false when he
// presses the button that closes it. A touch beside the window closes it without an answer.
View& askForWord(Game& game, VerifyOptions options, Owner& owner, std::function<void(bool matches)> answered);

}
