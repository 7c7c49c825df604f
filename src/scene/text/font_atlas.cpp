#include "scene/text/font_atlas.h"

namespace vq
{

namespace
{
constexpr std::size_t mostPages = 8;
}

GlyphAtlas::Shelf& GlyphAtlas::shelfFor(int width, int height)
{
    for (Shelf& shelf : shelves_)
        if (shelf.height >= height && shelf.height <= height + 6 && shelf.used + width <= pageSize)
            return shelf;
    const int rounded = (height + 3) & ~3;
    int y = shelves_.empty() ? pageSize : shelves_.back().y + shelves_.back().height;
    if (y + rounded > pageSize) {
        if (pages_->size() == mostPages) {
            shown_ = pages_ = std::make_shared<GlyphPages>();
            shelves_.clear();
        }
        const std::vector<std::uint8_t> clear(std::size_t{pageSize} * pageSize * 4);
        pages_->push_back(std::make_unique<Texture>(pageSize, pageSize, clear.data()));
        y = 0;
    }
    return shelves_.emplace_back(static_cast<int>(pages_->size()) - 1, y, rounded, 0);
}

GlyphAtlas::Place GlyphAtlas::add(int width, int height, const std::uint8_t* rgba)
{
    Shelf& shelf = shelfFor(width, height);
    Texture& texture = *(*pages_)[static_cast<std::size_t>(shelf.page)];
    texture.write(shelf.used, shelf.y, width, height, rgba);
    const auto x = static_cast<float>(shelf.used), y = static_cast<float>(shelf.y);
    shelf.used += width;
    return {TextureArea::of(texture, x, y, x + static_cast<float>(width), y + static_cast<float>(height)), &texture};
}

}
