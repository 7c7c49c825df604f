/*
 * Measures loudness by filtering both sides of the sound, adding up their energy and turning it
 * into decibels, and cuts and fades the end of an effect. Both work on interleaved stereo, two
 * samples to a frame.
 */
#include "loudness.h"

#include "orchestra.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

namespace vq::sound
{

namespace
{

// Each output depends on the two inputs and outputs before it, so each side needs a filter of its
// own, fed in order.
struct Filter {
    double b0, b1, b2, a1, a2;
    double x1 = 0, x2 = 0, y1 = 0, y2 = 0;

    double operator()(double x)
    {
        const double y = b0 * x + b1 * x1 + b2 * x2 - a1 * y1 - a2 * y2;
        x2 = std::exchange(x1, x);
        y2 = std::exchange(y1, y);
        return y;
    }
};

// The head in the way of the sound, and the ear's weakness for low tones, at 44.1 kHz.
constexpr Filter head{1.530841230050348, -2.650979995154729, 1.169079079921587, -1.663655113256020, 0.712595428073225};
constexpr Filter ear{1, -2, 1, -1.989169673629796, 0.989199035787039};

}

double loudness(const std::vector<int16_t>& samples, bool music)
{
    constexpr double offset = -0.691;
    const std::size_t frames = samples.size() / 2, window = sampleRate * 4 / 10, step = window / 8;
    // Running sums make the energy of any window one subtraction: heard[from + window] -
    // heard[from].
    std::vector<double> heard(frames + 1); // the energy of all frames before
    std::array<Filter, 2> heads{head, head}, ears{ear, ear};
    for (std::size_t frame = 0; frame < frames; ++frame) {
        heard[frame + 1] = heard[frame];
        for (std::size_t side = 0; side < 2; ++side)
            heard[frame + 1] += std::pow(ears[side](heads[side](samples[2 * frame + side] / 32768.0)), 2);
    }
    // An effect shorter than the window is still divided by the whole window, as if silence
    // followed.
    double loudest = heard[std::min(frames, window)];
    for (std::size_t from = step; from + window <= frames; from += step)
        loudest = std::max(loudest, heard[from + window] - heard[from]);
    const double energy = music ? heard[frames] / double(frames) : loudest / double(window);
    // The floor keeps the logarithm finite: silence gives -120.691.
    return offset + 10 * std::log10(std::max(energy, 1e-12));
}

void endSoftly(std::vector<int16_t>& samples, double longest)
{
    constexpr int silence = 160;        // of 32768: -46 dB
    constexpr double shortest = 0.03;   // seconds of fading, so that nothing ends with a click
    constexpr double ofACutSound = 0.4; // the part of it that fades
    const auto last = std::find_if(samples.rbegin(), samples.rend(), [](int16_t s) { return std::abs(s) > silence; });
    // Rounds up to whole frames: 5 samples up to the last audible one make 3 frames. Pure silence
    // gives 0 and empties the sound.
    const auto heard = static_cast<std::size_t>(samples.rend() - last + 1) / 2;
    const std::size_t frames = std::min(heard, static_cast<std::size_t>(longest * sampleRate));
    samples.resize(frames * 2);
    // At 44100 frames a second, an uncut sound fades over 1323 frames, and one cut to 44100 over
    // 17640, but never over more than it has.
    const double fade =
        std::min(double(frames), std::max(shortest * sampleRate, frames < heard ? ofACutSound * double(frames) : 0));
    for (std::size_t i = 0; i < samples.size(); ++i) {
        const double left = double(frames - i / 2) / fade;
        // Squared, so halfway through the fade a quarter of the amplitude is left.
        if (left < 1)
            samples[i] = static_cast<int16_t>(samples[i] * left * left);
    }
}

}
