/*
 * Renders SVG pictures into pixels and turns pixels into files and back. paint picks the pictures
 * whose digest has no file in the cache and renders them on all cores; render draws one with
 * librsvg on a cairo surface, and packed makes the bytes to keep. In memory the pixels are always
 * cairo's: blue first, colours multiplied by opacity. Each way of packing converts from that form,
 * and readPicture restores it.
 */
#include "painter.h"

#include "builder.h"
#include "core/files.h"
#include "core/pixels.h"

#include <algorithm>
#include <cmath>
#include <fmt/format.h>
#include <librsvg/rsvg.h>
#include <set>
#include <webp/decode.h>
#include <webp/encode.h>

namespace vq::art
{

namespace
{

constexpr double largestPicture = 2046; // the largest texture less the border around a picture

void render(const Picture& picture, const std::filesystem::path& file)
{
    double scale = pixelsPerUnit(picture);
    // Rounded up, so that a started pixel at the edge isn't cut off.
    Surface surface = newSurface(static_cast<int>(std::ceil(picture.size.w * scale)),
                                 static_cast<int>(std::ceil(picture.size.h * scale)));
    GError* error = nullptr;
    std::unique_ptr<RsvgHandle, decltype(&g_object_unref)> handle(
        rsvg_handle_new_from_data(reinterpret_cast<const guint8*>(picture.svg.data()), picture.svg.size(), &error),
        g_object_unref);
    std::unique_ptr<cairo_t, decltype(&cairo_destroy)> context(cairo_create(surface.get()), cairo_destroy);
    // The viewport keeps the exact size: 10.5 pixels are drawn as 10.5 on a surface of 11, not
    // stretched.
    RsvgRectangle viewport{0, 0, picture.size.w * scale, picture.size.h * scale};
    if (!handle || !rsvg_handle_render_document(handle.get(), context.get(), &viewport, &error)) {
        // Copied first, because clearing the error frees its message.
        std::string why = error ? error->message : "unknown";
        g_clear_error(&error);
        throw Error(fmt::format("{}: can't be painted: {}", picture.name, why));
    }
    keepFile(file, packed(surface.get(), Packing::kept));
}

// Cairo's colours are multiplied by their opacity; those of a file are not.
std::vector<std::uint32_t> withPlainColours(cairo_surface_t* surface)
{
    // Cairo may still hold back some drawing; the memory is up to date only after this.
    cairo_surface_flush(surface);
    const auto* first = reinterpret_cast<const std::uint32_t*>(cairo_image_surface_get_data(surface));
    // Width times height is enough, as rows of four-byte pixels have no gap at their end.
    std::vector<std::uint32_t> pixels(first, first + cairo_image_surface_get_width(surface) *
                                                         cairo_image_surface_get_height(surface));
    // Opacity 0 has no colour to restore and would divide by zero; 255 changes nothing.
    for (std::uint32_t& pixel : pixels)
        if (const std::uint32_t alpha = pixel >> 24; alpha != 0 && alpha != 255) {
            const auto plain = [&](int at) {
                // Divides rounding up: a 64 at opacity 128 is 127.5 and becomes 128. The cap keeps
                // a part from running into the next one.
                return std::min(255u, ((pixel >> at & 255) * 255 + alpha - 1) / alpha) << at;
            };
            pixel = alpha << 24 | plain(16) | plain(8) | plain(0);
        }
    return pixels;
}

// Cairo has blue first, the graphics chip red.
void swapRedAndBlue(std::span<std::uint8_t> pixels)
{
    // Doing it twice restores the order, so reading uses it as well.
    for (std::size_t i = 0; i < pixels.size(); i += 4)
        std::swap(pixels[i], pixels[i + 2]);
}

// Noise that no eye sees takes most of the room. So a pixel that is almost the last one, or the one above, becomes it.
// Where its neighbours differ much from it, the eye is less exact.
void calm(std::span<std::uint8_t> pixels, std::size_t row)
{
    const auto difference = [&](std::size_t at, std::size_t other) {
        int most = 0;
        // A neighbour below the last row doesn't exist and counts as no difference.
        for (std::size_t part = 0; part < 4 && other < pixels.size(); ++part)
            most = std::max(most, std::abs(pixels[at + part] - pixels[other + part]));
        return most;
    };
    // Begins with the second row, as the first has none above. The pixels to the left and above
    // are already calmed, so a pixel is compared with what will really be stored and strays by at
    // most 4 from its own value.
    for (std::size_t at = row; at < pixels.size(); at += 4) {
        int contrast = 0;
        for (const std::size_t other : {at - 4, at - row, at + 4, at + row})
            contrast = std::max(contrast, difference(at, other));
        // A contrast of 9 allows a difference of 3. Below 6 it is 1, from 12 on it is 4.
        const int unseen = std::clamp(contrast / 3, 1, 4);
        for (const std::size_t other : {at - 4, at - row})
            if (difference(at, other) <= unseen) {
                std::copy_n(&pixels[other], 4, &pixels[at]);
                break;
            }
    }
}

std::string packedPixels(cairo_surface_t* surface)
{
    cairo_surface_flush(surface);
    const int width = cairo_image_surface_get_width(surface), height = cairo_image_surface_get_height(surface);
    const std::size_t row = static_cast<std::size_t>(width) * 4;
    const std::uint8_t* first = cairo_image_surface_get_data(surface);
    // Works on a copy, so the caller's surface keeps its pixels.
    std::vector<std::uint8_t> pixels(first, first + row * static_cast<std::size_t>(height));
    swapRedAndBlue(pixels);
    calm(pixels, row);
    return packPixels(pixels, width, height);
}

}

Surface newSurface(int width, int height)
{
    Surface surface(cairo_image_surface_create(CAIRO_FORMAT_ARGB32, width, height), cairo_surface_destroy);
    // Cairo doesn't return null when it fails, but a surface with an error status.
    if (cairo_surface_status(surface.get()) != CAIRO_STATUS_SUCCESS)
        throw Error(fmt::format("no picture of {} x {} pixels", width, height));
    return surface;
}

std::string packed(cairo_surface_t* surface, Packing packing)
{
    // This way keeps the colours multiplied by their opacity; the WebP ways below need them plain.
    if (packing == Packing::ready)
        return packedPixels(surface);
    WebPConfig config;
    WebPPicture picture;
    require(WebPConfigInit(&config) && WebPPictureInit(&picture), "libwebp is not the one that this was built for");
    // Dense packing loses a little of the picture. The other preset is lossless, at its fastest
    // level.
    if (packing == Packing::dense)
        config.quality = 92, config.method = 2, config.use_sharp_yuv = 1, config.alpha_filtering = 0;
    else
        WebPConfigLosslessPreset(&config, 0);

    std::vector<std::uint32_t> pixels = withPlainColours(surface);
    std::string bytes;
    picture.use_argb = 1;
    picture.argb = pixels.data();
    // This stride counts pixels, not bytes.
    picture.width = picture.argb_stride = cairo_image_surface_get_width(surface);
    picture.height = cairo_image_surface_get_height(surface);
    picture.custom_ptr = &bytes;
    // libwebp hands over the file piece by piece; returning 1 tells it to go on.
    picture.writer = [](const std::uint8_t* data, size_t size, const WebPPicture* from) {
        static_cast<std::string*>(from->custom_ptr)->append(data, data + size);
        return 1;
    };
    const bool done = WebPEncode(&config, &picture);
    // Freed before the check, so that a failure leaks nothing. The pixels belong to the vector and
    // aren't touched by it.
    WebPPictureFree(&picture);
    require(done, "a picture can't be packed");
    return bytes;
}

Surface readPicture(const std::filesystem::path& path)
{
    const std::string file = readFile(path);
    // The content decides the format, not the file's name.
    if (arePackedPixels(file)) {
        const PixelSize size = sizeOfPixels(file);
        Surface surface = newSurface(size.width, size.height);
        const std::span pixels(cairo_image_surface_get_data(surface.get()), size.bytes());
        Workers alone(0);
        unpackPixels(file, pixels, alone);
        swapRedAndBlue(pixels);
        // Cairo has to be told that its memory was written from outside.
        cairo_surface_mark_dirty(surface.get());
        return surface;
    }
    const auto* bytes = reinterpret_cast<const std::uint8_t*>(file.data());
    WebPDecoderConfig config;
    if (!WebPInitDecoderConfig(&config) || WebPGetFeatures(bytes, file.size(), &config.input) != VP8_STATUS_OK)
        throw Error(fmt::format("can't read {}", path.string()));
    Surface surface = newSurface(config.input.width, config.input.height);
    const int stride = cairo_image_surface_get_stride(surface.get());
    // The small letters mean colours multiplied by opacity, which is cairo's own form. So libwebp
    // can write straight into the surface.
    config.output.colorspace = MODE_bgrA;
    config.output.is_external_memory = 1;
    config.output.u.RGBA = {cairo_image_surface_get_data(surface.get()), stride,
                            static_cast<size_t>(stride) * static_cast<size_t>(config.input.height)};
    if (WebPDecode(bytes, file.size(), &config) != VP8_STATUS_OK)
        throw Error(fmt::format("can't read {}", path.string()));
    cairo_surface_mark_dirty(surface.get());
    return surface;
}

// The longer side sets the limit and both shrink alike: 4092 x 1000 units at one pixel each get
// 0.5, which makes 2046 x 500.
double pixelsPerUnit(const Picture& picture)
{
    return std::min(picture.pixels, largestPicture / std::max(picture.size.w, picture.size.h));
}

std::filesystem::path paintedFile(const Picture& picture, const std::filesystem::path& cache)
{
    return cache / "painted" / (picture.digest + ".webp");
}

size_t paint(const std::vector<Picture>& pictures, const std::filesystem::path& cache)
{
    std::vector<const Picture*> missing;
    std::set<std::string> seen;
    // A digest goes in once, so no two threads render the same file. The list points into
    // `pictures`, which must stay as it is until the work is done.
    for (const Picture& picture : pictures)
        if (seen.insert(picture.digest).second && !isKept(paintedFile(picture, cache)))
            missing.push_back(&picture);
    // When one fails, the others still get their files, so the next build needn't paint those
    // again.
    inParallel(missing.size(), [&](size_t i) { render(*missing[i], paintedFile(*missing[i], cache)); });
    return missing.size();
}

}
