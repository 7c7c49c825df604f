/*
 * Knows currencies by their one-letter ids and picks the text for a shortage, with one common text
 * for all but D and G.
 */
#include "bag/rules/items.h"

namespace vq
{

bool isCurrency(std::string_view id)
{
    constexpr std::string_view letters = "GDWSIR";
    return id.size() == 1 && letters.find(id[0]) != letters.npos;
}

std::string_view shortageText(std::string_view id)
{
    if (id == "D")
        return "msg_code_2";
    if (id == "G")
        return "msg_code_3";
    return "msg_code_8";
}

}
