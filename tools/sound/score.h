#pragma once

#include <nlohmann/json.hpp>
#include <string>
#include <vector>

namespace vq::sound
{

struct Voice {
    std::string instrument; // as the sound font calls it
    int volume = 0;         // 0 to 127
    int pan = 0;            // 0 left to 127 right
};

struct Note {
    double start = 0; // seconds
    double length = 0;
    int voice = 0;
    int key = 0;
    int velocity = 0;
};

struct Score {
    double seconds = 0;
    std::vector<Voice> voices;
    std::vector<Note> notes; // in the order in which they begin
};

// Reads a piece of music written as text.
//
// Bars stand between "|"; the words of a bar share its time evenly. A word is a note ("f#5"; without its octave it
// takes the last one), several at once ("c4+e4"), "_" to hold or "-" for silence. "chords" names the harmony bar by bar
// ("D | A/C# | G A"). A voice has "notes" of its own, or a "pattern" over the chords: 1, 2, 3... are the tones of the
// chord from below, 0 is its bass. "bars": [9, 16] lets a pattern play in those bars only.
Score readScore(const nlohmann::json& piece);

}
