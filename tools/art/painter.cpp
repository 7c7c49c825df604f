#include "painter.h"

#include "builder.h"

#include <algorithm>
#include <cmath>
#include <fmt/format.h>
#include <librsvg/rsvg.h>
#include <set>
#include <unistd.h>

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
    writePng(surface.get(), file);
}

}

Surface newSurface(int width, int height)
{
    Surface surface(cairo_image_surface_create(CAIRO_FORMAT_ARGB32, width, height), cairo_surface_destroy);
    if (cairo_surface_status(surface.get()) != CAIRO_STATUS_SUCCESS)
        throw Error(fmt::format("no picture of {} x {} pixels", width, height));
    return surface;
}

Surface readPng(const std::filesystem::path& path)
{
    Surface surface(cairo_image_surface_create_from_png(path.c_str()), cairo_surface_destroy);
    if (cairo_surface_status(surface.get()) != CAIRO_STATUS_SUCCESS)
        throw Error(fmt::format("can't read {}", path.string()));
    return surface;
}

// Written under another name first, so that a build that was stopped leaves no half picture, and two don't meet.
void writePng(cairo_surface_t* surface, const std::filesystem::path& path)
{
    std::filesystem::create_directories(path.parent_path());
    std::filesystem::path unfinished = fmt::format("{}.{}", path.string(), getpid());
    if (cairo_surface_write_to_png(surface, unfinished.c_str()) != CAIRO_STATUS_SUCCESS)
        throw Error(fmt::format("can't write {}", path.string()));
    std::filesystem::rename(unfinished, path);
}

double pixelsPerUnit(Size size)
{
    return std::min(2.0, largestPicture / std::max(size.w, size.h));
}

std::filesystem::path paintedFile(const Picture& picture, const std::filesystem::path& cache)
{
    return cache / "painted" / (picture.digest + ".png");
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
