#pragma once

#include <filesystem>
#include <map>
#include <nlohmann/json.hpp>
#include <string>
#include <vector>

namespace vq::art
{

// What a drawing is told: "colour" is "green", "w" is "80". A part sees what the whole was told.
using Parameters = std::map<std::string, std::string, std::less<>>;

struct Animation {
    int frames = 0; // 1/24 s each
    int hold = 1;   // frames that each picture stays
    bool loop = false;
};

// Figures that move: what they wear and how they stand, walk and strike.
//
// A stance ("sword", "bow") has its resting pose and moves of its own beside those that all share. A move gives a few
// key poses as differences from the resting one; the frames between follow softly.
class Puppets
{
public:
    // Reads costumes.json and moves.json.
    explicit Puppets(const std::filesystem::path& folder);

    // The names of the costumes that match a pattern such as "H*".
    std::vector<std::string> costumes(const std::string& pattern) const;

    // Every part of a costume, at rest.
    Parameters costume(const std::string& name) const;

    Animation animation(const std::string& stance, const std::string& move) const;

    // Puts the figure into the pose of a frame, counted from 0.
    void pose(const std::string& stance, const std::string& move, int frame, Parameters& figure) const;

private:
    const nlohmann::json& find(const std::string& stance, const std::string& move) const;

    nlohmann::json costumes_;
    nlohmann::json moves_;
};

}
