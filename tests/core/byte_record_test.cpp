/*
 * Checks how records become bytes and come back. The field lists of the small structs below decide
 * the order, the width of the lengths and where a record may end; the tests compare with bytes
 * written out by hand and then cut messages short.
 */
#include "core/byte_record.h"

#include <gtest/gtest.h>

namespace vq
{

namespace
{

struct Point {
    std::uint16_t x = 0, y = 0;
    static void fields(auto& f)
    {
        f("x", &Point::x);
        f("y", &Point::y);
    }
};

struct Attack {
    std::uint8_t stp = 7;
    std::int16_t langid = 0;
    std::string boss;
    std::vector<Point> way;
    std::map<std::uint8_t, std::string> names;
    std::int64_t harm = 0;
    float speed = 0;
    bool won = false;
    std::string story;

    static void fields(auto& f)
    {
        f("stp", &Attack::stp);
        // Anything but 0 here ends the record: the fields below are neither written nor read.
        f("langid", &Attack::langid, lastUnless(0));
        // `mini` gives the length one byte; without it the length takes two, and with `large`
        // four.
        f("boss", &Attack::boss, mini);
        f("way", &Attack::way, mini);
        f("names", &Attack::names);
        f("harm", &Attack::harm);
        f("speed", &Attack::speed);
        f("won", &Attack::won);
        f("story", &Attack::story, large);
    }
};

struct Tower {
    std::uint8_t id = 0;
    std::optional<std::uint16_t> score;
    static void fields(auto& f) { f("id", &Tower::id), f("score", &Tower::score); }
};

std::string bytes(std::initializer_list<int> values)
{
    // Built from a range, so that numbers above 127 may become chars without a narrowing error.
    return {values.begin(), values.end()};
}

const Attack attack{.boss = "B1",
                    .way = {{1, 2}, {258, 4}},
                    .names = {{9, "x"}},
                    .harm = -2,
                    .speed = 1.5,
                    .won = true,
                    .story = "end"};

}

TEST(ByteRecord, writesFieldsInOrderAndReadsThemBack)
{
    // The high byte goes first: 258 is 1, 2, and -2 in eight bytes is seven times 255 and then
    // 254.
    const std::string message =
        bytes({7,   0,   0,   2,   'B', '1', 2,   0,   1,    0,    2, 1, 2, 0, 4, 0, 1, 9,   0,   1,  'x',
               255, 255, 255, 255, 255, 255, 255, 254, 0x3f, 0xc0, 0, 0, 1, 0, 0, 0, 3, 'e', 'n', 'd'});
    EXPECT_EQ(writeBytes(attack), message);
    // Bytes after the last field are ignored. `Attack` has no comparison, so the written records
    // are compared.
    EXPECT_EQ(writeRecord(readBytes<Attack>(message + "more")), writeRecord(attack));
}

TEST(ByteRecord, aRefusalCarriesItsReasonOnly)
{
    // -3 in two bytes is 255, 253, and the boss is left out.
    EXPECT_EQ(writeBytes(Attack{.langid = -3, .boss = "B1"}), bytes({7, 255, 253}));
    const auto refused = readBytes<Attack>(bytes({7, 1, 2, 2, 'B', '1'}));
    EXPECT_EQ(refused.langid, 258);
    EXPECT_EQ(refused.boss, "");
}

TEST(ByteRecord, aLastFieldThatNotEverybodyIsToldMayBeMissing)
{
    EXPECT_EQ(writeBytes(Tower{7}), bytes({7}));
    EXPECT_EQ(writeBytes(Tower{7, 258}), bytes({7, 1, 2}));
    EXPECT_EQ(readBytes<Tower>(bytes({7})).score, std::nullopt);
    EXPECT_EQ(readBytes<Tower>(bytes({7, 1, 2})).score, 258);
    // Half a score counts as none and doesn't throw.
    EXPECT_EQ(readBytes<Tower>(bytes({7, 1})).score, std::nullopt);
}

TEST(ByteRecord, aShortMessageCountsAsFarAsItGoes)
{
    const std::string message = writeBytes(attack);
    for (std::size_t length = 1; length < message.size(); ++length) {
        const Attack read = readBytes<Attack>(message.substr(0, length));
        EXPECT_EQ(read.stp, attack.stp);
        // One byte, two for `langid`, then a length and two letters: the boss is whole from 6
        // bytes on.
        EXPECT_EQ(read.boss, length < 6 ? "" : "B1") << length;
        // A count and two points of four bytes each bring it to 15; until then there are no points
        // at all, not one.
        EXPECT_EQ(read.way.size(), length < 15 ? 0u : 2u) << "half a way leads elsewhere, " << length;
    }
    try {
        // Only the first field must be there, and the error names it.
        readBytes<Attack>("");
        FAIL() << "there is nothing to read";
    } catch (const DataError& error) {
        EXPECT_STREQ(error.what(), "stp: the message ends before it does");
    }
    // One byte of length reaches to 255, so 256 letters are refused, not cut.
    EXPECT_THROW(writeBytes(Attack{.boss = std::string(256, 'x')}), DataError);
}

}
