/*
 * Finds each glyph picture a free spot on a texture page and writes it there. Pictures stand side
 * by side on shelves, and a new shelf goes below the last one of its kind, or onto a new page when
 * that is full. A place points into the shared set of pages, so it holds only as long as somebody
 * keeps that set.
 */
#include "scene/text/font_atlas.h"

namespace vq
{

namespace
{
constexpr std::size_t mostPages = 8;
}

GlyphAtlas::Shelf& GlyphAtlas::shelfFor(int width, int height, Texels kind)
{
    const int side = sideOf(kind);
    int page = 0, y = side; // below the last shelf of this kind
    for (Shelf& shelf : shelves_) {
        if (shelf.kind != kind)
            continue;
        if (shelf.height >= height && shelf.height <= height + 6 && shelf.used + width <= side)
            return shelf;
        page = shelf.page;
        y = shelf.y + shelf.height;
    }
    // Rounded up to a multiple of 4: a height of 13 makes a shelf of 16, which then takes heights
    // from 10 to 16.
    const int rounded = (height + 3) & ~3;
    if (y + rounded > side) {
        // Pages of all kinds count towards this limit. The shelves must go with the old set, since
        // their page numbers refer to it.
        if (pages_->size() == mostPages) {
            shown_ = pages_ = std::make_shared<GlyphPages>();
            shelves_.clear();
        }
        page = static_cast<int>(pages_->size());
        pages_->push_back(std::make_unique<Texture>(side, side, kind));
        y = 0;
    }
    return shelves_.emplace_back(kind, page, y, rounded, 0);
}

GlyphAtlas::Place GlyphAtlas::add(int width, int height, Texels kind, const std::uint8_t* texels)
{
    Shelf& shelf = shelfFor(width, height, kind);
    Texture& texture = *(*pages_)[static_cast<std::size_t>(shelf.page)];
    texture.write(shelf.used, shelf.y, width, height, texels);
    const auto x = static_cast<float>(shelf.used), y = static_cast<float>(shelf.y);
    shelf.used += width;
    return {TextureArea::of(texture, x, y, x + static_cast<float>(width), y + static_cast<float>(height)), &texture};
}

}
