/*
 * Checks the reading of a server's loosely typed data, where values are converted, clamped or
 * dropped instead of refused. readWire forgives what makes no sense, readBooked converts as well
 * but throws on nonsense, and readRecord is the strict reader for the program's own files. Options
 * in fields() set ranges and say what zero means. Most cases read one field and compare its
 * written text, which also shows its type.
 */
#include "core/observable.h"
#include "core/record.h"

#include <gtest/gtest.h>

namespace vq
{

namespace
{

// The values leave a gap at 3, which the enum test below relies on.
enum class Season { spring = 1, summer, winter = 4 };

struct Mate {
    std::string name;
    int lv = 1;
    static void fields(auto& f) { f("name", &Mate::name, needed), f("lv", &Mate::lv); }
};

struct Loose {
    int head = 1001;
    int lv = 1;
    std::string uid;
    bool on = false;
    double rate = 0;
    std::map<std::string, std::int64_t> counts;
    std::vector<int> list;
    Season season = Season::summer;
    int face = 0;
    std::map<std::string, Mate> mates;
    std::optional<int> rank;
    int secret = 0;

    static void fields(auto& f)
    {
        f("head", &Loose::head);
        // Values outside are moved to the nearer bound, so 2147483647 becomes 999.
        f("lv", &Loose::lv, within(1, 999));
        f("uid", &Loose::uid);
        f("on", &Loose::on);
        f("rate", &Loose::rate);
        // For a map the range applies to each value: -4 becomes 0 and 99 becomes 50.
        f("counts", &Loose::counts, within(0, 50));
        f("list", &Loose::list);
        f("season", &Loose::season);
        // A word in place of the number is accepted here even by readBooked's kind of reading and
        // leaves 0.
        f("face", &Loose::face, orWord);
        f("mates", &Loose::mates);
        f("rank", &Loose::rank);
        f("secret", &Loose::secret, serverOnly);
    }
};

}

TEST(Wire, isReadAsItIsMeantWhereOurOwnFilesAreRefused)
{
    // Ints are held within 2^29 either way, so a sum of four still fits 32 bits. An object read as
    // a list is ordered by its keys, numbers first and by size, then words: 2, 10, a, b. Null
    // entries of a map are left out.
    const std::tuple<const char*, const char*, const char*> cases[] = {
        {"head", R"("7")", "7"},
        {"head", R"("")", "1001"},
        {"head", "2.9", "2"},
        {"head", "1e300", "536870911"}, // four of them can still be added
        {"head", "-9e9", "-536870912"},
        {"lv", R"("2147483647")", "999"},
        {"lv", "false", "1"},
        {"uid", "7", R"("7")"},
        {"uid", "7.0", R"("7")"},
        {"uid", "[]", R"("")"},
        {"on", R"("1")", "true"},
        {"on", R"("0")", "false"},
        {"rate", R"("0.5")", "0.5"},
        {"counts", R"({"a": "3", "b": -4, "c": null, "d": 99})", R"({"a":3,"b":0,"d":50})"},
        {"counts", "[4, 5]", R"({"0":4,"1":5})"},
        {"counts", "false", "{}"},
        {"list", R"({"10": 3, "2": "1"})", "[1,3]"},
        {"list", R"({"b": 5, "10": 3, "a": 4, "2": "1"})", "[1,3,4,5]"},
        {"face", R"("NPC")", "0"},
    };
    for (const auto& [field, given, meant] : cases) {
        const Value value{{field, Value::parse(given)}};
        EXPECT_EQ(writeRecord(readWire<Loose>(value))[field].dump(), meant) << value;
        // The same input has to fail in the strict reader, which proves that each case depends on
        // the looser rules.
        EXPECT_THROW(readRecord<Loose>(value), DataError) << value;
    }
}

TEST(Wire, whatMakesNoSenseCostsOnlyItselfUnlessItIsNeededOrBooked)
{
    // Damage stays as small as it can: a bad list entry or mate is dropped alone. Ann keeps her
    // place with the default level, while mate 2 lacks the needed name and goes.
    const std::tuple<const char*, const char*, const char*> cases[] = {
        {"head", R"("many")", "1001"},
        {"head", "[1]", "1001"},
        {"rate", R"("inf")", "0.0"},
        {"list", R"("x")", "[]"},
        {"list", R"([1, "x", 3])", "[1,3]"},
        {"rank", R"("first")", "null"},
        {"mates", R"({"1": {"name": "Ann", "lv": {}}, "2": {"lv": 3}, "3": "Bob"})", R"({"1":{"lv":1,"name":"Ann"}})"},
    };
    for (const auto& [field, given, meant] : cases) {
        const Value value{{field, Value::parse(given)}, {"uid", "7"}};
        const auto read = readWire<Loose>(value);
        // An unset rank comes out as null even if it isn't written, thanks to the fallback.
        EXPECT_EQ(writeRecord(read).value(field, Value()).dump(), meant) << value;
        EXPECT_EQ(read.uid, "7") << value;
        EXPECT_THROW(readBooked<Loose>(value), DataError) << value;
    }
    // A needed member has no default to fall back on, so even the forgiving reader throws.
    EXPECT_THROW(readWire<Mate>(Value{{"lv", 3}}), DataError);
    EXPECT_EQ(readField(Value{{"lv", "3"}}, "lv", 1), 3);
    EXPECT_EQ(readField(Value{{"lv", "high"}}, "lv", 1), 1);
    EXPECT_EQ(readField(Value("none"), "lv", 1), 1);
}

namespace
{

struct Batch {
    // Needed together with orZero means that a zero here makes the whole Batch count as absent.
    std::string soldiers;
    int num = 0;
    static void fields(auto& f) { f("soldiers", &Batch::soldiers, needed, orZero), f("num", &Batch::num); }
};

struct House {
    std::optional<Batch> batch;
    std::optional<std::int64_t> ends;
    Observable<std::string> owner{"Ann"};
    std::map<int, std::string> guests;
    std::map<int, Batch> rooms;

