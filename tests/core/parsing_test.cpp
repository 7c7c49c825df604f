/*
 * Parses text from outside: depth is limited to 32, half characters become the replacement sign
 * U+FFFD, and other broken JSON throws DataError.
 */
#include "core/errors.h"
#include "core/parsing.h"

#include <gtest/gtest.h>

namespace vq
{

TEST(Outside, onlyHonestDepthIsRead)
{
    auto nested = [](int depth) { return std::string(depth, '[') + std::string(depth, ']'); };
    EXPECT_EQ(parseOutside(nested(32)).size(), 1u);
    EXPECT_THROW(parseOutside(nested(33)), DataError);
    EXPECT_THROW(parseOutside(nested(1000000)), DataError);
    EXPECT_THROW(parseOutside("[1, 2"), DataError);
    const std::string brackets = Value("\\\"" + std::string(100, '[') + "\\").dump();
    EXPECT_EQ(parseOutside("[" + brackets + "," + brackets + "]").size(), 2u) << "in a text they are letters";
}

TEST(Outside, halfACharacterCostsOnlyItself)
{
    // The broken letter stands between two sound fields, which shows that the damage doesn't
    // spread beyond its own text.
    const auto read = [](const std::string& letter) {
        const Value reply = parseOutside(R"({"msg": "success", "preview": ")" + letter + R"(", "gold": 5})");
        EXPECT_EQ(reply["msg"], "success") << letter;
        EXPECT_EQ(reply["gold"], 5) << letter;
        return reply["preview"].get<std::string>();
    };
    // Three bytes of a character of four give one sign, not three.
    EXPECT_EQ(read("hi \xf0\x9f\x98"), "hi \ufffd");
    EXPECT_EQ(read("hi \\ud83d"), "hi \ufffd");
    // Of two high halves before a low one, the first is replaced and the second makes the pair
    // U+1F600. The lone \xc3 mustn't swallow the escape that follows it.
    EXPECT_EQ(read("\\ude00 hi \\ud83d\\ud83d\\ude00 \xc3\\n\\\"\xff"), "\ufffd hi \ufffd\U0001f600 \ufffd\n\"\ufffd");
    EXPECT_EQ(read("\\ud83d\\\\ude00 \\\\ud83d"), "\ufffd\\ude00 \\ud83d") << "a backslash of his own is no escape";

    // Replacing letters doesn't mend the JSON around them: texts without an end, an escape with
    // three digits, a backslash before half a letter and bytes outside a text all throw.
    for (const char* broken :
         {"{\"a\": \"hi \xf0\x9f", "{\"a\": \"hi \\ud83d", "{\"a\": \"\\ud83\"}", "{\"a\": \"\\\xf0\"}", "\xf0\x9f"})
        EXPECT_THROW(parseOutside(broken), DataError) << broken;
}

TEST(Outside, aLongListIsNoTrouble)
{
    constexpr std::size_t items = 1000000; // takes hours when each looks at all others
    std::string text = "[{}";
    for (std::size_t i = 1; i < items; ++i)
        text += ",{}";
    EXPECT_EQ(parseOutside(text + "]").size(), items);
}

}
