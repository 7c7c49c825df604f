#pragma once

#include <cstdint>
#include <vector>

namespace vq::sound
{

// How loud 16-bit stereo is to the ear, in decibels below full scale, as ITU-R BS.1770 measures it: an effect where it
// is loudest, over 0.4 s, and music on average.
double loudness(const std::vector<int16_t>& samples, bool music);

// Ends an effect where nothing is left to hear, at the latest after so many seconds, and lets it fade.
void endSoftly(std::vector<int16_t>& samples, double longest);

}
