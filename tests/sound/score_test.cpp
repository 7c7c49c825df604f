/*
 * Feeds small scores in JSON to readScore and compares the notes that come out, each written as
 * one line of key, start and length in seconds.
 */
#include "score.h"

#include "core/value.h"

#include <fmt/format.h>
#include <gmock/gmock.h>

namespace vq::sound
{

std::vector<std::string> notesOf(const char* piece)
{
    std::vector<std::string> result;
    for (const Note& note : readScore(Value::parse(piece)).notes)
        result.push_back(fmt::format("{} at {} for {}", note.key, note.start, note.length));
    return result;
}

TEST(Score, theWordsOfABarShareItsTime)
{
    // At 60 beats a minute a bar lasts four seconds.
    EXPECT_THAT(
        notesOf(R"({"tempo": 60, "voices": [{"instrument": "Harp", "notes": "c4 _ e - | f#+a5 bb4"}]})"),
        testing::ElementsAre("60 at 0 for 2", "64 at 2 for 1", "66 at 4 for 2", "81 at 4 for 2", "70 at 6 for 2"));
}

// At 240 beats a bar lasts one second. The 4 lands on key 67, a G, both times: it is the root of
// G/B and the seventh of Am7. With bars [2, 2] only the second chord sounds, a D at second 1.
TEST(Score, aPatternFollowsTheChords)
{
    EXPECT_THAT(
        notesOf(
            R"({"tempo": 240, "chords": "C G/B | Am7", "voices": [{"instrument": "Harp", "octave": 4, "pattern": "0 4"}]})"),
        testing::ElementsAre("48 at 0 for 0.5", "67 at 0.5 for 0.5", "45 at 1 for 0.5", "67 at 1.5 for 0.5"));
    EXPECT_THAT(
        notesOf(
            R"({"tempo": 240, "chords": "C | D | E", "voices": [{"instrument": "Harp", "bars": [2, 2], "pattern": "1"}]})"),
        testing::ElementsAre("62 at 1 for 1"));
}

TEST(Score, aFaultIsRefused)
{
    // Any exception will do here, even one from the JSON parser, so the text around the voice has
    // to stay valid.
    for (const char* voice :
         {R"("notes": "c4 h")", R"("notes": "c4 | | d")", R"("notes": "c4 d e")", R"("pattern": "x")"})
        EXPECT_ANY_THROW(notesOf(
            fmt::format(R"({{"tempo": 60, "chords": "C | G", "voices": [{{"instrument": "Harp", {}}}]}})", voice)
                .c_str()))
            << voice;
    EXPECT_ANY_THROW(notesOf(R"({"tempo": 60, "chords": "Cfoo", "voices": []})"));
}

}
