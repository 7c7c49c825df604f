#pragma once

#include <array>
#include <filesystem>
#include <map>
#include <nlohmann/json.hpp>
#include <string>
#include <vector>

namespace vq::art
{

// What a drawing is told: "colour" is "green", "w" is "80". A part sees what the whole was told.
using Parameters = std::map<std::string, std::string, std::less<>>;

// Figures that move: what they wear, where their joints are, and how they stand, walk and strike.
//
// A costume names its rig, its stance and its parts. A rig ("person", "beast") has joints, parts that hang on them, and
// for each view the order of the parts. A stance ("sword", "bow") has its resting pose and its moves, each a few key
// poses given as differences from the resting one.
class Puppets
{
public:
    // Reads costumes.json, rigs.json and moves.json.
    explicit Puppets(const std::filesystem::path& folder);

    // The names of the costumes that match a pattern such as "H*".
    std::vector<std::string> costumes(const std::string& pattern) const;

    // Every part of a costume, and its pose at rest.
    const Parameters& costume(const std::string& name) const;

    // The whole figure in the pose that it is told, as a piece of a drawing. Its feet stand at the origin, or the joint
    // that it is told as "around".
    std::string posed(const Parameters& figure, const std::string& view) const;

    // One part, to be painted by itself.
    struct Part {
        std::string drawing;       // a piece of a drawing, around its joint; empty when the costume has none
        std::array<double, 4> box; // left, top, width, height of the room that it may take
        nlohmann::json row;        // what the game is told of it
    };
    std::vector<Part> parts(const Parameters& figure, const std::string& view) const;

    // What the game is told of a view but for its parts, and of the figure but for its views.
    nlohmann::json viewRow(const Parameters& figure, const std::string& view) const;
    nlohmann::json figureRow(const Parameters& figure) const;

private:
    const nlohmann::json& rigOf(const Parameters& figure) const;
    std::string transformOf(const Parameters& figure, const std::string& view, const std::string& joint) const;
    std::array<double, 2> restOf(const Parameters& figure, const std::string& view, const std::string& joint) const;
    std::string shown(const Parameters& figure, const std::string& view, const std::string& told,
                      const std::string& rider) const;
    size_t placeOf(const std::string& value) const;
    nlohmann::json moveRow(const nlohmann::json& move, const nlohmann::json& rest, int frames) const;

    nlohmann::json rigs_;
    nlohmann::json stances_;
    std::map<std::string, Parameters> costumes_;
    std::vector<std::string> values_; // of a pose: those that change softly, then the choices
    size_t smooth_ = 0;
};

}
