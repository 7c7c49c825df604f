#include "scene/sprite.h"

namespace vq
{

Sprite& Sprite::picture(Picture shown)
{
    const bool ownSize = size() == picture_.size;
    picture_ = std::move(shown);
    if (ownSize)
        size(picture_.size);
    onResize();
    return *this;
}

void Sprite::onResize()
{
    const Size& whole = picture_.size;
    sliced_ = picture_.slice.any() && size() != whole;
    if (whole.width <= 0 || whole.height <= 0)
        return;
    const Vec2 stretch{size().width / whole.width, size().height / whole.height};
    const Rect& frame = picture_.frame;
    frame_ = {frame.x * stretch.x, frame.y * stretch.y, frame.width * stretch.x, frame.height * stretch.y};
}

void Sprite::draw(Canvas& canvas, const Matrix& at, Color shade)
{
    if (!picture_.texture || shade.a == 0)
        return;
    Color colour = shade.premultiplied();
    if (glowing_)
        colour.a = 0;
    if (blend_ != Blend::normal)
        canvas.setBlend(blend_);
    if (sliced_)
        drawSliced(canvas, at, colour);
    else
        canvas.quad(*picture_.texture, at, frame_, picture_.area, colour);
    if (blend_ != Blend::normal)
        canvas.setBlend(Blend::normal);
}

// Nine rectangles: corners as they are, edges stretched along, the middle both ways. Caps that don't fit share the
// room.
void Sprite::drawSliced(Canvas& canvas, const Matrix& at, Color colour) const
{
    struct Axis {
        float place[4];           // in the node
        std::uint16_t picture[4]; // in the texture
    };
    auto axis = [](float low, float high, float start, float pixels, float whole, float now, std::uint16_t from,
                   std::uint16_t to) {
        const float fit = std::min(1.0f, now / std::max(low + high, 1e-6f));
        const float cut = whole - start - pixels; // what was trimmed at the far side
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
    for (int row = 0; row < 3; ++row) {
        for (int column = 0; column < 3; ++column) {
            const Rect place{x.place[column], y.place[row], x.place[column + 1] - x.place[column],
                             y.place[row + 1] - y.place[row]};
            if (!place.empty())
                canvas.quad(*p.texture, at, place,
                            {x.picture[column], y.picture[row], x.picture[column + 1], y.picture[row + 1]}, colour);
        }
    }
}

}
