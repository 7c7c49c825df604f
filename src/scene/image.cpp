/*
 * Decodes picture bytes into RGBA pixels premultiplied by alpha, and makes the half-size copy that
 * goes with them into a texture. Foreign bytes must first state an acceptable size in their
 * header, before any pixel is decoded; then they take the same path as the others.
 */
#include "scene/image.h"

#include "core/errors.h"

#include <SDL_image.h>

namespace vq
{

namespace
{

struct Claim {
    int width = 0;
    int height = 0;
};

// Each pixel the mean of four.
std::vector<std::uint8_t> halved(const std::vector<std::uint8_t>& rgba, int width)
{
    const std::size_t row = static_cast<std::size_t>(width) * 4;
    std::vector<std::uint8_t> half(rgba.size() / 4);
    std::uint8_t* to = half.data();
    // Takes two rows and two columns at a time, so both sides must be even; readImage() pads for
    // that. Adding 2 rounds to the nearest: 10, 10, 10 and 11 give 43 / 4 = 10.
    for (const std::uint8_t* from = rgba.data(); from < rgba.data() + rgba.size(); from += 2 * row)
        for (std::size_t x = 0; x < row; x += 8, to += 4)
            for (std::size_t part = x; part < x + 4; ++part)
                to[part - x] = static_cast<std::uint8_t>(
                    (from[part] + from[part + 4] + from[part + row] + from[part + row + 4] + 2) / 4);
    return half;
}

// The size that a PNG or JPEG file says it has; none when it is neither.
Claim claimedSize(std::string_view bytes)
{
    // Big-endian, with zeros for what lies past the end. Four bytes from 0x80000000 up come out
    // negative, which readForeignImage() refuses.
    auto number = [&](std::size_t at, std::size_t count) {
        std::uint32_t value = 0;
        for (std::size_t i = at; i < at + count; ++i)
            value = value << 8 | (i < bytes.size() ? static_cast<std::uint8_t>(bytes[i]) : 0);
        return static_cast<int>(value);
    };
    if (bytes.starts_with("\x89PNG\r\n\x1a\n"))
        return {number(16, 4), number(20, 4)};
    if (!bytes.starts_with("\xff\xd8"))
        return {};
    // A segment's length counts its own two bytes but not the marker: 16 at offset 4 puts the next
    // marker at 2 + 2 + 16 = 20. Even a length of 0 moves on by two, so the loop ends.
    for (std::size_t at = 2; at + 9 < bytes.size(); at += 2 + static_cast<std::size_t>(number(at + 2, 2))) {
        const int marker = number(at, 2);
        const bool isTable = marker == 0xffc4 || marker == 0xffc8 || marker == 0xffcc;
        if (marker >= 0xffc0 && marker <= 0xffcf && !isTable)
            return {number(at + 7, 2), number(at + 5, 2)};
    }
    return {};
}

}

std::shared_ptr<const Texture> upload(const Image& image)
{
    auto texture = std::make_shared<Texture>(image.width, image.height, image.rgba.data());
    texture->addHalf(image.half.data());
    return texture;
}

Image readImage(std::string_view bytes)
{
    using Surface = std::unique_ptr<SDL_Surface, decltype(&SDL_FreeSurface)>;
    const Surface read(IMG_Load_RW(SDL_RWFromConstMem(bytes.data(), static_cast<int>(bytes.size())), 1),
                       &SDL_FreeSurface);
    if (!read)
        throw DataError(IMG_GetError());
    const Surface surface(SDL_ConvertSurfaceFormat(read.get(), SDL_PIXELFORMAT_RGBA32, 0), &SDL_FreeSurface);
    require(surface != nullptr, "a picture is too large for the memory");
    // An odd side grows by one, 5 to 6; resize() fills with zeros, so the added edge is
    // transparent.
    Image image{surface->w + surface->w % 2, surface->h + surface->h % 2};
    image.rgba.resize(static_cast<std::size_t>(image.width) * static_cast<std::size_t>(image.height) * 4);
    for (int y = 0; y < surface->h; ++y) {
        const auto* from = static_cast<const std::uint8_t*>(surface->pixels) + y * surface->pitch;
        std::uint8_t* to = image.rgba.data() + static_cast<std::ptrdiff_t>(y) * image.width * 4;
        for (int x = 0; x < surface->w; ++x, from += 4, to += 4) {
            // Multiplying before halved() keeps the colour of transparent pixels out of the mean.
            // 200 at alpha 128 becomes 25727 / 255 = 100.
            const unsigned alpha = from[3];
            for (int part = 0; part < 3; ++part)
                to[part] = static_cast<std::uint8_t>((from[part] * alpha + 127) / 255);
            to[3] = static_cast<std::uint8_t>(alpha);
        }
    }
    image.half = halved(image.rgba, image.width);
    return image;
}

Image readForeignImage(std::string_view bytes, int longestSide)
{
    const Claim claim = claimedSize(bytes);
    const bool good = claim.width > 0 && claim.height > 0 && claim.width <= longestSide && claim.height <= longestSide;
    if (!good)
        throw DataError("no PNG or JPEG picture, or too large a one");
    return readImage(bytes);
}

}
