#include "scene/gpu/image.h"

#include "core/errors.h"
#include "core/pixels.h"
#include "scene/gpu/memory.h"

#include <SDL_image.h>
#include <webp/decode.h>

namespace vq
{

namespace
{

// Room in which pictures wait until they are textures. It is used again and again: to get new memory from the system
// takes longer than to unpack a picture into it. Any thread may ask.
class PixelRoom
{
public:
    static std::shared_ptr<std::uint8_t> take(std::size_t bytes)
    {
        static const auto room = std::make_shared<PixelRoom>();
        const auto loan = std::make_shared<Loan>(room, room->find(bytes));
        return {loan, loan->block.pixels.get()};
    }

private:
    static constexpr std::size_t most = 12 << 20; // that stay here unused: what a window unpacks at once

    struct Block {
        std::size_t size = 0;
        std::unique_ptr<std::uint8_t[]> pixels; // not cleared
    };
    struct Loan {
        Loan(std::shared_ptr<PixelRoom> from, Block what) : home(std::move(from)), block(std::move(what)) {}
        ~Loan() { home->giveBack(std::move(block)); }
        std::shared_ptr<PixelRoom> home;
        Block block;
    };

    Block find(std::size_t bytes)
    {
        const std::lock_guard lock(mutex_);
        const auto fits = std::ranges::lower_bound(free_, bytes, {}, &Block::size);
        if (fits == free_.end() || fits->size > 2 * bytes + (1 << 18))
            return {bytes, std::unique_ptr<std::uint8_t[]>(new std::uint8_t[bytes])};
        Block found = std::move(*fits);
        free_.erase(fits);
        unused_ -= found.size;
        return found;
    }
    void giveBack(Block block)
    {
        const std::lock_guard lock(mutex_);
        if (unused_ + block.size > most)
            return;
        unused_ += block.size;
        free_.insert(std::ranges::lower_bound(free_, block.size, {}, &Block::size), std::move(block));
    }

