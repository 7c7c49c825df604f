#pragma once

#include "scene/text/font_atlas.h"

#include <string>
#include <string_view>

namespace vq
{

// The game's own typefaces. What they lack, other scripts and emoji, comes from other fonts.
enum class Face : std::uint8_t { plain, bold, title };

// The same for all faces, in parts of the font size. Capitals stand in the middle of a line, so a text that is centred
// on a button looks centred.
constexpr float lineHeight = 1.3f;
constexpr float lineBaseline = 0.285f; // above the line's lower edge

// One drawn sign of a text. Lengths are in parts of the font size.
struct Glyph {
    std::uint32_t index = 0; // in its font
    std::uint32_t byte = 0;  // where in the text the characters begin that it shows
    std::uint16_t font = 0;
    std::uint16_t run = 0; // the face run it belongs to
    bool leftward = false; // it belongs to a script that runs to the left
    float advance = 0;
    Vec2 offset;
};

// The fonts of the device: finds the right one for every character, turns texts into glyphs and glyphs into pictures.
class Fonts
{
public:
    // The player's language ("zh_tw", "bg") chooses among the shapes that a sign has in different countries.
    explicit Fonts(std::string_view language = "en");
    Fonts(const Fonts&) = delete;
    ~Fonts();

    // The fonts of the program, as long as its device lives.
    static Fonts& current();

    // Up to the byte `end` the text is written in this face.
    struct FaceRun {
        std::size_t end;
        Face face;
    };
    // The glyphs of text[begin, end), which is one paragraph, from left to right as they are seen. They are added to
    // `glyphs`.
    void shape(std::string_view text, std::size_t begin, std::size_t end, const std::vector<FaceRun>& runs,
               std::vector<Glyph>& glyphs);

    // A glyph as it is painted for a size in pixels.
    struct Image {
        Rect place; // in pixels, from the glyph's origin on the baseline; empty when there is nothing to see
        TextureArea area;
        const Texture* page = nullptr;
        bool coloured = false; // it has its own colours, as emoji have
    };
    // `outline` widens the glyph by so many pixels; `shift` (0 to 3) moves it right by quarters of a pixel.
    const Image& image(const Glyph& glyph, float pixels, float outline, int shift);
    // What keeps the images. Full pages give way to new ones; whoever draws images keeps the pages they came from.
    const std::shared_ptr<const GlyphPages>& pages() const;

private:
    struct Parts;
    std::unique_ptr<Parts> parts_;
};

}
