#pragma once

#include "scene/canvas.h"
#include "scene/font.h"

namespace vq
{

// How a stretch of text looks. Lengths are in design units.
struct TextStyle {
    float size = 20;
    Face face = Face::plain;
    Color color;
    float outline = 0; // its width; 0 is none
    Color outlineColor{0, 0, 0};
    Vec2 shadow; // how far it falls; (0, 0) is none
    Color shadowColor{0, 0, 0};
};

// A laid-out text that draws itself: the common part of labels and rich texts. Its origin is its left bottom corner.
class TextBlock
{
public:
    // Up to the byte `end` the text has this style. A span of one U+FFFC with room keeps that much free for a picture.
    struct Span {
        std::size_t end;
        TextStyle style;
        Size room;
    };
    // The text has been through `shownText`. `arrange` comes next.
    void set(std::string text, std::vector<Span> spans);

    struct Flow {
        float width = 0;   // lines wrap there; 0 means never
        float align = 0;   // 0 left, 0.5 centre, 1 right
        float spacing = 0; // between the lines
        int maxLines = 0;  // what is left over becomes an ellipsis; 0 means no limit
        friend bool operator==(const Flow&, const Flow&) = default;
    };
    void arrange(const Flow& flow);

    const std::string& text() const { return text_; }
    const std::vector<Span>& spans() const { return spans_; }
    // The room that the text takes.
    const Size& size() const { return size_; }

    void draw(Canvas& canvas, const Matrix& at, Color shade);

private:
    struct Line {
        std::size_t begin, end; // without the blanks at a wrapped end
        float width = 0;
        float baseline = 0; // from the lower edge of the block
    };
    struct Mark {
        Rect place;
        TextureArea area;
        std::uint16_t tint;
        std::uint8_t page;
    };

    struct Paragraph {
        std::size_t begin, end;
        std::size_t firstGlyph, lastGlyph;
    };

    std::size_t spanAt(std::size_t byte) const;
    float advance(const Glyph& glyph) const;
    std::vector<float> widths(const Paragraph& paragraph) const;
    void shape(std::string text);
    void flowLines();
    void wrap(const Paragraph& paragraph);
    void placeLines();
    std::size_t cutPlace() const;
    void build(float scale);

    std::string text_;
    std::vector<Span> spans_;
    std::string shaped_; // the text, or what is left of it with an ellipsis
    std::vector<Paragraph> paragraphs_;
    std::vector<Glyph> glyphs_; // paragraph by paragraph, each from left to right

    Flow flow_;
    std::vector<Line> lines_;
    std::vector<Vec2> places_; // of the glyphs
    Size size_;

    std::vector<Mark> marks_;
    std::vector<Color> tints_; // three for each span: shadow, outline, letters; then one for what has own colours
    std::shared_ptr<const GlyphPages> pages_;
    float builtScale_ = 0;
    Matrix drawnAt_{0, 0, 0, 0, 0, 0};
};

}
