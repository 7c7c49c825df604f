#pragma once

#include "score.h"

#include <cstdint>
#include <filesystem>

namespace vq::sound
{

constexpr int sampleRate = 44100;

// Plays a score with the instruments of a sound font. Returns 16-bit stereo.
//
// A loop ends with the echo of its last notes under its first ones, so that it can start again unheard.
std::vector<int16_t> play(const Score& score, const std::filesystem::path& soundFont, bool loop);

}
