#pragma once

#include "core/workers.h"
#include "scene/gpu/texture.h"

namespace vq
{

// A picture in memory, with premultiplied alpha, ready to become a texture.
struct Image {
    int width = 0;
    int height = 0;
    std::shared_ptr<const std::uint8_t> rgba; // none when only the size was read
    bool hasHalf = false;
    std::shared_ptr<const std::uint8_t> half; // the same at half the size
};

std::shared_ptr<const Texture> upload(const Image& image);

// Gives the memory of textures that are gone back to the system. It takes some milliseconds.
void returnMemory();

// Has the system fill in memory that the next pictures will use: that takes longer than to unpack them. Any thread may.
void warmMemory(std::size_t bytes);

// Reads a picture file; any thread may. Throws when there is no picture in it.
Image readImage(std::string_view bytes, Workers& workers);

// The same for a file from anywhere: a WebP, PNG or JPEG picture of at most so many pixels a side. A small file can
// claim to hold more than the memory has, so its size is looked at first.
Image readForeignImage(std::string_view bytes, int longestSide, Workers& workers);

// Only the size of such a file.
Image measureImage(std::string_view bytes, int longestSide);

// A picture that is also drawn small needs itself at half the size, or its pixels would flicker.
void addHalf(Image& image);

}
