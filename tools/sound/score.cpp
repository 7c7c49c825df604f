/*
 * Turns a piece of music, given as JSON, into notes with start, length, key and velocity, sorted
 * by start. The chords are read first, since patterns are laid over them. The text of each voice
 * is then cut into bars of words and goes to a Writer, which works out the timing and asks a
 * callback for the key of each tone, read either as a note name or as a step of the current chord.
 * The writers all append to one score, so its notes may be sorted only after the last voice.
 */
#include "score.h"

#include "core/errors.h"

#include <algorithm>
#include <fmt/format.h>
#include <map>
#include <sstream>

namespace vq::sound
{

using nlohmann::json;

namespace
{

using Words = std::vector<std::string>;

// Tones have no octave yet and may be negative; patternKey adds the octave.
struct Chord {
    int bass = 0;           // half tones above C
    std::vector<int> tones; // likewise, the root first
};

Words split(const std::string& text, char separator)
{
    Words parts;
    std::istringstream stream(text);
    for (std::string part; std::getline(stream, part, separator);)
        parts.push_back(part);
    return parts;
}

// A "|" as the last character adds no bar, but one at the front or two in a row leave a bar
// without words, which is an error. So each bar has at least one word, and Writer::bar can divide
// by their number.
std::vector<Words> bars(const std::string& text)
{
    std::vector<Words> result;
    for (const std::string& bar : split(text, '|')) {
        std::istringstream stream(bar);
        result.emplace_back(std::istream_iterator<std::string>(stream), std::istream_iterator<std::string>());
        if (result.back().empty())
            throw Error(fmt::format("bar {} is empty", result.size()));
    }
    return result;
}

// Takes a letter and its sharp or flat from the front of a word: "f#5" is 6 and leaves "5".
int takeTone(std::string& word)
{
    // The place of a letter is its distance from C: d is at 2, f at 5, b at 11. The blanks fill
    // the half tones between, so a blank would be found too and has to be refused below.
    static const std::string letters = "c d ef g a b";
    size_t tone = word.empty() ? std::string::npos : letters.find(static_cast<char>(std::tolower(word[0])));
    if (tone == std::string::npos || word[0] == ' ')
        throw Error(fmt::format("{} is no note", word));
    // Counting starts behind the letter, so a "b" in front is the note and those after it are
    // flats: "bb" is 11 - 1 = 10.
    size_t used = 1;
    int shift = 0;
    for (; used < word.size() && (word[used] == '#' || word[used] == 'b'); ++used)
        shift += word[used] == '#' ? 1 : -1;
    word.erase(0, used);
    return static_cast<int>(tone) + shift;
}

Chord readChord(std::string word)
{
    static const std::map<std::string, std::vector<int>> kinds = {
        {"", {0, 4, 7}},     {"m", {0, 3, 7}},    {"7", {0, 4, 7, 10}}, {"m7", {0, 3, 7, 10}}, {"maj7", {0, 4, 7, 11}},
        {"sus4", {0, 5, 7}}, {"sus2", {0, 2, 7}}, {"6", {0, 4, 7, 9}},  {"dim", {0, 3, 6}},    {"5", {0, 7}},
    };
    // Roots from G up lie below C, so that neighbouring chords stay in one register.
    auto root = [](std::string& tone) {
        int key = takeTone(tone);
        return key > 6 ? key - 12 : key;
    };
    Words parts = split(word, '/');
    Chord chord;
    // Must come before the lookup, because it cuts the root off and leaves only the kind: "Am7"
    // gives 9 - 12 = -3 and leaves "m7".
    int first = root(parts.at(0));
    if (!kinds.contains(parts[0]))
        throw Error(fmt::format("{} is no chord", word));
    for (int step : kinds.at(parts[0]))
        chord.tones.push_back(first + step);
    chord.bass = parts.size() > 1 ? root(parts[1]) : first;
    return chord;
}

// The key of a pattern's tone: 1, 2, 3... go up through the chord and on into the next octaves.
int patternKey(const Chord& chord, int octave, const std::string& word)
{
    int degree = std::stoi(word), size = static_cast<int>(chord.tones.size());
    // The chord D has the tones 2, 6 and 9. Degree 4 wraps round to the root an octave up, 2 + 12
    // = 14, which in octave 4 becomes 14 + 60 = 74.
    int key = degree == 0 ? chord.bass - 12 : chord.tones[(degree - 1) % size] + (degree - 1) / size * 12;
    return key + (octave + 1) * 12;
}

// Writes the words of one voice down as notes.
class Writer
{
public:
    Writer(Score& score, int voice, double barSeconds) : score_(score), voice_(voice), barSeconds_(barSeconds) {}

