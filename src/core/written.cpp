#include "core/written.h"

#include "core/characters.h"
#include "core/folded.h"

#include <unicode/uchar.h>

namespace vq
{

namespace
{

bool isHidden(char32_t character)
{
    return u_hasBinaryProperty(UChar32(character), UCHAR_DEFAULT_IGNORABLE_CODE_POINT);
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
    return folded(drawn);
}

}
