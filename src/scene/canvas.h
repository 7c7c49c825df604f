#pragma once

#include "scene/texture.h"

#include <vector>

namespace vq
{

// How what is drawn meets what is there. Adding needs no blend of its own: see Canvas::quad.
enum class Blend : std::uint8_t { normal, multiply, screen };

// What nodes draw on: the window, or a texture. Quads that follow each other with the same texture, filter, blend and
// clip go out in one call, so pictures from one atlas cost next to nothing.
class Canvas
{
public:
    Canvas();
    Canvas(const Canvas&) = delete;
    Canvas& operator=(const Canvas&) = delete;
    ~Canvas();

    // A frame of the window: `size` in design units, shown on so many pixels.
    void start(Size size, int pixelWidth, int pixelHeight);
    void finish();

    // A rectangle in the units of a node that stands at `at`. The colour is premultiplied; with an alpha of 0 the
    // picture is added to what is there, as light is.
    void quad(const Texture& texture, const Matrix& at, const Rect& place, const TextureArea& area, Color colour)
    {
        Vertex* v = room(texture);
        const Vec2 corner = at.apply({place.x, place.y});
        const float ax = at.a * place.width, ay = at.b * place.width;
        const float bx = at.c * place.height, by = at.d * place.height;
        v[0] = {corner.x, corner.y, area.left, area.bottom, colour};
        v[1] = {corner.x + ax, corner.y + ay, area.right, area.bottom, colour};
        v[2] = {corner.x + ax + bx, corner.y + ay + by, area.right, area.top, colour};
        v[3] = {corner.x + bx, corner.y + by, area.left, area.top, colour};
    }

    // Any four corners in order around, in the canvas's own units.
    struct Vertex {
        float x, y;
        std::uint16_t u, v;
        Color colour;
    };
    void quad(const Texture& texture, const std::array<Vertex, 4>& corners)
    {
        std::copy(corners.begin(), corners.end(), room(texture));
    }

    // The texture of shapes that have no picture: one white pixel.
    const Texture& white() const { return *white_; }

    // What is drawn until the next call gets this look; null is none. The filter must live until then.
    void setFilter(const Filter* filter);
    const Filter* filter() const { return filter_; }
    void setBlend(Blend blend);
    Blend blend() const { return state_.blend; }

    // Nothing is drawn outside the rectangle, nor outside the ones pushed before.
    void pushClip(const Rect& area);
    void popClip();
    const Rect& clip() const { return clips_.back(); }

    // What is drawn between beginMask and endMask isn't seen. From then until popMask only the places it covered are
    // drawn on, or with `inverted` only the others. Pixels with less alpha than the threshold (0 to 1) don't count.
    void beginMask(bool inverted, float threshold);
    void endMask();
    void popMask();

    // Draws into a texture until popTarget.
    void pushTarget(const Texture& target, Size size);
    void popTarget();

    // How fine the target is, for what is painted to fit its pixels.
    Vec2 pixelsPerUnit() const
    {
        const Target& target = targets_.back();
        return {static_cast<float>(target.width) / target.size.width,
                static_cast<float>(target.height) / target.size.height};
    }

    // What the last frame took.
    struct Count {
        int calls = 0;
        int quads = 0;
    };
    const Count& count() const { return count_; }

private:
    enum class Stencil : std::uint8_t { off, test, raise, lower };

    struct State {
        GLuint texture = 0;
        int filter = -1; // a place in filters_
        int clip = 0;    // a place in usedClips_
        std::uint8_t level = 0;
        std::uint8_t threshold = 0;
        Stencil stencil = Stencil::off;
        Blend blend = Blend::normal;
        friend bool operator==(const State&, const State&) = default;
    };
    struct Call {
        State state;
        float pixelX, pixelY;
        std::uint32_t first;
    };
    struct Target {
        GLuint frame = 0;
        Size size;
        int width = 0;
        int height = 0;
        GLuint stencil = 0;
        State outer; // what was in force before it
    };

    Vertex* room(const Texture& texture)
    {
        if (changed_ || texture.id() != state_.texture || used_ == capacity) [[unlikely]]
            newCall(texture);
        return mapped_ + 4 * static_cast<std::size_t>(used_++);
    }

    static constexpr std::uint32_t capacity = 32768; // quads between two flushes

    void newCall(const Texture& texture);
    void flush();
    void apply(const State& state, const State* before);
    void useProgram(const Call& call);
    void coverAll(Stencil how);
    void setStencil(Stencil how, int level);
    void useTarget();

    std::unique_ptr<Shader> plain_, cutout_;
    std::unique_ptr<Texture> white_;
    GLuint array_ = 0, vertices_ = 0, indexes_ = 0;
    Vertex* mapped_ = nullptr;
    std::uint32_t used_ = 0;

    State state_;
    bool changed_ = true; // the next quad needs a new call
    const Filter* filter_ = nullptr;
    std::vector<Filter> filters_;
    std::vector<Rect> clips_, usedClips_;
    std::vector<bool> masks_; // the open ones: inverted or not
    std::vector<Target> targets_;
    std::vector<Call> calls_;
    Count count_, counting_;
};

}