    template <class KeyOf>
    void bar(size_t number, const Words& words, const KeyOf& keyOf)
    {
        double step = barSeconds_ / static_cast<double>(words.size());
        for (size_t i = 0; i < words.size(); ++i) {
            double start = static_cast<double>(number) * barSeconds_ + static_cast<double>(i) * step;
            // The notes struck last are remembered beyond the end of a bar, so a "_" at the start
            // of the next one holds them over the bar line, by the step of that new bar. After "-"
            // there is nothing to hold.
            if (words[i] == "_") {
                for (size_t note : sounding_)
                    score_.notes[note].length += step;
                continue;
            }
            sounding_.clear();
            if (words[i] == "-")
                continue;
            // A player leans on the first beat and never strikes twice alike.
            int velocity = (i == 0 ? 92 : 80) + static_cast<int>((number * 7 + i * 5) % 9) - 4;
            // The velocity depends on bar and place alone, so the same text gives the same notes:
            // the third word of the second bar gets 80 + (7 + 10) % 9 - 4 = 84.
            for (const std::string& tone : split(words[i], '+')) {
                sounding_.push_back(score_.notes.size());
                score_.notes.push_back({start, step, voice_, keyOf(tone, i, words.size()), velocity});
            }
        }
    }

private:
    Score& score_;
    int voice_;
    double barSeconds_;
    // Indexes, not pointers, because the vector moves its notes as it grows. Sorting the notes
    // makes them void.
    std::vector<size_t> sounding_;
};

}

Score readScore(const json& piece)
{
    // Four beats at a tempo of 120 last 4 * 60 / 120 = 2 seconds.
    double barSeconds = piece.value("beats", 4.0) * 60 / piece.at("tempo").get<double>();
    std::vector<std::vector<Chord>> harmony;
    if (piece.contains("chords"))
        for (const Words& bar : bars(piece["chords"])) {
            harmony.emplace_back();
            std::transform(bar.begin(), bar.end(), std::back_inserter(harmony.back()), readChord);
        }

    Score score;
    size_t length = harmony.size();
    for (const json& part : piece.at("voices")) {
        int voice = static_cast<int>(score.voices.size());
        score.voices.push_back({part.at("instrument"), part.value("volume", 90), part.value("pan", 64)});
        Writer writer(score, voice, barSeconds);
        if (part.contains("notes")) {
            std::vector<Words> own = bars(part["notes"]);
            if (!harmony.empty() && own.size() != harmony.size())
                throw Error(fmt::format("{} has {} bars, the chords {}", score.voices.back().instrument, own.size(),
                                        harmony.size()));
            // Kept outside the loop, so that a note without an octave takes the last one even from
            // an earlier bar.
            int octave = 4;
            for (size_t i = 0; i < own.size(); ++i)
                writer.bar(i, own[i], [&](std::string word, size_t, size_t) {
                    int tone = takeTone(word);
                    if (!word.empty())
                        octave = std::stoi(word);
                    return (octave + 1) * 12 + tone;
                });
            length = std::max(length, own.size());
        } else {
            std::vector<Words> pattern = bars(part.at("pattern"));
            std::array<size_t, 2> range = part.value("bars", std::array<size_t, 2>{1, harmony.size()});
            // The range counts from 1 and includes its end: [9, 16] runs over the indexes 8 to 15,
            // cut off where the chords end. The pattern is chosen by the bar of the piece, not of
            // the range, so a pattern of two bars that enters in bar 10 begins with its second.
            for (size_t i = range[0] - 1; i < std::min(range[1], harmony.size()); ++i)
                writer.bar(i, pattern[i % pattern.size()], [&](const std::string& word, size_t at, size_t count) {
                    // Shares the words out among the chords of the bar: with three words over two
                    // chords, places 0 and 1 give chord 0, and place 2 gives 2 * 2 / 3 = 1.
                    return patternKey(harmony[i][at * harmony[i].size() / count], part.value("octave", 4), word);
                });
        }
    }
    score.seconds = static_cast<double>(length) * barSeconds;
    // Stable, so that notes with the same start stay in the order of their voices.
    std::stable_sort(score.notes.begin(), score.notes.end(), [](auto& a, auto& b) { return a.start < b.start; });
    return score;
}

}
