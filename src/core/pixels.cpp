#include "core/pixels.h"

#include "core/errors.h"

#include <zstd.h>

namespace vq
{

namespace
{

constexpr std::string_view begin("\x50\x2a\x4d\x18\x04\0\0\0", 8); // a skippable part of four bytes
constexpr std::size_t headSize = begin.size() + 4;
constexpr int strength = 19; // the most that packs a page within a second

}

std::string packPixels(std::span<const std::uint8_t> rgba, int width, int height)
{
    std::string file(headSize + ZSTD_compressBound(rgba.size()), '\0');
    file.replace(0, begin.size(), begin);
    for (std::size_t at = begin.size(); const int length : {width, height})
        for (const int part : {length & 255, length >> 8})
            file[at++] = static_cast<char>(part);
    const std::size_t size =
        ZSTD_compress(file.data() + headSize, file.size() - headSize, rgba.data(), rgba.size(), strength);
    require(!ZSTD_isError(size), "pixels can't be packed");
    file.resize(headSize + size);
    return file;
}

bool arePackedPixels(std::string_view file)
{
    return file.size() > headSize && file.starts_with(begin);
}

PixelSize sizeOfPixels(std::string_view file)
{
    const auto length = [&](std::size_t at) {
        return static_cast<std::uint8_t>(file[at]) | static_cast<std::uint8_t>(file[at + 1]) << 8;
    };
    return {length(begin.size()), length(begin.size() + 2)};
}

void unpackPixels(std::string_view file, std::span<std::uint8_t> rgba)
{
    if (ZSTD_decompress(rgba.data(), rgba.size(), file.data(), file.size()) != rgba.size())
        throw DataError("a broken page of pixels");
}

}
