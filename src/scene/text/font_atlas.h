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
    Place add(int width, int height, Texels kind, const std::uint8_t* texels);

    const std::shared_ptr<const GlyphPages>& pages() const { return shown_; }

    // How long the sides of a page are. Few texts have signs with colours of their own; their pages are no powers of
    // two, as atlases aren't, so that a driver needs no other shader for them.
    static constexpr int sideOf(Texels kind) { return kind == Texels::coverage ? 1024 : 500; }

private:
    // A row of glyphs of about the same height.
    struct Shelf {
        Texels kind;
        int page, y, height, used;
    };
    Shelf& shelfFor(int width, int height, Texels kind);

    std::shared_ptr<GlyphPages> pages_ = std::make_shared<GlyphPages>();
    std::shared_ptr<const GlyphPages> shown_ = pages_;
    std::vector<Shelf> shelves_;
};

}
