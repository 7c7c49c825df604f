/*
 * Cleans text for display and finds where it may be cut. ICU's break iterators work straight on
 * the UTF-8 here, so their boundaries are byte places. The functions for characters and lines
 * borrow an iterator of their thread, point it at the text and ask it for boundaries.
 */
#include "scene/text_breaks.h"

#include "core/errors.h"

#include <unicode/ubrk.h>
#include <unicode/utf8.h>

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
    // The iterator reads the caller's bytes, and the next call of the same kind on this thread
    // points it at another text. Finish with it before that.
    UErrorCode error = U_ZERO_ERROR;
    thread_local const Breaks breaks(ubrk_open(kind, "", nullptr, 0, &error));
    const std::unique_ptr<UText, Close> source(
        utext_openUTF8(nullptr, text.data(), static_cast<std::int64_t>(text.size()), &error));
    ubrk_setUText(breaks.get(), source.get(), &error);
    require(U_SUCCESS(error), "the rules for cutting texts are missing");
    return breaks.get();
}

}

std::string shownText(std::string_view text)
{
    std::string shown;
    shown.reserve(text.size());
    for (std::size_t at = 0; at < text.size();) {
        UChar32 character = 0;
        U8_NEXT_OR_FFFD(text.data(), at, text.size(), character);
        if (character == '\t')
            character = ' ';
        // A carriage return goes as well, so "a\r\n" becomes "a\n".
        if ((character < ' ' && character != '\n') || character == 0x7f)
            continue;
        char bytes[U8_MAX_LENGTH];
        std::size_t length = 0;
        U8_APPEND_UNSAFE(bytes, length, character);
        shown.append(bytes, length);
    }
    return shown;
}

std::size_t characterAfter(std::string_view text, std::size_t byte)
{
    // There is no boundary after the end; ICU would answer -1, and the cast would make a huge
    // place of it.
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
    // The start is passed over and not listed: "one two" gives 4 and 7, an empty text gives
    // nothing.
    ubrk_first(breaks);
    for (std::int32_t place = ubrk_next(breaks); place != UBRK_DONE; place = ubrk_next(breaks))
        places.push_back(static_cast<std::uint32_t>(place));
    return places;
}

}
