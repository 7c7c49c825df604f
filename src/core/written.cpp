#include "core/written.h"

#include "core/characters.h"
#include "core/folded.h"

#include <unicode/bytestream.h>
#include <unicode/normalizer2.h>
#include <unicode/uchar.h>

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

std::string withoutAccents(const std::string& text)
{
    std::string letters;
    eachCharacter(inForm(icu::Normalizer2::getNFDInstance, text), [&](char32_t character) {
        if (u_charType(UChar32(character)) != U_NON_SPACING_MARK)
            addCharacter(letters, character);
    });
    return letters;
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

std::string likenessOf(std::string_view name)
{
    std::string drawn;
    eachCharacter(name, [&](char32_t character) {
        if (isDrawn(character))
            addCharacter(drawn, character);
    });
    return inForm(icu::Normalizer2::getNFCInstance, folded(drawn));
}

bool isTyped(std::string_view typed, std::string_view word)
{
    return withoutAccents(likenessOf(typed)) == withoutAccents(likenessOf(word));
}

}
