#pragma once

#include "core/record.h"
#include "guide/model/guide_rows.h"

// The opening and the siege as their tables tell them. Times are seconds.

namespace vq
{

using StoryPair = std::array<float, 2>;

// Something that moves in a painting. Places are those of its drawing: 1140 by 640, y downwards.
struct PaintingLayer {
    std::string picture, figure, particles; // one of the three
    StoryPair at{570, 320};
    std::optional<StoryPair> size; // of a picture, or of the field in which particles come
    StoryPair pivot{0.5f, 0.5f};   // of a picture
    std::string move = "stand";    // of a figure
    float pace = 1;                // of that move
    float scale = 1;
    float turn = 0;
    bool mirrored = false;
    std::string colour = "white";
    float opacity = 255;
    bool glow = false;

    float delay = 0;   // it fades in so late
    StoryPair drift{}; // its way in a second
    float spin = 0;    // degrees in a second
    float period = 4;  // of the four that follow
    float sway = 0;    // degrees to either side
    float bob = 0;     // units up and down
    float hop = 0;     // units up, in one leap after the other
    float pulse = 0;   // the part of its opacity that comes and goes

    static void fields(auto& f)
    {
        using Row = PaintingLayer;
        f("picture", &Row::picture), f("figure", &Row::figure), f("particles", &Row::particles);
        f("at", &Row::at), f("size", &Row::size), f("pivot", &Row::pivot), f("move", &Row::move), f("pace", &Row::pace);
        f("scale", &Row::scale), f("turn", &Row::turn), f("mirrored", &Row::mirrored);
        f("colour", &Row::colour), f("opacity", &Row::opacity), f("glow", &Row::glow);
        f("delay", &Row::delay), f("drift", &Row::drift), f("spin", &Row::spin), f("period", &Row::period);
        f("sway", &Row::sway), f("bob", &Row::bob), f("hop", &Row::hop), f("pulse", &Row::pulse);
    }
};

// One scene of a film: a picture, the layers before it, and the camera's slow way over it.
struct PaintingRow {
    static constexpr auto table = "story_painting";

    std::string picture;       // its id, unless told
    StoryPair focus{570, 320}; // stays in its place while the camera zooms
    StoryPair zoom{1, 1.1f};
    std::vector<PaintingLayer> layers;

    static void fields(auto& f)
    {
        f("picture", &PaintingRow::picture), f("focus", &PaintingRow::focus), f("zoom", &PaintingRow::zoom);
        f("layers", &PaintingRow::layers);
    }
};

struct FilmShot {
    std::string painting, caption, sound;
    double seconds = 0;
    double swap = 0; // the caption's second line takes the place of its first; at 0 both stand together

    static void fields(auto& f)
    {
        f("painting", &FilmShot::painting, needed), f("caption", &FilmShot::caption, needed),
            f("sound", &FilmShot::sound);
        f("seconds", &FilmShot::seconds, needed), f("swap", &FilmShot::swap);
    }
};

// A part of the story in paintings: the foreword, a curtain that opens on the first shot, and the others.
struct FilmRow {
    static constexpr auto table = "story_film";

    std::vector<std::string> foreword;
    double reading = 0;     // of each of its lines
    double curtain = 0;     // how long it takes to open
    double curtainRest = 0; // from then until the first caption
    double linger = 0;      // by so much the later shots outlast their seconds
    std::vector<FilmShot> shots;
    int countdown = 0;      // what the skip button begins with
    bool minutes = false;   // it shows those too
    bool skipsLate = false; // it comes with the first caption

    static void fields(auto& f)
    {
        f("foreword", &FilmRow::foreword), f("reading", &FilmRow::reading), f("curtain", &FilmRow::curtain);
        f("curtainRest", &FilmRow::curtainRest), f("linger", &FilmRow::linger), f("shots", &FilmRow::shots, needed);
        f("countdown", &FilmRow::countdown), f("minutes", &FilmRow::minutes), f("skipsLate", &FilmRow::skipsLate);
    }
};

// A moment of a sequence in the besieged city.
struct StoryCue {
    enum class Does { look, talk, tell, speed, assault, boom, shake, toWall, battle };

    double at = 0; // on the stage's clock, which a cue may slow down
    Does does = Does::look;
    StoryPair to{};     // look: a point of the map
    float scale = 0;    // look; 0 keeps it
    double seconds = 0; // look
    bool even = false;  // look: at one speed
    std::string event;  // tell
    float factor = 1;   // speed

    std::vector<GuideLine> lines; // talk

    static void fields(auto& f)
    {
        f("at", &StoryCue::at), f("do", &StoryCue::does, needed), f("to", &StoryCue::to), f("scale", &StoryCue::scale);
        f("seconds", &StoryCue::seconds), f("even", &StoryCue::even), f("event", &StoryCue::event);
        f("factor", &StoryCue::factor), f("lines", &StoryCue::lines);
    }
};
constexpr auto wordsOf(StoryCue::Does)
{
    return std::array{"look", "talk", "tell", "speed", "assault", "boom", "shake", "to wall", "battle"};
}

// What happens in a scene of the prologue: "stage1" and the like, and "siege" for the first attack.
struct SequenceRow {
    static constexpr auto table = "story_sequence";

    std::vector<StoryCue> cues;
    static void fields(auto& f) { f("cues", &SequenceRow::cues, needed); }
};

// A part of the army before the walls. Places and ways are those of the city's map.
struct BesiegerRow {
    static constexpr auto table = "story_siege";
    enum class Role { stands, storms, marches, casts, shoots, hurls, burns };

    Role role = Role::stands;
    std::string model;
    StoryPair at{};
    std::optional<StoryPair> spacing; // with it they are three by three
    float scale = 1;
    double delay = 0;  // after the word is given
    StoryPair way{};   // that they run, or that their missiles fly
    std::string sound; // while they run, or at each throw

    static void fields(auto& f)
    {
        f("role", &BesiegerRow::role, needed), f("model", &BesiegerRow::model), f("at", &BesiegerRow::at, needed);
        f("spacing", &BesiegerRow::spacing), f("scale", &BesiegerRow::scale), f("delay", &BesiegerRow::delay);
        f("way", &BesiegerRow::way), f("sound", &BesiegerRow::sound);
    }
};
constexpr auto wordsOf(BesiegerRow::Role)
{
    return std::array{"stands", "storms", "marches", "casts", "shoots", "hurls", "burns"};
}

}