    std::mutex mutex_;
    std::vector<Block> free_; // from the smallest to the largest
    std::size_t unused_ = 0;
};

// Each pixel the mean of four. An odd last row or column has no part in it.
std::shared_ptr<const std::uint8_t> halved(const std::uint8_t* rgba, int width, int height)
{
    const std::size_t across = static_cast<std::size_t>(width / 2), down = static_cast<std::size_t>(height / 2);
    if (across * down == 0)
        return nullptr;
    const std::shared_ptr<std::uint8_t> half = PixelRoom::take(across * down * 4);
    const std::size_t row = static_cast<std::size_t>(width) * 4;
    const auto pixel = [](const std::uint8_t* at) {
        std::uint32_t value = 0;
        return std::memcpy(&value, at, 4), value;
    };
    // Two of the four parts at a time, each with room above it for its sum.
    constexpr std::uint32_t parts = 0xff00ff, rounding = 0x20002;
    for (std::size_t y = 0; y < down; ++y)
        for (std::size_t x = 0; x < across; ++x) {
            const std::uint8_t* const from = rgba + y * 2 * row + x * 8;
            const std::uint32_t a = pixel(from), b = pixel(from + 4), c = pixel(from + row), d = pixel(from + row + 4);
            const std::uint32_t even = (a & parts) + (b & parts) + (c & parts) + (d & parts) + rounding;
            const std::uint32_t odd =
                (a >> 8 & parts) + (b >> 8 & parts) + (c >> 8 & parts) + (d >> 8 & parts) + rounding;
            const std::uint32_t mean = (even >> 2 & parts) | (odd >> 2 & parts) << 8;
            std::memcpy(half.get() + (y * across + x) * 4, &mean, 4);
        }
    return half;
}

void premultiply(std::uint8_t* rgba, std::size_t pixels)
{
    for (const std::uint8_t* end = rgba + pixels * 4; rgba < end; rgba += 4)
        for (int part = 0; part < 3; ++part)
            rgba[part] = static_cast<std::uint8_t>((rgba[part] * rgba[3] + 127) / 255);
}

const std::uint8_t* dataOf(std::string_view bytes)
{
    return reinterpret_cast<const std::uint8_t*>(bytes.data());
}

bool isWebp(std::string_view bytes)
{
    return bytes.starts_with("RIFF");
}

// What our own atlases are packed in when a tap has to wait for them.
Image readPixels(std::string_view bytes, Workers& workers)
{
    const PixelSize size = sizeOfPixels(bytes);
    const std::shared_ptr<std::uint8_t> rgba = PixelRoom::take(size.bytes());
    unpackPixels(bytes, {rgba.get(), size.bytes()}, workers);
    return {size.width, size.height, rgba};
}

// The format of our own large paintings, whose decoder multiplies by the opacity as it goes.
Image readWebp(std::string_view bytes)
{
    const auto config = std::shared_ptr<WebPDecoderConfig>(new WebPDecoderConfig(), [](WebPDecoderConfig* used) {
        WebPFreeDecBuffer(&used->output);
        delete used;
    });
    require(WebPInitDecoderConfig(config.get()), "libwebp is not the one that this was built for");
    config->output.colorspace = MODE_rgbA;
    if (WebPDecode(dataOf(bytes), bytes.size(), config.get()) != VP8_STATUS_OK)
        throw DataError("a broken WebP picture");
    const WebPDecBuffer& read = config->output;
    return {read.width, read.height, {config, read.u.RGBA.rgba}};
}

// Some bytes as a number, the most significant first. What lies beyond the end is 0.
std::uint32_t numberAt(std::string_view bytes, std::size_t at, std::size_t count)
{
    std::uint32_t value = 0;
    for (std::size_t i = at; i < at + count; ++i)
        value = value << 8 | (i < bytes.size() ? static_cast<std::uint8_t>(bytes[i]) : 0);
    return value;
}

PixelSize sizeOf(std::string_view bytes, std::size_t width, std::size_t height, std::size_t count)
{
    return {static_cast<int>(numberAt(bytes, width, count)), static_cast<int>(numberAt(bytes, height, count))};
}

// Decoders pass over odd parts before the one with the size. Here such a file is no picture, or it could show a false
// size. Nor is a PNG file that was cut: with some of those its decoder never ends.
PixelSize pngSize(std::string_view bytes)
{
    constexpr std::size_t frame = 12; // the length of a part, its name, and its checksum
    std::uint64_t at = 8;
    while (at + frame <= bytes.size() && bytes.substr(at + 4, 4) != "IEND")
        at += frame + numberAt(bytes, at, 4);
    const bool isWhole = at + frame <= bytes.size() && bytes.substr(12, 4) == "IHDR";
    return isWhole ? sizeOf(bytes, 16, 20, 4) : PixelSize();
}

PixelSize jpegSize(std::string_view bytes)
{
    for (std::size_t at = 2; at + 9 < bytes.size(); at += 2 + numberAt(bytes, at + 2, 2)) {
        const std::uint32_t marker = numberAt(bytes, at, 2);
        const bool isTable = marker == 0xffc4 || marker == 0xffc8 || marker == 0xffcc;
        if (marker >= 0xffc0 && marker <= 0xffcf && !isTable)
            return sizeOf(bytes, at + 7, at + 5, 2);
        if (!isTable && (marker < 0xffda || marker > 0xfffe)) // nothing that tells its length
            break;
    }
    return {};
}

// The size that a file of pixels or a WebP, PNG or JPEG file says it has; none when it is none of them.
PixelSize claimedSize(std::string_view bytes)
{
    if (arePackedPixels(bytes))
        return sizeOfPixels(bytes);
    if (PixelSize claim; isWebp(bytes) && WebPGetInfo(dataOf(bytes), bytes.size(), &claim.width, &claim.height))
        return claim;
    if (bytes.starts_with("\x89PNG\r\n\x1a\n"))
        return pngSize(bytes);
    return bytes.starts_with("\xff\xd8") ? jpegSize(bytes) : PixelSize();
}

}

std::shared_ptr<const Texture> upload(const Image& image)
{
    if (!image.rgba)
        return std::make_shared<Texture>(image.width, image.height, image.hasHalf);
    return std::make_shared<Texture>(image.width, image.height, image.rgba.get(), image.half.get());
}

void returnMemory()
{
    // A driver may hold on to textures until it has drawn some more frames.
    constexpr int framesUnderWay = 32; // more than any driver has at once
    glBindFramebuffer(GL_FRAMEBUFFER, 0);
    for (int i = 0; i < framesUnderWay; ++i) {
        glClear(GL_COLOR_BUFFER_BIT);
        glFlush();
    }
    glFinish();
    returnFreeMemory();
}

void warmMemory(std::size_t bytes)
{
    constexpr std::size_t block = 1 << 20, page = 4096;
    std::vector<std::unique_ptr<volatile std::uint8_t[]>> blocks;
    for (std::size_t warm = 0; warm < bytes; warm += block) {
        blocks.emplace_back(new volatile std::uint8_t[block]);
        for (std::size_t at = 0; at < block; at += page)
            blocks.back()[at] = 0;
    }
}

// An atlas takes megabytes, so its pixels stay where they were unpacked.
Image readImage(std::string_view bytes, Workers& workers)
{
    if (arePackedPixels(bytes))
        return readPixels(bytes, workers);
    if (isWebp(bytes))
        return readWebp(bytes);
    std::shared_ptr<SDL_Surface> surface(
        IMG_Load_RW(SDL_RWFromConstMem(bytes.data(), static_cast<int>(bytes.size())), 1), &SDL_FreeSurface);
    if (!surface)
        throw DataError(IMG_GetError());
    if (surface->format->format != SDL_PIXELFORMAT_RGBA32)
        surface.reset(SDL_ConvertSurfaceFormat(surface.get(), SDL_PIXELFORMAT_RGBA32, 0), &SDL_FreeSurface);
    require(surface != nullptr, "a picture is too large for the memory");
    auto* rgba = static_cast<std::uint8_t*>(surface->pixels);
    premultiply(rgba, static_cast<std::size_t>(surface->w) * static_cast<std::size_t>(surface->h));
    return {surface->w, surface->h, {surface, rgba}};
}

void addHalf(Image& image)
{
    image.hasHalf = true;
    if (image.rgba)
        image.half = halved(image.rgba.get(), image.width, image.height);
}

Image measureImage(std::string_view bytes, int longestSide)
{
    const PixelSize claim = claimedSize(bytes);
    const bool good = claim.width > 0 && claim.height > 0 && claim.width <= longestSide && claim.height <= longestSide;
    if (!good)
        throw DataError("no WebP, PNG or JPEG picture, or too large a one");
    return {claim.width, claim.height};
}

Image readForeignImage(std::string_view bytes, int longestSide, Workers& workers)
{
    measureImage(bytes, longestSide);
    return readImage(bytes, workers);
}

}
