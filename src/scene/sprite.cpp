/*
 * Draws a picture stretched as a whole or in nine parts. A new picture or size leads to
 * onResize(), which settles the choice and where the untrimmed pixels stand; draw() then only
 * reads that through eachPart(), which calls slices() if there are caps to keep.
 */
#include "scene/sprite.h"

namespace vq
{

Sprite& Sprite::picture(Picture shown)
{
    // Asked before the picture is replaced: a size that was set by hand differs from the old
    // picture's and is kept.
    const bool ownSize = size() == picture_.size;
    picture_ = std::move(shown);
    if (ownSize)
        size(picture_.size);
    // Needed even if the size stays, since the new picture can have another frame or other caps.
    onResize();
    return *this;
}

void Sprite::onResize()
{
    const Size& whole = picture_.size;
    sliced_ = picture_.slice.any() && size() != whole;
    if (whole.width <= 0 || whole.height <= 0)
        return;
    // A picture 100 wide whose pixels start at 10 and are 80 wide, in a node of 200, gets a frame
    // from 20, 160 wide.
    const Vec2 stretch{size().width / whole.width, size().height / whole.height};
    const Rect& frame = picture_.frame;
    frame_ = {frame.x * stretch.x, frame.y * stretch.y, frame.width * stretch.x, frame.height * stretch.y};
}

void Sprite::draw(Canvas& canvas, const Matrix& at, Color shade)
{
    if (!picture_.texture || shade.a == 0)
        return;
    if (blend_ != Blend::normal)
        canvas.setBlend(blend_);
    const Color colour = tint(shade);
    eachPart(
        [&](const Rect& place, const TextureArea& area) { canvas.quad(*picture_.texture, at, place, area, colour); });
    // Later nodes draw on the same canvas and count on the normal mode.
    if (blend_ != Blend::normal)
        canvas.setBlend(Blend::normal);
}

// Nine rectangles: corners as they are, edges stretched along, the middle both ways. Caps that don't fit share the
// room.
std::array<std::pair<Rect, TextureArea>, 9> Sprite::slices() const
{
    struct Axis {
        float place[4];           // in the node
        std::uint16_t picture[4]; // in the texture
    };
    auto axis = [](float low, float high, float start, float pixels, float whole, float now, std::uint16_t from,
                   std::uint16_t to) {
        // Caps of 30 and 30 in a node of 40 give 2/3, so each gets 20.
        const float fit = std::min(1.0f, now / std::max(low + high, 1e-6f));
        const float cut = whole - start - pixels; // what was trimmed at the far side
        // Trimmed space holds no pixels: a cap of 30 with 10 trimmed takes 20 from the texture.
        const float lowCap = std::max(0.0f, low - start), highCap = std::max(0.0f, high - cut);
        auto along = [&](float units) {
            return static_cast<std::uint16_t>(from +
                                              (to - from) * std::clamp(units / std::max(pixels, 1e-6f), 0.0f, 1.0f));
        };
        return Axis{{start * fit, low * fit, now - high * fit, now - cut * fit},
                    {from, along(lowCap), along(pixels - highCap), to}};
    };
    const Picture& p = picture_;
    const Axis x = axis(p.slice.left, p.slice.right, p.frame.x, p.frame.width, p.size.width, size().width, p.area.left,
                        p.area.right);
    const Axis y = axis(p.slice.bottom, p.slice.top, p.frame.y, p.frame.height, p.size.height, size().height,
                        p.area.bottom, p.area.top);
    std::array<std::pair<Rect, TextureArea>, 9> all;
    for (std::size_t i = 0; i < 9; ++i) {
        // Rows count from the bottom: i = 5 is column 2, row 1, the right edge.
        const std::size_t column = i % 3, row = i / 3;
        all[i] = {
            {x.place[column], y.place[row], x.place[column + 1] - x.place[column], y.place[row + 1] - y.place[row]},
            {x.picture[column], y.picture[row], x.picture[column + 1], y.picture[row + 1]}};
    }
    return all;
}

}
