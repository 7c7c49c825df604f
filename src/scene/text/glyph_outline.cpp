#include "scene/text/glyph_outline.h"

#include <algorithm>
#include <cmath>

namespace vq
{

namespace
{
constexpr float unit = 64;              // distances count in such parts of a pixel
constexpr std::int16_t farAway = 16384; // what is added to it still leaves a number
}

int marginOf(float radius)
{
    return static_cast<int>(std::ceil(radius));
}

// Each pixel gets its distance from the letter's edge, by way of the nearest pixel that the letter touches: one that is
// half covered lies on the edge.
Coverage outlined(const Coverage& letter, float radius)
{
    const int margin = marginOf(radius);
    const int width = letter.width + 2 * margin, height = letter.height + 2 * margin;
    std::vector<std::int16_t> edge(letter.parts.size()), nearest(static_cast<std::size_t>(width * height), farAway);
    std::ranges::transform(letter.parts, edge.begin(), [](std::uint8_t part) {
        return part == 0 ? farAway : static_cast<std::int16_t>(std::lround(unit / 2 - unit * part / 255));
    });
    for (int dy = -margin; dy <= margin; ++dy)
        for (int dx = -margin; dx <= margin; ++dx) {
            const float way = std::hypot(static_cast<float>(dx), static_cast<float>(dy));
            if (way > radius + 1)
                continue;
            const auto added = static_cast<std::int16_t>(std::lround(way * unit));
            for (int y = 0; y < letter.height; ++y) {
                const std::int16_t* const from = &edge[static_cast<std::size_t>(y * letter.width)];
                std::int16_t* const to = &nearest[static_cast<std::size_t>((y + margin + dy) * width + margin + dx)];
                for (int x = 0; x < letter.width; ++x)
                    to[x] = std::min<std::int16_t>(to[x], static_cast<std::int16_t>(from[x] + added));
            }
        }
    Coverage grown{width, height, std::vector<std::uint8_t>(nearest.size())};
    std::ranges::transform(nearest, grown.parts.begin(), [radius](std::int16_t distance) {
        return static_cast<std::uint8_t>(std::clamp(radius + 0.5f - distance / unit, 0.0f, 1.0f) * 255 + 0.5f);
    });
    return grown;
}

}
