/*
 * Packs pixels into a row of zstd frames and unpacks those side by side. packPixels writes a head
 * of twelve bytes that holds width and height, then one frame for each strip of up to 512 KiB.
 * unpackPixels walks the frames in order to learn which part of the memory each one fills, and
 * only then lets the workers loose.
 */
#include "core/pixels.h"

#include "core/errors.h"

#include <zstd.h>

namespace vq
{

namespace
{

constexpr std::string_view begin("\x50\x2a\x4d\x18\x04\0\0\0", 8); // a skippable part of four bytes
constexpr std::size_t headSize = begin.size() + 4;
constexpr int strength = 19;                  // the most that packs a page within a second
constexpr std::size_t stripBytes = 512 << 10; // enough for one thread, and little is lost by packing them apart

}

std::string packPixels(std::span<const std::uint8_t> rgba, int width, int height)
{
    std::string file(begin);
    // Low byte first, two bytes for each length, so 65535 is the most that fits: 300 becomes 44
    // and 1.
    for (const int length : {width, height})
        for (const int part : {length & 255, length >> 8})
            file += static_cast<char>(part);
    for (std::string packed(ZSTD_compressBound(stripBytes), '\0'); !rgba.empty();) {
        const auto strip = rgba.first(std::min(stripBytes, rgba.size()));
        const std::size_t size = ZSTD_compress(packed.data(), packed.size(), strip.data(), strip.size(), strength);
        require(!ZSTD_isError(size), "pixels can't be packed");
        file.append(packed, 0, size);
        rgba = rgba.subspan(strip.size());
    }
    return file;
}

bool arePackedPixels(std::string_view file)
{
    // The head alone, which is what packPixels makes of no pixels, doesn't count.
    return file.size() > headSize && file.starts_with(begin);
}

PixelSize sizeOfPixels(std::string_view file)
{
    // Goes through an unsigned byte, since a plain char may be negative. The head must be there:
    // its length isn't checked here.
    const auto length = [&](std::size_t at) {
        return static_cast<std::uint8_t>(file[at]) | static_cast<std::uint8_t>(file[at + 1]) << 8;
    };
    return {length(begin.size()), length(begin.size() + 2)};
}

void unpackPixels(std::string_view file, std::span<std::uint8_t> rgba, Workers& workers)
{
    const auto demand = [](bool good) {
        if (!good)
            throw DataError("a broken page of pixels");
    };
    std::vector<std::pair<std::string_view, std::span<std::uint8_t>>> strips;
    file.remove_prefix(std::min(headSize, file.size()));
    while (!file.empty()) {
        const std::size_t packed = ZSTD_findFrameCompressedSize(file.data(), file.size());
        demand(!ZSTD_isError(packed));
        const unsigned long long size = ZSTD_getFrameContentSize(file.data(), packed);
        demand(size <= rgba.size()); // an unknown size, or an error, is a very large number
        // No two strips share memory, so the workers need no lock.
        strips.emplace_back(file.substr(0, packed), rgba.first(size));
        rgba = rgba.subspan(size);
        file.remove_prefix(packed);
    }
    demand(rgba.empty());
    // Workers only note a failure; the throw comes on the caller's thread after together().
    std::atomic<bool> good = true;
    workers.together(strips.size(), [&](std::size_t i) {
        const auto& [from, to] = strips[i];
        if (ZSTD_decompress(to.data(), to.size(), from.data(), from.size()) != to.size())
            good = false;
    });
    demand(good);
}

}
