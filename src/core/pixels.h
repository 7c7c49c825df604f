#pragma once

#include "core/workers.h"

#include <cstdint>
#include <span>
#include <string>
#include <string_view>

namespace vq
{

// Pixels, four bytes each, in a file that several threads unpack together: what the player has just tapped for must be
// there with the next frame. It is a plain zstd file, whose first part tells the size and is skipped by others.
std::string packPixels(std::span<const std::uint8_t> rgba, int width, int height);

bool arePackedPixels(std::string_view file);

struct PixelSize {
    int width = 0;
    int height = 0;
    std::size_t bytes() const { return std::size_t(width) * std::size_t(height) * 4; }
};
// What the file says, which may be more than the memory has.
PixelSize sizeOfPixels(std::string_view file);

// Throws DataError unless the file holds exactly so many.
void unpackPixels(std::string_view file, std::span<std::uint8_t> rgba, Workers& workers);

}
