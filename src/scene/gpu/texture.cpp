/*
 * Puts pictures into textures of fixed size and builds the programs that draw them. A texture gets
 * its storage first and its pixels after that; it gets a framebuffer only when someone draws into
 * it or reads it, and from then on a colour texture stays out of mixed calls. A shader is put
 * together from a shared head, the `shade` function of a filter and a shared tail, with defines
 * that switch parts on. All of it needs a current GL context, and most calls leave their texture,
 * framebuffer or program bound.
 */
#include "scene/gpu/texture.h"

#include "core/errors.h"

#include <bit>
#include <numeric>

namespace vq
{

Texture::Texture(int width, int height, const std::uint8_t* rgba, const std::uint8_t* half)
    : width_(width), height_(height), hasHalf_(half != nullptr)
{
    create(half ? 2 : 1, GL_RGBA8);
    if (rgba)
        write(0, 0, width, height, rgba);
    // Still goes to the right texture because create() and write() leave it bound. An odd side is
    // rounded down: 5 by 7 pixels have a half of 2 by 3.
    if (half)
        glTexSubImage2D(GL_TEXTURE_2D, 1, 0, 0, width / 2, height / 2, GL_RGBA, GL_UNSIGNED_BYTE, half);
}

Texture::Texture(int width, int height, Texels texels)
    : width_(width), height_(height), hasHalf_(false), texels_(texels)
{
    create(1, texels == Texels::coverage ? GL_R8 : GL_RGBA8);
    // Only red is stored. Reading it for the other three parts too turns a coverage of 0.5 into
    // (0.5, 0.5, 0.5, 0.5), which is half covered white, premultiplied.
    if (texels == Texels::coverage)
        for (const GLenum part : {GL_TEXTURE_SWIZZLE_G, GL_TEXTURE_SWIZZLE_B, GL_TEXTURE_SWIZZLE_A})
            glTexParameteri(GL_TEXTURE_2D, part, GL_RED);
    // New storage has undefined contents, so zeros are written. bytes() counts one byte a pixel
    // for coverage and four for colour, just what write() reads.
    write(0, 0, width, height, std::vector<std::uint8_t>(bytes()).data());
}

void Texture::create(int levels, GLenum format)
{
    glGenTextures(1, &id_);
    glBindTexture(GL_TEXTURE_2D, id_);
    // With its levels known from the start the driver needs no second copy of the picture.
    glTexStorage2D(GL_TEXTURE_2D, levels, format, width_, height_);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, GL_CLAMP_TO_EDGE);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_T, GL_CLAMP_TO_EDGE);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, levels > 1 ? GL_LINEAR_MIPMAP_LINEAR : GL_LINEAR);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, GL_LINEAR);
}

Texture::~Texture()
{
    // A texture that only knows its size has 0 for both names, which GL passes over.
    glDeleteFramebuffers(1, &frame_);
    glDeleteTextures(1, &id_);
}

// None for a texture that is drawn into, which can't be bound meanwhile, nor for one with a power of two as its width
// or height, for which drivers need another shader.
std::pair<std::uint8_t, std::uint8_t> Texture::units() const
{
    const auto isPower = [](int side) { return std::has_single_bit(static_cast<unsigned>(side)); };
    // Asked before the sides are, so pages of letters may have powers of two. The empty range {0,
    // 0} further down means that the texture has to be drawn by itself.
    if (texels_ == Texels::coverage)
        return {Shader::lettersFrom, Shader::units};
    if (frame_ || isPower(width_) || isPower(height_))
        return {};
    return hasHalf_ ? std::pair(std::uint8_t{0}, Shader::largeFrom) : std::pair(Shader::largeFrom, Shader::lettersFrom);
}

GLuint Texture::frame() const
{
    // Only the first call binds the framebuffer, as a side effect of making it. Callers have to
    // bind what they get.
    if (!frame_) {
        glGenFramebuffers(1, &frame_);
        glBindFramebuffer(GL_FRAMEBUFFER, frame_);
        glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, id_, 0);
    }
    return frame_;
}

void Texture::write(int x, int y, int width, int height, const std::uint8_t* texels)
{
    const bool areParts = texels_ == Texels::coverage;
    glBindTexture(GL_TEXTURE_2D, id_);
    // GL expects rows to start at multiples of four bytes unless told otherwise. Letters 5 pixels
    // wide have rows of 5 bytes, and it would step 8. The setting belongs to the context, not the
    // texture, so it is made anew for each write.
    glPixelStorei(GL_UNPACK_ALIGNMENT, areParts ? 1 : 4);
    glTexSubImage2D(GL_TEXTURE_2D, 0, x, y, width, height, areParts ? GL_RED : GL_RGBA, GL_UNSIGNED_BYTE, texels);
}

std::vector<std::uint8_t> Texture::read() const
{
    std::vector<std::uint8_t> rgba(bytesOf(width_, height_));
    glBindFramebuffer(GL_FRAMEBUFFER, frame());
    glReadPixels(0, 0, width_, height_, GL_RGBA, GL_UNSIGNED_BYTE, rgba.data());
    return rgba;
}

TextureArea TextureArea::of(const Texture& texture, float left, float top, float right, float bottom)
{
    // A place 32 in a width of 128 becomes 0.25 * 65535 + 0.5, cut to 16384. Without the clamp, a
    // place outside the texture would not fit into sixteen bits.
    auto part = [](float place, int whole) {
        return static_cast<std::uint16_t>(std::clamp(place / static_cast<float>(whole), 0.0f, 1.0f) * 65535 + 0.5f);
    };
    return {part(left, texture.width()), part(bottom, texture.height()), part(right, texture.width()),
            part(top, texture.height())};
}

