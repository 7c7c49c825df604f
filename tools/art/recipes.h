#pragma once

#include "drawings.h"

#include <array>
#include <optional>

namespace vq::art
{

// Raised when the builder itself paints pictures in another way, so that none is taken from the cache.
constexpr int edition = 3;

// One picture of the game, ready to be painted.
struct Picture {
    std::string name;
    std::string atlas;
    std::string svg;
    Size size;                                  // design units
    std::optional<std::array<double, 4>> slice; // nine-slice caps: left, bottom, right, top
    std::string digest;                         // the same for pictures that look the same
    double pixels = 2;                          // for a design unit, unless the picture is too large for that
};

struct Animation {
    int frames = 0; // 1/24 s each
    int hold = 1;   // frames that each picture stays
    bool loop = false;
};

struct Recipes {
    std::vector<Picture> pictures;
    std::map<std::string, Animation> animations;
    // As the game reads them, but that each part names its "picture" and the "corner" of that around its joint.
    std::map<std::string, nlohmann::json> puppets;

    // Fails when the name is taken.
    void add(Picture picture);
    void add(const std::string& name, Animation animation);

private:
    std::map<std::string, std::string> owners_; // picture to atlas
};

// Reads the families of pictures of a folder: pictures/NAME.json becomes the atlas NAME.
Recipes readRecipes(const std::filesystem::path& folder, Drawings& drawings);

}
