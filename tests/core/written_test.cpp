#include "core/written.h"

#include <gtest/gtest.h>

namespace vq
{

TEST(Written, onlyWhatIsDrawnBeginsAndEndsIt)
{
    const std::pair<std::string, std::string> cases[] = {
        {" \tSir Kay \n", "Sir Kay"},
        {"  ", ""},
        {"\u3000", ""},
        {"\u200b\u2060\u00ad", ""},
        {"\u2800\u3164", ""},               // an empty sign of Braille, a filler of Hangul
        {"Guine\u200bvere", "Guinevere"},   // a space without a width
        {"\u202eniboR", "niboR"},           // would be read as Robin
        {"مي\u200cخواهم", "مي\u200cخواهم"}, // keeps two letters apart
        {"I \u2764\ufe0f \u200d", "I \u2764\ufe0f"},
        {"two\n\nlines", "two\n\nlines"},
        {"Sir\ue05fKay\ufffb", "SirKay"}, // a private sign, and the end of a note between lines
    };
    for (const auto& [typed, kept] : cases)
        EXPECT_EQ(tidied(typed), kept) << typed;
}

TEST(Written, namesThatNobodyCanTellApartHaveOneLikeness)
{
    for (const char* name : {"ROBIN hood", "Robin\u00a0Hood", "Ro\u200dbin\u200bHood ", "\u202eRobin Hood"})
        EXPECT_EQ(likenessOf(name), likenessOf("Robin Hood")) << name;
    EXPECT_EQ(likenessOf("Zoe\u0308"), likenessOf("ZO\u00cb")) << "one letter or two";
    EXPECT_NE(likenessOf("Robin"), likenessOf("Robin Hood"));
    EXPECT_NE(likenessOf("\u202eniboR"), likenessOf("Robin"));
    EXPECT_EQ(likenessOf(" \u3000"), "");
}

}
