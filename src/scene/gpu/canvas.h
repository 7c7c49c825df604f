#pragma once

#include "scene/gpu/texture.h"

#include <bit>
#include <map>
#include <optional>
#include <vector>

namespace vq
{

// How what is drawn meets what is there. Adding needs no blend of its own: see Canvas::quad. The last two draw nothing:
// what is there stays only where something is drawn (keep), or everywhere else (cut).
enum class Blend : std::uint8_t { normal, multiply, screen, keep, cut };

// What nodes draw on: the window, or a texture. Quads that follow each other with the same filter, blend and clip go
// out in one call, also when their pictures lie on different atlases.
class Canvas
{
public:
    Canvas();
    Canvas(const Canvas&) = delete;
    Canvas& operator=(const Canvas&) = delete;
    ~Canvas();

    // The canvas of the program, as long as its device has a window.
    static Canvas& current();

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

    // Nothing is drawn outside the rectangle, nor outside the ones pushed before. What comes nearer to its edges than
    // `fade` grows fainter towards them; it does so at the edges of one clip only, the last that asks for it.
    void pushClip(const Rect& area, const Insets& fade = {});
    void popClip();
    const Rect& clip() const { return clips_.back().area; }

    // What is drawn inside `area` between these two comes out as one picture, which is then laid on what was there:
    // the way to masks, and to looks that belong to a whole tree of nodes. Layers that stand side by side cost little.
    void beginLayer(const Rect& area);
    void endLayer(Blend blend = Blend::normal, const Filter* filter = nullptr, Color colour = Color());

    // Draws into a texture until popTarget.
    void pushTarget(const Texture& target, Size size);
    void popTarget();

    // How fine the target is, for what is painted to fit its pixels.
    Vec2 pixelsPerUnit() const
    {
        const Target& target = targets_[depth_];
        return {static_cast<float>(target.width) / target.size.width,
                static_cast<float>(target.height) / target.size.height};
    }

    // Whether a call may draw from several textures. That is quicker on a graphics chip, but a driver without one reads
    // all of them for each pixel.
    void mixTextures(bool mixes)
    {
        changed_ = true;
        mixesTextures_ = mixes;
    }
    bool mixesTextures() const { return mixesTextures_; }

    // What the last frame took.
    struct Count {
        int calls = 0;
        int quads = 0;
    };
    const Count& count() const { return count_; }

private:
    struct Clip {
        Rect area;
        Rect faded{}; // what grows fainter before its edges
        Insets fade{};
        Vec2 moved{}; // a layer may be drawn beside its place, where that is taken
        friend bool operator==(const Clip&, const Clip&) = default;
    };
    static constexpr GLuint mixed = ~0U;
    struct State {
        int filter = -1; // a place in filters_
        int clip = 0;    // a place in usedClips_
        int target = 0;  // a place in targets_
        Blend blend = Blend::normal;
        GLuint texture = mixed; // the only one of the call, unless it is `mixed`
        friend bool operator==(const State&, const State&) = default;
    };
    using Units = std::array<GLuint, Shader::units>; // textures, by unit of the chip
    struct Call {
        State state;
        std::uint32_t first;
        Units textures;          // those that it hasn't taken are what the call before has left there
        std::uint32_t taken = 0; // a bit for each unit

        bool mixes() const { return std::popcount(taken) > 1; }
        // Of one that doesn't mix.
        GLuint texture() const
        {
            return state.texture == mixed ? textures[std::size_t(std::countr_zero(taken))] : state.texture;
        }
        std::optional<std::uint8_t> take(const Texture& texture);
    };
    struct Target {
        GLuint frame = 0; // 0 is the window
        Size size{1, 1};
        int width = 1;
        int height = 1;
        bool fresh = true; // to be cleared before anything is drawn on it
        // What was in force before it.
        const Filter* filter = nullptr;
        Blend blend = Blend::normal;
    };
    // All layers that lie on the same target share a texture as large as that, each with its own part of it.
    struct Layer {
        std::unique_ptr<Texture> texture;
        std::vector<Rect> parts; // in pixels, since the last flush

        std::optional<Vec2> roomFor(const Rect& part) const;
    };

    Vertex* room(const Texture& texture)
    {
        if (changed_ || texture.id() != texture_ || next_ == end_) [[unlikely]]
            newCall(texture);
        Vertex* const quad = next_;
        next_ += 4;
        return quad;
    }

    void newCall(const Texture& texture);
    void endRun();
    std::uint32_t used() const { return start_ + static_cast<std::uint32_t>(next_ - mapped_) / 4; }
    void flush();
    void bind(std::size_t unit, GLuint texture);
    void apply(const Call& call, const Call* before);
    const Shader& shaderOf(const Filter* filter, ShaderKind kind);
    void useProgram(const Call& call, const Clip& clip, const Target& target);
    void enter(const Texture& target, Size size, const Clip& clip, bool fresh);
    void leave();
    void useTarget(Target& target);
    void setScissor(const Clip& clip, const Target& target);

    using Shaders = std::map<std::string, std::unique_ptr<Shader>, std::less<>>;
    std::map<ShaderKind, Shaders> shaders_; // by source; none for one that is broken
    std::unique_ptr<Texture> white_, page_, large_;
    GLuint array_ = 0, vertices_ = 0, units_ = 0, indexes_ = 0;

    // The quads of the calls to come stand in the buffer from number start_ on; this part of it is mapped.
    std::uint32_t start_ = 0;
    Vertex *mapped_ = nullptr, *next_ = nullptr, *end_ = nullptr;
    std::uint8_t* nextUnit_ = nullptr; // beside the corners: the unit of their texture

    // What all quads since run_ are drawn from, and the unit that has it.
    GLuint texture_ = 0;
    std::uint8_t unit_ = 0;
    Vertex* run_ = nullptr;

    // What the units hold: now, and where a call needs nothing. The last one is for a texture by itself.
    bool mixesTextures_ = true;
    std::array<GLuint, Shader::units + 1> bound_{};
    Units empty_{};

    State state_;
    bool changed_ = true; // the next quad needs a new call
    const Filter* filter_ = nullptr;
    std::vector<Filter> filters_;
    std::vector<Clip> clips_, usedClips_;
    std::vector<Target> targets_; // the window first; those above depth_ may still have calls to come
    std::size_t depth_ = 0;
    std::vector<Layer> layers_; // by the target that they lie on, kept for the next frame
    std::vector<Call> calls_;
    Count count_, counting_;
};

}
