#pragma once

#include "recipes.h"

#include <cairo.h>
#include <memory>

namespace vq::art
{

using Surface = std::unique_ptr<cairo_surface_t, decltype(&cairo_surface_destroy)>;

Surface newSurface(int width, int height);

// How a picture is stored.
enum class Packing {
    kept,  // every pixel, with little work: for the builder himself, as WebP
    ready, // unpacked by the game ten times as fast as the others, in twice the room
    dense, // in little room, and no eye tells the difference unless it is stretched: WebP
};
std::string packed(cairo_surface_t* surface, Packing packing);
Surface readPicture(const std::filesystem::path& path);

// How many pixels a design unit has: as many as the picture wants, but fewer where it would outgrow the largest
// texture.
double pixelsPerUnit(const Picture& picture);

// Where the painted picture is kept: under its digest, so that only what changed is painted again.
std::filesystem::path paintedFile(const Picture& picture, const std::filesystem::path& cache);

// Paints the pictures that aren't there yet, on all cores. Returns how many that were.
size_t paint(const std::vector<Picture>& pictures, const std::filesystem::path& cache);

}
