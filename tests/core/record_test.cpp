/*
 * Reads JSON into small structs and writes it back, with each struct listing its members for a
 * visitor in a static fields(). A text is parsed to a Value, read strictly into a record, and then
 * compared member by member or in written form. What doesn't fit ends in a DataError whose text
 * gives the path to the wrong member. The Table tests build on the same records: rows are found by
 * id, and rows of levels that weren't written are worked out from those around them.
 */
#include "core/levels.h"

#include <gtest/gtest.h>

namespace vq
{

// Without a wordsOf overload this enum is read from its number, so 1 means green.
enum class Colour { white, green };

enum class Season { spring, summer };
// This overload makes Season travel as a word. The place in the array is the enumerator's value,
// "summer" being 1, so both lists must keep the same order.
constexpr auto wordsOf(Season)
{
    return std::array{"spring", "summer"};
}

struct Gift {
    std::string id;
    int count = 1;
    static void fields(auto& f)
    {
        // A Gift without an id is an error, while one without a count keeps the default of 1.
        f("id", &Gift::id, needed);
        f("count", &Gift::count);
    }
};

struct Letter {
    std::string from = "nobody";
    double weight = 0.5;
    Colour colour = Colour::white;
    std::vector<Gift> gifts;
    std::map<int, bool> seen;
    // The type sets the range that is accepted: 256 and -1 are refused, not wrapped round.
    std::optional<std::uint8_t> rank;
    Season season = Season::spring;
    static void fields(auto& f)
    {
        f("from", &Letter::from);
        f("weight", &Letter::weight);
        f("colour", &Letter::colour);
        f("gifts", &Letter::gifts);
        f("seen", &Letter::seen);
        f("rank", &Letter::rank);
        f("season", &Letter::season);
    }
};

TEST(Record, comesBackAsItWasWritten)
{
    // The weight is left out, so its default of 0.5 has to show. 20.0 is accepted for an int
    // because it has no fraction.
    const Value value = Value::parse(
        R"({"from": "Ann", "colour": 1, "gifts": [{"id": "BS1"}, {"id": "D", "count": 20.0}], "seen": {"7": true}, "rank": 3, "season": "summer"})");
    const auto letter = readRecord<Letter>(value);
    EXPECT_EQ(letter.from, "Ann");
    EXPECT_EQ(letter.weight, 0.5);
    EXPECT_EQ(letter.colour, Colour::green);
    EXPECT_EQ(letter.gifts[0].count, 1);
    EXPECT_EQ(letter.gifts[1].count, 20);
    EXPECT_TRUE(letter.seen.at(7));
    EXPECT_EQ(letter.season, Season::summer);
    // Letter has no equality operator, so the round trip is compared in its written form.
    EXPECT_EQ(writeRecord(readRecord<Letter>(writeRecord(letter))), writeRecord(letter));
}

TEST(Record, wrongDataNamesItsPlace)
{
    // Each message has the path, what was expected and what was found. List places count from 0,
    // so the second gift's count is gifts.1.count.
    const std::pair<const char*, const char*> cases[] = {
        {R"({"from": 5})", "letter.from: text, not number"},
        {R"({"gifts": [{"id": "D"}, {"id": "D", "count": "2"}]})", "letter.gifts.1.count: a whole number, not string"},
        {R"({"gifts": [{}]})", "letter.gifts.0.id: is missing"},
        {R"({"season": "winter"})", "letter.season: one of spring, summer, not \"winter\""},
        {R"({"rank": 256})", "letter.rank: a whole number, not number"},
        {R"({"rank": -1})", "letter.rank: a whole number, not number"},
        {R"({"rank": 1e300})", "letter.rank: a whole number, not number"},
        {R"({"seen": {"x": true}})", "letter.seen: whole numbers as keys, not string"},
        {R"("text")", "letter: a record, not string"},
    };
    for (const auto& [json, message] : cases) {
        try {
            readRecord<Letter>(Value::parse(json), "letter");
            // Reached only if the read didn't throw, which would otherwise pass unnoticed.
            ADD_FAILURE() << json;
        } catch (const DataError& error) {
            EXPECT_STREQ(error.what(), message);
        }
    }
}

struct Parcel {
    std::string to;
    Value matter = Value::object();
    static void fields(auto& f)
    {
        f("to", &Parcel::to, needed);
        // With allElse the member takes the entries that no other field claims.
        f("", &Parcel::matter, allElse);
    }
};

TEST(Record, whatNoMemberNamesStandsTogether)
{
    const Value told{{"to", "Ann"}, {"tied", 1}, {"weight", {2, 3}}};
    const auto parcel = readRecord<Parcel>(told);
    EXPECT_EQ(parcel.matter, (Value{{"tied", 1}, {"weight", {2, 3}}}));
    // The collected entries go back beside "to", not into an object called "matter", so the
    // written form equals what was read.
    EXPECT_EQ(writeRecord(parcel), told);
    EXPECT_EQ(readWire<Parcel>(Value{{"to", "Bob"}}).matter, Value::object());
}

TEST(Record, oneOfSeveralIsTheFirstThatLacksNothing)
{
    using Post = std::variant<Parcel, Gift, Letter>;
    const auto read = [](const char* json) { return readWire<Post>(Value::parse(json)).index(); };
    // Both Parcel and Gift could be read from this, and the order of the variant decides.
    EXPECT_EQ(read(R"({"to": "Ann", "id": "D"})"), 0u);
    EXPECT_EQ(read(R"({"id": "D"})"), 1u);
    // Letter has no needed member and so accepts even an empty record. Placed earlier in the
    // variant it would hide the types after it.
    EXPECT_EQ(read("{}"), 2u);
    EXPECT_EQ(writeRecord(Post(Gift{"D", 2})), writeRecord(Gift{"D", 2}));
    EXPECT_THROW((readWire<std::variant<Parcel, Gift>>(Value{{"count", 2}})), DataError);
}

TEST(Record, anUpdateIsWholeOrNothingAndAPatchKeepsTheRest)
{
    Letter letter{.from = "Ann", .weight = 2};
    // "from" is good and "weight" is not, so a member-by-member update would leave Bob behind.
    EXPECT_THROW(updateRecord(letter, Value{{"from", "Bob"}, {"weight", "heavy"}}), DataError);
    EXPECT_EQ(letter.from, "Ann");
    patchRecord(letter, Value{{"from", "Bob"}});
    EXPECT_EQ(letter.from, "Bob");
    EXPECT_EQ(letter.weight, 2);
    // Unlike a patch, an update puts members that aren't given back to their defaults, so the
    // weight falls from 2 to 0.5.
    updateRecord(letter, Value{{"from", "Cid"}});
    EXPECT_EQ(letter.weight, 0.5);
    // A member that fails half-way through a patch leaves the record whole as well.
    EXPECT_THROW(patchRecord(letter, Value{{"from", "Dan"}, {"weight", "heavy"}}), DataError);
    EXPECT_EQ(letter.from, "Cid");
}

TEST(Table, isOrderedAsPeopleCountAndRefusesAWrongRow)
{
    // Runs of digits compare as numbers, which puts MQ_2 before MQ_10. Plain text order would turn
    // them round.
    const Table<Gift> table(Value::parse(R"({"MQ_10": {"id": "a"}, "MQ_2": {"id": "b"}, "A": {"id": "c"}})"), "task");
    std::string order;
    for (const auto& [id, row] : table)
        order += id + " ";
    EXPECT_EQ(order, "A MQ_2 MQ_10 ");
    EXPECT_EQ(table.at("MQ_2").id, "b");
    EXPECT_EQ(table.find("MQ_3"), nullptr);
    try {
        Table<Gift>(Value::parse(R"({"MQ_1": {"count": 2}})"), "task");
        ADD_FAILURE();
    } catch (const DataError& error) {
        EXPECT_STREQ(error.what(), "table task, row MQ_1.id: is missing");
    }
}

TEST(Table, levelsLeftOutLieBetweenTheirNeighbours)
{
    const Table<Letter> table(Value::parse(R"({
        "SK1_H2_1": {"weight": 10, "gifts": [{"id": "D", "count": 1}], "rank": 1},
        "SK1_H2_11": {"weight": 30, "gifts": [], "rank": 6},
        "SK1_H10_1": {"weight": 7},
        "SK3": {"weight": 3}})"),
                              "letter");
    // Level 6 is half-way from 1 to 11, so the weight is 10 + (30 - 10) * 5 / 10 = 20. The rank
    // would be 3.5 and is rounded to 4, and the gifts, which can't be blended, come from the lower
    // row.
    EXPECT_EQ(findRow(table, "SK1_H2_6")->weight, 20);
    EXPECT_EQ(findRow(table, "SK1_H2", 6)->rank, 4);
    EXPECT_EQ(findRow(table, "SK1_H2", 6)->gifts.size(), 1u);
    EXPECT_EQ(findRow(table, "SK1_H2", 11)->weight, 30);
    // A row written without a level answers for whichever level is asked, here 5.
    EXPECT_EQ(findRow(table, "SK3", 5)->weight, 3);
    // Nothing is made up outside the written levels: 0 and 12 lie beyond 1 to 11, and SK1_H10 has
    // level 1 alone.
    for (const char* none : {"SK1_H2_0", "SK1_H2_12", "SK1_H2", "SK1_H10_2", "SK2_1", "SK9_1", "SK1_H2_x", ""})
        EXPECT_FALSE(findRow(table, none)) << none;

