#include "core/player_text.h"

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

TEST(Written, aLineOfTheChatIsOne)
{
    EXPECT_EQ(inOneLine("Hi\n[System]\u2028us\u2029a\x7f\u0085Zo\u00eb"), "Hi [System] us a  Zo\u00eb");
}

TEST(Written, namesThatNobodyCanTellApartHaveOneLikeness)
{
    const std::pair<std::string, std::string> alike[] = {
        {"ROBIN hood", "Robin Hood"},
        {"Robin\u00a0Hood", "Robin Hood"},
        {"Ro\u200dbin\u200bHood ", "Robin Hood"},
        {"\u202eRobin Hood", "Robin Hood"},
        {"Zoe\u0308", "ZO\u00cb"}, // one letter or two
        {"\u0405ystem", "System"}, // a Cyrillic S
        {"\uff27\uff2d", "gm"},    // letters of full width
        {"GaIahad", "Galahad"},    // a capital I,
        {"gaIahad", "Galahad"},
        {"Ga1ahad", "GALAHAD"}, // and a figure
    };
    for (const auto& [name, other] : alike)
        EXPECT_EQ(likenessOf(name), likenessOf(other)) << name;
    const std::pair<std::string, std::string> different[] = {
        {"Robin", "Robin Hood"},
        {"\u202eniboR", "Robin"},
        {"Gail", "Gall"},
        {"Zoe", "Zo\u00eb"},
    };
    for (const auto& [name, other] : different)
        EXPECT_NE(likenessOf(name), likenessOf(other)) << name;
    EXPECT_EQ(likenessOf(" \u3000"), likenessOf(""));
}

TEST(Written, aNamesLettersStandWithoutTheSignsAroundThem)
{
    for (const char* name : {"System:", "[System]", "System\u2122", "\u2605 S.y.s.t.e.m \u2605"})
        EXPECT_EQ(lettersOf(name), "System") << name;
    EXPECT_EQ(lettersOf("H\u1ec7 th\u1ed1ng!"), "H\u1ec7th\u1ed1ng");
    EXPECT_EQ(lettersOf("\u0e23\u0e31\u0e010"), "\u0e23\u0e31\u0e010") << "with the signs above Thai letters";
}

}
