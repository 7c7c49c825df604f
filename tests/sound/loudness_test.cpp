/*
 * Measures made-up tones whose loudness can be worked out by hand, then trims one and looks at its
 * length, its last sample and its untouched beginning.
 */
#include "loudness.h"

#include "orchestra.h"

#include <cmath>
#include <gmock/gmock.h>

namespace vq::sound
{

// So many seconds of a kilohertz on both sides, and silence after it.
std::vector<int16_t> whistle(double amplitude, double seconds, double silence = 0)
{
    std::vector<int16_t> samples;
    for (int frame = 0; frame < (seconds + silence) * sampleRate; ++frame) {
        const double tone = frame < seconds * sampleRate ? std::sin(2 * M_PI * 997 * frame / sampleRate) : 0;
        // Left and right lie side by side, so a frame is two samples.
        samples.insert(samples.end(), 2, static_cast<int16_t>(std::lround(32767 * amplitude * tone)));
    }
    return samples;
}

// An amplitude of 0.1 is -20 dB. Averaged over four seconds, one second of it has a quarter of the
// power, 6 dB less.
TEST(Loudness, isThatOfTheLoudestMomentAndOfMusicOnAverage)
{
    EXPECT_NEAR(loudness(whistle(0.1, 1), false), -20, 0.1);
    EXPECT_NEAR(loudness(whistle(0.1, 1, 3), false), -20, 0.1);
    EXPECT_NEAR(loudness(whistle(0.1, 0.1), false), -26, 0.1) << "what is over at once is heard less";
    EXPECT_NEAR(loudness(whistle(0.1, 1, 3), true), -26, 0.1);
}

TEST(Loudness, anEffectEndsWithoutSilenceAndWithoutAClick)
{
    for (const double longest : {60.0, 0.5}) {
        std::vector<int16_t> samples = whistle(0.9, 1, 2);
        endSoftly(samples, longest);
        EXPECT_NEAR(double(samples.size()) / 2 / sampleRate, std::min(longest, 1.0), 0.001);
        EXPECT_LT(std::abs(samples.back()), 30);
        EXPECT_EQ(samples[500], whistle(0.9, 1)[500]) << "the beginning stays";
    }
}

}
