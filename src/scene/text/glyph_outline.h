#pragma once

#include <cstdint>
#include <vector>

namespace vq
{

// How much of each pixel a letter covers, row by row from the top.
struct Coverage {
    int width = 0;
    int height = 0;
    std::vector<std::uint8_t> parts; // of 255
};

// The letter as if a round pen of this radius, in pixels, had gone along its edge. To grow the picture takes a tenth of
// the time that it takes to grow the curves.
Coverage outlined(const Coverage& letter, float radius);
// How many more pixels it then has on each side.
int marginOf(float radius);

}