namespace
{

// `seen` holds one linear ramp for each of four edges. The fragment shader cuts each to 0..1 and
// multiplies them, so where two edges are both at 0.5, a quarter remains.
constexpr const char* vertexSource = R"(
layout(location = 0) in vec2 place;
layout(location = 1) in vec2 where;
layout(location = 2) in vec4 tint;
uniform vec4 view;
out highp vec2 uv;
out mediump vec4 colour;
#ifdef FADES
uniform vec4 slopes, starts;
out highp vec4 seen;
#endif
#ifdef MIXES
layout(location = 3) in uint unit;
flat out mediump uint from;
#endif
void main() {
#ifdef MIXES
    from = unit;
#endif
    uv = where;
    colour = tint;
#ifdef FADES
    seen = place.xyxy * slopes + starts;
#endif
    gl_Position = vec4(place * view.xy + view.zw, 0.0, 1.0);
})";

constexpr const char* fragmentHead = R"(
precision mediump float;
in highp vec2 uv;
in vec4 colour;
out vec4 result;
#ifdef MIXES
uniform sampler2D pictures[UNITS];
flat in mediump uint from;
#else
uniform sampler2D picture;
#endif
uniform highp vec2 reach;
uniform vec4 p0, p1, p2, p3;
#ifdef FADES
in highp vec4 seen;
#endif
)";

// Whether the smaller copy of a picture is used depends on the direction in which it is squeezed less. So the middle
// parts of a sliced picture stay as sharp as its corners.
constexpr const char* fragmentTail = R"(
vec4 texelOf(sampler2D picture, highp vec2 x, highp vec2 y) {
    highp vec2 size = vec2(textureSize(picture, 0));
    x *= size;
    y *= size;
    return textureLod(picture, uv, 0.5 * log2(min(dot(x, x), dot(y, y))) - 0.5);
}
void main() {
    highp vec2 x = dFdx(uv), y = dFdy(uv);
#ifdef MIXES
    vec4 texel = vec4(0.0);
    switch (from) { CASES }
#else
    vec4 texel = texelOf(picture, x, y);
#endif
    result = shade(texel, colour, uv);
#ifdef FADES
    vec4 part = clamp(seen, 0.0, 1.0);
    result *= part.x * part.y * part.z * part.w;
#endif
}
)";

// The caller owns the shader that comes back. On failure it is deleted here, after its log was
// read.
GLuint compile(GLenum kind, const std::string& source)
{
    const GLuint shader = glCreateShader(kind);
    const char* text = source.c_str();
    glShaderSource(shader, 1, &text, nullptr);
    glCompileShader(shader);
    GLint good = 0;
    glGetShaderiv(shader, GL_COMPILE_STATUS, &good);
    if (!good) {
        char words[1024] = "";
        glGetShaderInfoLog(shader, sizeof words, nullptr, words);
        glDeleteShader(shader);
        throw Error(fmt::format("a shader doesn't compile: {}", words));
    }
    return shader;
}

}

Shader::Shader(const std::string& shade, ShaderKind kind)
{
    // The version has to be the very first line, so the defines follow it.
    std::string version = "#version 300 es\n";
    if (kind.fades)
        version += "#define FADES\n";
    if (kind.mixes) {
        // In this language, pictures[...] takes only a number that is written out.
        version += fmt::format("#define MIXES\n#define UNITS {}\n#define CASES", units);
        // Unit 3 gives " case 3u: texel = texelOf(pictures[3], x, y); break;". All cases stay on
        // the line of the #define, which only the line break after the loop ends.
        for (std::size_t unit = 0; unit < units; ++unit)
            version += fmt::format(" case {0}u: texel = texelOf(pictures[{0}], x, y); break;", unit);
        version += '\n';
    }
    // The fragment shader comes first: a mistake in a filter's source then throws before there is
    // anything else to delete.
    const GLuint fragment = compile(GL_FRAGMENT_SHADER, version + fragmentHead + shade + fragmentTail);
    const GLuint vertex = compile(GL_VERTEX_SHADER, version + vertexSource);
    program_ = glCreateProgram();
    glAttachShader(program_, vertex);
    glAttachShader(program_, fragment);
    glLinkProgram(program_);
    // GL keeps attached shaders until their program goes, so deleting the program later frees
    // these too.
    glDeleteShader(vertex);
    glDeleteShader(fragment);
    GLint good = 0;
    glGetProgramiv(program_, GL_LINK_STATUS, &good);
    if (!good) {
        // A constructor that throws gets no destructor call, so the program is deleted by hand.
        glDeleteProgram(program_);
        throw Error("a shader doesn't link");
    }
    // A uniform that the source doesn't use has the location -1, and setting that does nothing.
    view_ = glGetUniformLocation(program_, "view");
    reach_ = glGetUniformLocation(program_, "reach");
    slopes_ = glGetUniformLocation(program_, "slopes");
    starts_ = glGetUniformLocation(program_, "starts");
    const char* names[] = {"p0", "p1", "p2", "p3"};
    for (std::size_t i = 0; i < values_.size(); ++i)
        values_[i] = glGetUniformLocation(program_, names[i]);
    // The units for mixtures come first, then that of a picture by itself.
    std::array<GLint, units> own;
    // `pictures` gets units 0 to 11 and `picture` unit 12. Uniforms are set on the program in use,
    // so glUseProgram has to come before them.
    std::iota(own.begin(), own.end(), 0);
    glUseProgram(program_);
    glUniform1iv(glGetUniformLocation(program_, "pictures"), units, own.data());
    glUniform1i(glGetUniformLocation(program_, "picture"), units);
}

Shader::~Shader()
{
    glDeleteProgram(program_);
}

}
