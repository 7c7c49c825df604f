#include "core/player_text.h"

#include "core/folded.h"
#include "core/utf8.h"

#include <unicode/bytestream.h>
#include <unicode/normalizer2.h>
#include <unicode/uchar.h>
#include <unicode/uspoof.h>

namespace vq
{

namespace
{

// Unicode leaves out the marks of notes between the lines, and private signs, which stand for others while a text is on
// its way.
bool isHidden(char32_t character)
{
    const bool marksNote = character >= 0xfff9 && character <= 0xfffb;
    return marksNote || u_charType(UChar32(character)) == U_PRIVATE_USE_CHAR ||
           u_hasBinaryProperty(UChar32(character), UCHAR_DEFAULT_IGNORABLE_CODE_POINT);
}

bool isDrawn(char32_t character)
{
    constexpr char32_t emptyBraille = 0x2800; // the only blank that Unicode calls a sign
    return !isHidden(character) && !u_isUWhiteSpace(UChar32(character)) &&
           u_charType(UChar32(character)) != U_CONTROL_CHAR && character != emptyBraille;
}

bool shapesNeighbours(char32_t character)
{
    return std::ranges::any_of(std::array{UCHAR_JOIN_CONTROL, UCHAR_VARIATION_SELECTOR, UCHAR_EMOJI_COMPONENT},
                               [&](UProperty each) { return u_hasBinaryProperty(UChar32(character), each); });
}

// A letter and its accent may be written as one sign or as two: one form makes one of them, another two.
using NormalForm = const icu::Normalizer2*(UErrorCode&);

std::string inForm(NormalForm* form, const std::string& text)
{
    UErrorCode failed = U_ZERO_ERROR;
    std::string written;
    icu::StringByteSink<std::string> sink(&written);
    const icu::Normalizer2* rules = form(failed);
    if (U_SUCCESS(failed))
        rules->normalizeUTF8(0, text, sink, nullptr, failed);
    return U_SUCCESS(failed) ? written : text;
}

template <class Counts>
std::string onlyWhat(std::string_view text, Counts&& counts)
{
    std::string kept;
    eachCharacter(text, [&](char32_t character) {
        if (counts(character))
            addCharacter(kept, character);
    });
    return kept;
}

// What is drawn of a name. A letter of full width, in a circle or joined to the next one is that letter.
std::string drawnOf(std::string_view name)
{
    return onlyWhat(inForm(icu::Normalizer2::getNFKCInstance, std::string(name)), isDrawn);
}

// One and the same text for all texts that look alike, by Unicode's table.
std::string looksOf(const std::string& text)
{
    UErrorCode failed = U_ZERO_ERROR;
    static const icu::LocalUSpoofCheckerPointer table(uspoof_open(&failed));
    constexpr std::uint32_t noOptions = 0;
    icu::UnicodeString looks;
    uspoof_getSkeletonUnicodeString(table.getAlias(), noOptions, icu::UnicodeString::fromUTF8(text), looks, &failed);
    std::string written;
    return U_SUCCESS(failed) ? looks.toUTF8String(written) : text;
}

// As somebody writes it who leaves out capitals and accents.
std::string plainlyTyped(std::string_view text)
{
    return onlyWhat(inForm(icu::Normalizer2::getNFDInstance, folded(drawnOf(text))),
                    [](char32_t character) { return u_charType(UChar32(character)) != U_NON_SPACING_MARK; });
}

}

std::string tidied(std::string_view text)
{
    std::string kept;
    std::size_t end = 0; // of the last thing that is drawn, with what shapes it
    eachCharacter(text, [&](char32_t character) {
        const bool drawn = isDrawn(character), hidden = isHidden(character);
        if (!drawn && (kept.empty() || (hidden && !shapesNeighbours(character))))
            return;
        const bool shapesLast = hidden && end == kept.size();
        addCharacter(kept, character);
        if (drawn || shapesLast)
            end = kept.size();
    });
    kept.resize(end);
    return kept;
}

std::string inOneLine(std::string_view text)
{
    constexpr auto breaks = U_GC_CC_MASK | U_GC_ZL_MASK | U_GC_ZP_MASK;
    std::string line;
    eachCharacter(text, [&](char32_t character) {
        addCharacter(line, (U_GET_GC_MASK(UChar32(character)) & breaks) != 0 ? U' ' : character);
    });
    return line;
}

Likeness likenessOf(std::string_view name)
{
    const std::string drawn = drawnOf(name);
    return {folded(looksOf(drawn)), looksOf(folded(drawn))};
}

std::string lettersOf(std::string_view name)
{
    return onlyWhat(name, [](char32_t character) {
        const bool isAccent = (U_GET_GC_MASK(UChar32(character)) & U_GC_M_MASK) != 0;
        return isAccent || u_isUAlphabetic(UChar32(character)) || u_isdigit(UChar32(character));
    });
}

bool isTyped(std::string_view typed, std::string_view word)
{
    return plainlyTyped(typed) == plainlyTyped(word);
}

}