    static void fields(auto& f)
    {
        f("batch", &House::batch);
        f("ends", &House::ends, orZero);
        f("owner", &House::owner, orZero);
        f("guests", &House::guests, orZero);
        // Has no orZero of its own: the needed member of Batch decides which rooms exist.
        f("rooms", &House::rooms);
    }
};

}

TEST(Wire, zeroStandsForAnIdATimeOrARecordThatIsNotThere)
{
    for (const char* zero : {"0", R"("0")", R"("")", "false", "null"}) {
        const Value none = Value::parse(zero);
        // Starts with a batch, so that the patch has something to clear.
        House house{.batch = Batch{"S1", 5}, .ends = 7};
        const Value told{{"batch", {{"soldiers", none}, {"num", 3}}},
                         {"ends", none},
                         {"guests", {{"1", none}, {"2", "Bob"}}},
                         {"rooms", {{"1", none}, {"2", {{"soldiers", none}}}, {"3", {{"soldiers", "S2"}}}}}};
        const auto read = readBooked<House>(told);
        EXPECT_FALSE(read.batch) << zero;
        EXPECT_FALSE(read.ends) << zero;
        EXPECT_EQ(read.guests, (std::map<int, std::string>{{2, "Bob"}})) << zero;
        // Room 1 is zero itself and room 2 has zero soldiers, so only room 3 is left.
        EXPECT_EQ(read.rooms.size(), 1u) << zero;
        patchWire(house, told);
        EXPECT_FALSE(house.batch) << zero;
    }
    EXPECT_EQ(readWire<House>({{"owner", "0"}}).owner.get(), "");
    // An empty list also stands for a record that isn't there, even in the stricter reading.
    EXPECT_FALSE(readBooked<House>({{"batch", Value::array()}}).batch);
    EXPECT_TRUE(readBooked<Loose>({{"mates", {{"1", Value::array()}, {"2", 0}}}}).mates.empty());
    EXPECT_EQ(readWire<House>({{"batch", {{"soldiers", 7}}}}).batch->soldiers, "7");
    EXPECT_EQ(readRecord<House>({{"batch", {{"soldiers", "0"}}}}).batch->soldiers, "0")
        << "our own files mean what they say";
}

TEST(Wire, bringsNothingButTheNamedValuesOfAnEnum)
{
    // Numbers without a name go down to the next named value, 3 to 2 and 7 to 4, and those below
    // the lowest go up to 1.
    for (const auto& [given, meant] : {std::pair(-2147483648LL, 1), {3, 2}, {7, 4}, {4, 4}})
        EXPECT_EQ(writeRecord(readWire<Loose>(Value{{"season", given}}))["season"], meant) << given;
}

TEST(Wire, neverCarriesWhatOnlyTheServerKeeps)
{
    // A serverOnly member is left out unless the record is written for the store.
    EXPECT_FALSE(writeRecord(Loose()).contains("secret"));
    EXPECT_EQ(writeRecord(Loose{.secret = 4}, WrittenFor::store)["secret"], 4);
}

}
