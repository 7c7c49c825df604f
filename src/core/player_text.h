#pragma once

#include <string>
#include <string_view>

// What players write: the names of lords and guilds, notices, lines of the chat. Others only see what is drawn of it,
// which no blank is, and none of the signs that hide between letters or turn their order around.

namespace vq
{

// As it is kept: it begins and ends with something that is drawn, and no hidden sign is in it but those that shape
// their neighbours, as in Persian words and emoji. Empty when nobody could read anything.
std::string tidied(std::string_view text);

// As a line of the chat, where whatever begins another line could stand for somebody else's.
std::string inOneLine(std::string_view text);

// What others take a name for. Blanks and capitals don't count, nor does the alphabet that a letter comes from. Since a
// capital I looks like an l, "GaIahad" passes for "Galahad" only as it is written, and "GALAHAD" only in small letters.
struct Likeness {
    std::string asWritten, inSmall;

    // Whether two names can't be told apart.
    bool operator==(const Likeness& other) const { return asWritten == other.asWritten || inSmall == other.inSmall; }
};
Likeness likenessOf(std::string_view name);

// Its letters and figures, without the signs around them: those of "[System]:" are "System".
std::string lettersOf(std::string_view name);

// Whether the word that somebody was asked for has been typed, as phones write it: with a capital, with a blank behind
// it, or without its accents.
bool isTyped(std::string_view typed, std::string_view word);

}
