#pragma once

#include "scene/geometry.h"

#include <epoxy/gl.h>

#include <array>
#include <memory>
#include <string>
#include <utility>
#include <vector>

namespace vq
{

// What is known of each pixel: its colour, or only how much of it is covered, which is all that a letter needs.
enum class Texels : std::uint8_t { colour, coverage };

// A picture in the memory of the graphics chip, with premultiplied alpha. Row 0 is the top one.
class Texture
{
public:
    // Without pixels it starts empty: to be written in parts, or drawn into. A picture that is also drawn small brings
    // itself at half the size too.
    Texture(int width, int height, const std::uint8_t* rgba, const std::uint8_t* half = nullptr);
    // Only its size, for a game that nobody looks at. Drawn, it is black.
    Texture(int width, int height, bool hasHalf) : width_(width), height_(height), hasHalf_(hasHalf) {}
    // Clear, to be written in parts. Where it only knows coverage, it is drawn in white.
    Texture(int width, int height, Texels texels);
    Texture(const Texture&) = delete;
    Texture& operator=(const Texture&) = delete;
    ~Texture();

    void write(int x, int y, int width, int height, const std::uint8_t* texels);
    std::vector<std::uint8_t> read() const;

    GLuint id() const { return id_; }
    // What has to be bound to draw into the texture.
    GLuint frame() const;
    // The units that may hold it in a call with others: from the first up to the second.
    std::pair<std::uint8_t, std::uint8_t> units() const;
    int width() const { return width_; }
    int height() const { return height_; }
    // All the memory that it takes.
    std::size_t bytes() const
    {
        const std::size_t bytes = bytesOf(width_, height_) + (hasHalf_ ? bytesOf(width_ / 2, height_ / 2) : 0);
        return texels_ == Texels::coverage ? bytes / 4 : bytes;
    }

private:
    void create(int levels, GLenum format);
    static std::size_t bytesOf(int width, int height) { return std::size_t(width) * std::size_t(height) * 4; }

    GLuint id_ = 0;
    mutable GLuint frame_ = 0;
    int width_;
    int height_;
    bool hasHalf_;
    Texels texels_ = Texels::colour;
};

// A part of a texture in sixteen-bit fractions of its size.
struct TextureArea {
    std::uint16_t left = 0;
    std::uint16_t bottom = 65535;
    std::uint16_t right = 65535;
    std::uint16_t top = 0;

    static TextureArea of(const Texture& texture, float left, float top, float right, float bottom);
    friend constexpr bool operator==(const TextureArea&, const TextureArea&) = default;
};

// What a shader can do besides: know clips that fade, and take each quad's texture from a unit of its own. The latter
// has no `picture`.
struct ShaderKind {
    bool fades = false;
    bool mixes = false;
    friend auto operator<=>(const ShaderKind&, const ShaderKind&) = default;
};

// A fragment program. Its source defines `vec4 shade(vec4 texel, vec4 tint, vec2 at)`, all colours premultiplied, and
// may use the uniforms `picture` (the texture), `p0` to `p3` (the filter's values) and `reach` (the filter's reach).
class Shader
{
public:
    // One that mixes draws from so many textures at once. Drivers finish a shader anew for each mixture of kinds, so
    // each unit of the chip only ever holds one: pages of pictures, then those without a smaller copy, then letters.
    static constexpr std::uint8_t largeFrom = 8, lettersFrom = 10, units = 12;

    // Throws Error with the driver's words when the source doesn't compile.
    explicit Shader(const std::string& shade, ShaderKind kind = {});
    Shader(const Shader&) = delete;
    Shader& operator=(const Shader&) = delete;
    ~Shader();

private:
    friend class Canvas;
    GLuint program_ = 0;
    GLint view_ = -1;
    GLint reach_ = -1;
    GLint slopes_ = -1, starts_ = -1;
    std::array<GLint, 4> values_{-1, -1, -1, -1};
};

// A look that can be put on a node and taken off again: the source of a shader with its values.
struct Filter {
    std::shared_ptr<const std::string> shade;
    std::array<std::array<float, 4>, 4> values{};
    // How far around a point the shader looks, in design units. Above 0 it is given the node with all that belongs to
    // it as one picture.
    float reach = 0;

    friend bool operator==(const Filter& a, const Filter& b) = default;
};

}
