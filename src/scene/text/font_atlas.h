#pragma once

#include "scene/gpu/texture.h"

#include <memory>
#include <vector>

namespace vq
{

// The textures that glyphs are painted into.
using GlyphPages = std::vector<std::unique_ptr<Texture>>;

// Packs glyphs into pages as they come. When all pages are full it starts over with new ones.
class GlyphAtlas
{
public:
    struct Place {
        TextureArea area;
        const Texture* page;
    };
    // The picture's outermost pixels should be empty, so that neighbours don't shine through.
    Place add(int width, int height, const std::uint8_t* rgba);

    const std::shared_ptr<const GlyphPages>& pages() const { return shown_; }

    static constexpr int pageSize = 1024;

private:
    // A row of glyphs of about the same height.
    struct Shelf {
        int page, y, height, used;
    };
    Shelf& shelfFor(int width, int height);

    std::shared_ptr<GlyphPages> pages_ = std::make_shared<GlyphPages>();
    std::shared_ptr<const GlyphPages> shown_ = pages_;
    std::vector<Shelf> shelves_;
};

}
