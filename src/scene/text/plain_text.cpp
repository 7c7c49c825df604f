#include "scene/text/plain_text.h"

#include "core/errors.h"
#include "core/utf8.h"

#include <unicode/ubrk.h>
#include <unicode/uchar.h>

#include <memory>

namespace vq
{

namespace
{

struct Close {
    void operator()(UBreakIterator* breaks) const { ubrk_close(breaks); }
    void operator()(UText* text) const { utext_close(text); }
};
using Breaks = std::unique_ptr<UBreakIterator, Close>;

// Making one reads its rules, so each thread keeps its own of each kind.
template <UBreakIteratorType kind>
UBreakIterator* breaksOf(std::string_view text)
{
    UErrorCode error = U_ZERO_ERROR;
    thread_local const Breaks breaks(ubrk_open(kind, "", nullptr, 0, &error));
    const std::unique_ptr<UText, Close> source(
        utext_openUTF8(nullptr, text.data(), static_cast<std::int64_t>(text.size()), &error));
    ubrk_setUText(breaks.get(), source.get(), &error);
    require(U_SUCCESS(error), "the rules for cutting texts are missing");
    return breaks.get();
}

// Markup needs < and >, and every key of a text has a _ in it. So that a plain text is neither, it has private signs of
// Unicode in place of these three until it is shown.
constexpr UChar32 hidden = 0xe000;
constexpr bool isObeyed(UChar32 character)
{
    return character == '<' || character == '>' || character == '_';
}

std::vector<std::string> wholeNames;

// Whether a word of one letter and a blank stand at the end.
bool endsWithALetter(std::string_view text)
{
    auto at = static_cast<std::int32_t>(text.find_last_not_of(' ') + 1);
    if (at == static_cast<std::int32_t>(text.size()) || at == 0)
        return false;
    UChar32 letter = 0, before = ' ';
    U8_PREV(text.data(), 0, at, letter);
    if (at > 0)
        U8_PREV(text.data(), 0, at, before);
    return (u_isULowercase(letter) || u_isUUppercase(letter)) && !u_isalnum(before) && before != '\'' &&
           before != u'\u2019';
}

constexpr std::string_view isolate = "\u2068", endOfIsolate = "\u2069";

// Calls with each character, broken ones as replacement signs, and adds what comes back; 0 adds nothing.
template <class Change>
std::string changed(std::string_view text, Change&& change)
{
    std::string result;
    result.reserve(text.size());
    eachCharacter(text, [&](char32_t character) {
        if (const UChar32 now = change(UChar32(character)); now != 0)
            addCharacter(result, char32_t(now));
    });
    return result;
}

}

bool turnsText(char32_t character)
{
    switch (u_charDirection(static_cast<UChar32>(character))) {
    case U_RIGHT_TO_LEFT:
    case U_RIGHT_TO_LEFT_ARABIC:
    case U_ARABIC_NUMBER:
    case U_RIGHT_TO_LEFT_EMBEDDING:
    case U_RIGHT_TO_LEFT_OVERRIDE:
    case U_RIGHT_TO_LEFT_ISOLATE:
        return true;
    default:
        return false;
    }
}

std::string shownText(std::string_view text)
{
    constexpr int mostMarks = 4; // that a letter carries in any language; more would stand on other lines
    return changed(text.substr(0, longestText), [marks = 0](UChar32 character) mutable -> UChar32 {
        if (isObeyed(character - hidden))
            return character - hidden;
        const std::uint32_t kind = U_GET_GC_MASK(character);
        if (character == '\t' || (kind & (U_GC_ZL_MASK | U_GC_ZP_MASK)) != 0)
            return marks = 0, ' ';
        if ((kind & U_GC_CC_MASK) != 0 && character != '\n')
            return 0;
        if ((kind & (U_GC_MN_MASK | U_GC_ME_MASK)) != 0)
            return ++marks > mostMarks ? 0 : character;
        if (!u_hasBinaryProperty(character, UCHAR_DEFAULT_IGNORABLE_CODE_POINT))
            marks = 0;
        return character;
    });
}

std::string plainText(std::string_view text)
{
    constexpr UChar32 firstIsolate = 0x2066, lastIsolate = 0x2068, end = 0x2069;
    bool turns = false;
    int open = 0; // isolates of its own. An end too many is left out: it would close the one around the text
    std::string plain = changed(text, [&](UChar32 character) -> UChar32 {
        turns = turns || turnsText(static_cast<char32_t>(character));
        if (character >= firstIsolate && character <= lastIsolate)
            ++open;
        else if (character == end && --open < 0)
            return open = 0;
        return isObeyed(character) ? character + hidden : character;
    });
    for (; open > 0; --open)
        plain.append(endOfIsolate);
    if (turns)
        plain.insert(0, isolate).append(endOfIsolate);
    return plain;
}

std::size_t characterAfter(std::string_view text, std::size_t byte)
{
    if (byte >= text.size())
        return text.size();
    return static_cast<std::size_t>(ubrk_following(breaksOf<UBRK_CHARACTER>(text), static_cast<std::int32_t>(byte)));
}

std::size_t characterBefore(std::string_view text, std::size_t byte)
{
    if (byte == 0)
        return 0;
    return static_cast<std::size_t>(ubrk_preceding(breaksOf<UBRK_CHARACTER>(text), static_cast<std::int32_t>(byte)));
}

std::vector<std::uint32_t> lineBreaks(std::string_view text)
{
    std::vector<std::uint32_t> places;
    UBreakIterator* const breaks = breaksOf<UBRK_LINE>(text);
    ubrk_first(breaks);
    for (std::int32_t place = ubrk_next(breaks); place != UBRK_DONE; place = ubrk_next(breaks))
        if (const auto end = static_cast<std::size_t>(place);
            end == text.size() || !endsWithALetter(text.substr(0, end)))
            places.push_back(static_cast<std::uint32_t>(end));
    if (places.size() > 1)
        for (const std::string& name : wholeNames)
            for (std::size_t at = text.find(name); at != text.npos; at = text.find(name, at + name.size()))
                std::erase_if(places, [&](std::uint32_t place) { return place > at && place < at + name.size(); });
    return places;
}

void keepWhole(std::vector<std::string> names)
{
    wholeNames = std::move(names);
}
}
