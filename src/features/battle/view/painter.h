#pragma once

#include "scene/node.h"
#include "scene/pictures.h"

namespace vq
{

// Puts pictures straight on the canvas, for the thousands of bars, sparks and tufts that are too many to be nodes.
struct Brush {
    Canvas& canvas;
    const Matrix& at;
    Color shade;

    // The point `anchor` of the picture stands at the origin of `place`. With `glow` 1 it is added, as light is.
    void put(const Picture& picture, const Matrix& place, Color colour = {}, Vec2 anchor = {0.5f, 0.5f},
             float glow = 0) const
    {
        if (!picture.texture)
            return;
        Color tint = (colour * shade).premultiplied();
        tint.a = static_cast<std::uint8_t>(tint.a * (1 - glow));
        Rect frame = picture.frame;
        frame.x -= picture.size.width * anchor.x;
        frame.y -= picture.size.height * anchor.y;
        canvas.quad(*picture.texture, at * place, frame, picture.area, tint);
    }
    void put(const Picture& picture, Vec2 centre, float scale = 1, Color colour = {}) const
    {
        put(picture, Matrix{scale, 0, 0, scale, centre.x, centre.y}, colour);
    }
    // Stretched over a rectangle.
    void fill(const Picture& picture, const Rect& area, Color colour = {}) const
    {
        put(picture, {area.width / picture.size.width, 0, 0, area.height / picture.size.height, area.x, area.y}, colour,
            {0, 0});
    }
};

// A node that has somebody paint at its place in the drawing order.
class Painter final : public Node
{
public:
    explicit Painter(std::function<void(const Brush&)> paint) : paint_(std::move(paint)) {}

private:
    void draw(Canvas& canvas, const Matrix& at, Color shade) override { paint_({canvas, at, shade}); }

    std::function<void(const Brush&)> paint_;
};

// Chances from 0 to 1 that are the same whenever they start from the same number. They are the display's own.
class Chances
{
public:
    explicit Chances(std::uint32_t seed) : state_(seed) {}

    float operator()()
    {
        std::uint32_t mixed = state_ += 0x9E3779B9;
        mixed = (mixed ^ mixed >> 16) * 0x21F0AAAD;
        mixed = (mixed ^ mixed >> 15) * 0x735A2D97;
        return static_cast<float>((mixed ^ mixed >> 15) >> 8) / (1 << 24);
    }
    float between(float least, float most) { return least + (most - least) * (*this)(); }
    std::size_t below(std::size_t count) { return static_cast<std::size_t>((*this)() * static_cast<float>(count)); }

private:
    std::uint32_t state_;
};

}