    // Who stands above the highest level has what that gives.
    EXPECT_EQ(reachedRow(table, "SK1_H2", 1)->weight, 10);
    EXPECT_EQ(reachedRow(table, "SK1_H2", 99)->weight, 30);
    // Below the lowest level nothing has been reached yet, so there is no row, whereas above the
    // highest the last one holds.
    EXPECT_EQ(reachedRow(table, "SK1_H2", 0), nullptr);
    EXPECT_EQ(reachedRow(table, "SK2", 5), nullptr);
    EXPECT_EQ(findRowOrHighest(table, "SK1_H2_6")->weight, 20);
    EXPECT_EQ(findRowOrHighest(table, "SK1_H2_99")->weight, 30);
    EXPECT_FALSE(findRowOrHighest(table, "SK2_1"));

    const Table<Letter> levels(Value::parse(R"({"1": {"weight": 1}, "2": {"weight": 2}, "10": {"weight": 5}})"),
                               "level");
    // The first pair is spelled out so that the type of the list can be deduced. The largest int
    // must also end at row 10, which a search adding one to the level would overflow.
    for (const auto& [level, weight] : {std::pair(2, 2), {10, 5}, {99, 5}, {std::numeric_limits<int>::max(), 5}})
        EXPECT_EQ(reachedRow(levels, level)->weight, weight) << level;
    EXPECT_EQ(reachedRow(levels, 0), nullptr);
}

}
