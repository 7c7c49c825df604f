#include "painter.h"

#include "builder.h"
#include "core/files.h"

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
    double scale = pixelsPerUnit(picture.size);
    Surface surface = newSurface(static_cast<int>(std::ceil(picture.size.w * scale)),
                                 static_cast<int>(std::ceil(picture.size.h * scale)));
    GError* error = nullptr;
    std::unique_ptr<RsvgHandle, decltype(&g_object_unref)> handle(
        rsvg_handle_new_from_data(reinterpret_cast<const guint8*>(picture.svg.data()), picture.svg.size(), &error),
        g_object_unref);
    std::unique_ptr<cairo_t, decltype(&cairo_destroy)> context(cairo_create(surface.get()), cairo_destroy);
    RsvgRectangle viewport{0, 0, picture.size.w * scale, picture.size.h * scale};
    if (!handle || !rsvg_handle_render_document(handle.get(), context.get(), &viewport, &error)) {
        std::string why = error ? error->message : "unknown";
        g_clear_error(&error);
        throw Error(fmt::format("{}: can't be painted: {}", picture.name, why));
    }
    keepFile(file, packed(surface.get(), Packing::quick));
}

// Cairo's colours are multiplied by their opacity; those of a file are not.
std::vector<std::uint32_t> withPlainColours(cairo_surface_t* surface)
{
    cairo_surface_flush(surface);
    const auto* first = reinterpret_cast<const std::uint32_t*>(cairo_image_surface_get_data(surface));
    std::vector<std::uint32_t> pixels(first, first + cairo_image_surface_get_width(surface) *
                                                         cairo_image_surface_get_height(surface));
    for (std::uint32_t& pixel : pixels)
        if (const std::uint32_t alpha = pixel >> 24; alpha != 0 && alpha != 255) {
            const auto plain = [&](int at) {
                return std::min(255u, ((pixel >> at & 255) * 255 + alpha - 1) / alpha) << at;
            };
            pixel = alpha << 24 | plain(16) | plain(8) | plain(0);
        }
    return pixels;
}

}

Surface newSurface(int width, int height)
{
    Surface surface(cairo_image_surface_create(CAIRO_FORMAT_ARGB32, width, height), cairo_surface_destroy);
    if (cairo_surface_status(surface.get()) != CAIRO_STATUS_SUCCESS)
        throw Error(fmt::format("no picture of {} x {} pixels", width, height));
    return surface;
}

std::string packed(cairo_surface_t* surface, Packing packing)
{
    WebPConfig config;
    WebPPicture picture;
    require(WebPConfigInit(&config) && WebPPictureInit(&picture), "libwebp is not the one that this was built for");
    if (packing == Packing::dense)
        config.quality = 92, config.method = 2, config.use_sharp_yuv = 1, config.alpha_filtering = 0;
    else
        WebPConfigLosslessPreset(&config, packing == Packing::exact ? 1 : 0);

    std::vector<std::uint32_t> pixels = withPlainColours(surface);
    std::string bytes;
    picture.use_argb = 1;
    picture.argb = pixels.data();
    picture.width = picture.argb_stride = cairo_image_surface_get_width(surface);
    picture.height = cairo_image_surface_get_height(surface);
    picture.custom_ptr = &bytes;
    picture.writer = [](const std::uint8_t* data, size_t size, const WebPPicture* from) {
        static_cast<std::string*>(from->custom_ptr)->append(data, data + size);
        return 1;
    };
    const bool done = WebPEncode(&config, &picture);
    WebPPictureFree(&picture);
    require(done, "a picture can't be packed");
    return bytes;
}

Surface readPicture(const std::filesystem::path& path)
{
    const std::string file = readFile(path);
    const auto* bytes = reinterpret_cast<const std::uint8_t*>(file.data());
    WebPDecoderConfig config;
    if (!WebPInitDecoderConfig(&config) || WebPGetFeatures(bytes, file.size(), &config.input) != VP8_STATUS_OK)
        throw Error(fmt::format("can't read {}", path.string()));
    Surface surface = newSurface(config.input.width, config.input.height);
    const int stride = cairo_image_surface_get_stride(surface.get());
    config.output.colorspace = MODE_bgrA;
    config.output.is_external_memory = 1;
    config.output.u.RGBA = {cairo_image_surface_get_data(surface.get()), stride,
                            static_cast<size_t>(stride) * static_cast<size_t>(config.input.height)};
    if (WebPDecode(bytes, file.size(), &config) != VP8_STATUS_OK)
        throw Error(fmt::format("can't read {}", path.string()));
    cairo_surface_mark_dirty(surface.get());
    return surface;
}

double pixelsPerUnit(Size size)
{
    return std::min(2.0, largestPicture / std::max(size.w, size.h));
}

std::filesystem::path paintedFile(const Picture& picture, const std::filesystem::path& cache)
{
    return cache / "painted" / (picture.digest + ".webp");
}

size_t paint(const std::vector<Picture>& pictures, const std::filesystem::path& cache)
{
    std::vector<const Picture*> missing;
    std::set<std::string> seen;
    for (const Picture& picture : pictures)
        if (seen.insert(picture.digest).second && !isKept(paintedFile(picture, cache)))
            missing.push_back(&picture);
    inParallel(missing.size(), [&](size_t i) { render(*missing[i], paintedFile(*missing[i], cache)); });
    return missing.size();
}

}
