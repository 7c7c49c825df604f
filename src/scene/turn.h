#pragma once

#include <numbers>

namespace vq
{

// The sine and the cosine of an angle in degrees, to five digits: enough to turn a picture. Those of the standard
// library see to the last digit, and took a seventh of a frame with thousands of turning sprites.
struct Turn {
    float sine = 0;
    float cosine = 1;

    Turn() = default;
    explicit Turn(float degrees)
    {
        constexpr float wholes = 3 << 22; // what is added to it loses its fraction
        const float turns = degrees * (1 / 360.0f);
        const float half = (turns - (turns + wholes - wholes)) * std::numbers::pi_v<float>;
        // The two series of half the angle, in pairs that a processor works out side by side.
        const float x2 = half * half, x4 = x2 * x2;
        const float s = half * ((1 - x2 * (1 / 6.0f)) + x4 * ((1 / 120.0f - x2 * (1 / 5040.0f)) +
                                                              x4 * (1 / 362880.0f - x2 * (1 / 39916800.0f))));
        const float c = (1 - x2 * (1 / 2.0f)) +
                        x4 * ((1 / 24.0f - x2 * (1 / 720.0f)) + x4 * (1 / 40320.0f - x2 * (1 / 3628800.0f)));
        sine = 2 * s * c;
        cosine = 1 - 2 * s * s;
    }
};

}
