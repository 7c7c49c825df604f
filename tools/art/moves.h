#pragma once

#include "drawings.h"

namespace vq::art
{

struct Animation {
    int frames = 0; // 1/24 s each
    bool loop = false;
};

// How puppets move. A stance ("sword", "bow") has its resting pose and moves of its own beside those that all share.
// A move gives a few key poses as differences from the resting one; the frames between follow softly.
class Moves
{
public:
    explicit Moves(const nlohmann::json& moves) : moves_(moves) {}

    Animation animation(const std::string& stance, const std::string& move) const;

    // Adds the pose of a frame, counted from 0, to what a drawing is told.
    void addPose(const std::string& stance, const std::string& move, int frame, Parameters& parameters) const;

private:
    const nlohmann::json& find(const std::string& stance, const std::string& move) const;

    nlohmann::json moves_;
};

}
