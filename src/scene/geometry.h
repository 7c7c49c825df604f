#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>

// Points, sizes and colours of the scene. Units are design units, x to the right, y upwards; angles are degrees,
// turning clockwise.

namespace vq
{

struct Vec2 {
    float x = 0;
    float y = 0;

    friend constexpr Vec2 operator+(Vec2 a, Vec2 b) { return {a.x + b.x, a.y + b.y}; }
    friend constexpr Vec2 operator-(Vec2 a, Vec2 b) { return {a.x - b.x, a.y - b.y}; }
    friend constexpr Vec2 operator*(Vec2 a, float k) { return {a.x * k, a.y * k}; }
    friend constexpr Vec2 operator*(Vec2 a, Vec2 b) { return {a.x * b.x, a.y * b.y}; }
    friend constexpr bool operator==(Vec2 a, Vec2 b) = default;
    Vec2& operator+=(Vec2 b) { return *this = *this + b; }
    float length() const { return std::sqrt(x * x + y * y); }
};

inline float distance(Vec2 a, Vec2 b)
{
    return (a - b).length();
}

struct Size {
    float width = 0;
    float height = 0;

    friend constexpr bool operator==(Size a, Size b) = default;
    constexpr Vec2 vec() const { return {width, height}; }
};

struct Rect {
    float x = 0;
    float y = 0;
    float width = 0;
    float height = 0;

    constexpr float right() const { return x + width; }
    constexpr float top() const { return y + height; }
    constexpr Vec2 centre() const { return {x + width / 2, y + height / 2}; }
    constexpr bool empty() const { return width <= 0 || height <= 0; }
    // Edges count as inside.
    constexpr bool contains(Vec2 p) const { return p.x >= x && p.x <= right() && p.y >= y && p.y <= top(); }
    friend constexpr bool operator==(const Rect& a, const Rect& b) = default;

    Rect unitedWith(const Rect& b) const
    {
        if (empty())
            return b;
        if (b.empty())
            return *this;
        const float left = std::min(x, b.x), bottom = std::min(y, b.y);
        return {left, bottom, std::max(right(), b.right()) - left, std::max(top(), b.top()) - bottom};
    }
    constexpr Rect grownBy(float edge) const { return {x - edge, y - edge, width + 2 * edge, height + 2 * edge}; }
    Rect cutBy(const Rect& b) const
    {
        const float left = std::max(x, b.x), bottom = std::max(y, b.y);
        return {left, bottom, std::max(0.0f, std::min(right(), b.right()) - left),
                std::max(0.0f, std::min(top(), b.top()) - bottom)};
    }
};

// Distances from the four edges: the caps of a nine-slice picture, the padding of a box.
struct Insets {
    float left = 0;
    float bottom = 0;
    float right = 0;
    float top = 0;

    constexpr bool any() const { return left > 0 || bottom > 0 || right > 0 || top > 0; }
    friend constexpr bool operator==(const Insets& a, const Insets& b) = default;
};

struct Color {
    std::uint8_t r = 255;
    std::uint8_t g = 255;
    std::uint8_t b = 255;
    std::uint8_t a = 255;

    friend constexpr bool operator==(Color a, Color b) = default;
    // Each as a part of white, so white changes nothing.
    friend constexpr Color operator*(Color a, Color b)
    {
        auto times = [](std::uint8_t x, std::uint8_t y) { return static_cast<std::uint8_t>((x * y + 127) / 255); };
        return {times(a.r, b.r), times(a.g, b.g), times(a.b, b.b), times(a.a, b.a)};
    }
    constexpr Color withAlpha(std::uint8_t alpha) const { return {r, g, b, alpha}; }
    constexpr Color premultiplied() const { return *this * Color{a, a, a, 255}; }
};

// 0xRRGGBB as a colour.
constexpr Color rgb(std::uint32_t hex)
{
    return {static_cast<std::uint8_t>(hex >> 16), static_cast<std::uint8_t>(hex >> 8), static_cast<std::uint8_t>(hex)};
}

// A place, a turn, a scale and a shear in one: x' = a x + c y + tx, y' = b x + d y + ty.
struct Matrix {
    float a = 1, b = 0, c = 0, d = 1, tx = 0, ty = 0;

    friend constexpr bool operator==(const Matrix& a, const Matrix& b) = default;

    constexpr Vec2 apply(Vec2 p) const { return {a * p.x + c * p.y + tx, b * p.x + d * p.y + ty}; }

    // First `inner`, then this.
    constexpr Matrix operator*(const Matrix& inner) const
    {
        return {a * inner.a + c * inner.b, b * inner.a + d * inner.b,        a * inner.c + c * inner.d,
                b * inner.c + d * inner.d, a * inner.tx + c * inner.ty + tx, b * inner.tx + d * inner.ty + ty};
    }

    // The way back. Something scaled to 0 has none: every point then comes from far away, where nothing is.
    Matrix inverse() const
    {
        const float area = a * d - b * c;
        if (area == 0)
            return {0, 0, 0, 0, -1e9f, -1e9f};
        return {d / area, -b / area, -c / area, a / area, (c * ty - d * tx) / area, (b * tx - a * ty) / area};
    }
    Vec2 unapply(Vec2 p) const { return inverse().apply(p); }

    // The upright rectangle around a turned one.
    Rect around(const Rect& r) const
    {
        const Vec2 p[] = {apply({r.x, r.y}), apply({r.right(), r.y}), apply({r.x, r.top()}),
                          apply({r.right(), r.top()})};
        float left = p[0].x, right = left, bottom = p[0].y, top = bottom;
        for (Vec2 q : p) {
            left = std::min(left, q.x), right = std::max(right, q.x);
            bottom = std::min(bottom, q.y), top = std::max(top, q.y);
        }
        return {left, bottom, right - left, top - bottom};
    }
};

}
