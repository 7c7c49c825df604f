#pragma once

#include "scene/texture.h"

#include <memory>
#include <string>
#include <string_view>
#include <vector>

namespace vq
{

// The game's own hands. What they lack, other scripts and emoji, comes from fonts that fit them.
enum class Face : std::uint8_t { plain, bold, title };

// Where the lines of a face stand, in parts of the font size. Capitals stand in the middle of a line, so a text centred
// on a button looks centred.
struct LineMetrics {
    float height;
    float baseline; // above the line's lower edge
};
LineMetrics lineMetrics(Face face);

// One drawn sign of a text. Lengths are in parts of the font size.
struct Glyph {
    std::uint32_t index = 0; // in its font
    std::uint32_t byte = 0;  // where in the text the characters begin that it shows
    std::uint16_t font = 0;
    float advance = 0;
    Vec2 offset;
};

// The textures that glyphs are painted into. Whoever draws glyphs keeps the pages they are on; when they are full, new
// ones take their place, and `Fonts::pages` tells.
using GlyphPages = std::vector<std::unique_ptr<Texture>>;

// The fonts of the device: finds the right one for every character, turns texts into glyphs and glyphs into pictures.
class Fonts
{
public:
    Fonts();
    Fonts(const Fonts&) = delete;
    ~Fonts();

    // The fonts of the program, as long as its device lives.
    static Fonts& current();

    // Up to the byte `end` the text is written in this face.
    struct FaceRun {
        std::size_t end;
        Face face;
    };
    // The glyphs of one paragraph, from left to right as they are seen, added to `glyphs`. Bytes count from `start`.
    void shape(std::string_view paragraph, std::size_t start, const std::vector<FaceRun>& runs,
               std::vector<Glyph>& glyphs);

    // A glyph as it is painted for a size in pixels.
    struct Image {
        Rect place; // in pixels, from the glyph's origin on the baseline
        TextureArea area;
        std::uint8_t page = 0;
        bool coloured = false; // has its own colours, as emoji have
    };
    // `outline` widens the glyph by so many pixels; `shift` (0 to 3) moves it right by quarters of a pixel.
    const Image& image(const Glyph& glyph, float pixels, float outline, int shift);
    const std::shared_ptr<const GlyphPages>& pages() const;

private:
    struct Parts;
    std::unique_ptr<Parts> parts_;
};

}
