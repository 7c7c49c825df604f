#pragma once

#include "scene/pictures.h"
#include "scene/text/font.h"

#include <optional>

namespace vq
{

class Canvas;

// How a stretch of text looks. Lengths are in design units.
struct TextStyle {
    float size = 20;
    Face face = Face::plain;
    Color color;
    std::optional<Color> foot; // the letters shade off into this colour towards their feet
    float outline = 0;         // its width; 0 is none
    Color outlineColor{0, 0, 0};
    Vec2 shadow; // where it falls; (0, 0) is none
    Color shadowColor{0, 0, 0};
};

// A text that is laid out and draws itself: what labels and rich texts have in common. Its origin is its left bottom
// corner.
class TextBlock
{
public:
    // Up to the byte `end` the text has this style. With room it is one U+FFFC, and that much is kept free for a
    // picture.
    struct Span {
        std::size_t end;
        TextStyle style;
        Size room;
        bool centred = false; // its lines are, wherever the others stand
    };
    // The text has been through `shownText`. Next comes `arrange`.
    void set(std::string text, std::vector<Span> spans);

    struct Flow {
        float width = 0;     // lines wrap there; 0 means never
        bool shrink = false; // instead of wrapping, all letters get smaller
        float height = 0;    // when shrinking: lines may fill a room of this height, so that letters shrink less
        float align = 0;     // 0 left, 0.5 centre, 1 right
        float spacing = 0;   // between the lines
        int maxLines = 0;    // an ellipsis stands for the rest; 0 means no limit
        bool typed = false;  // each line is filled as far as it goes, so no word moves while somebody goes on writing
    };
    void arrange(const Flow& flow);

    // Fills the letters with a picture, stretched over each line; an empty one ends that.
    void fill(Picture picture);

    const std::string& text() const { return text_; }
    // As wide as the room in which its lines wrap, or else as the text.
    const Size& size() const { return size_; }
    float textWidth() const { return textWidth_; }
    // Where its lines stand, all together.
    Rect ink() const { return {flow_.align * (size_.width - textWidth_), 0, textWidth_, size_.height}; }
    // By how much the letters are smaller than their style says.
    float shrunk() const { return shrunk_; }
    // Whether an ellipsis stands for the rest.
    bool cut() const;

    // The place of a span's room.
    Rect roomOf(std::size_t span) const;
    // The span that has a letter there.
    std::optional<std::size_t> spanAt(Vec2 point) const;
    // The caret before the character at `byte`: a line without width.
    Rect caret(std::size_t byte) const;
    // The place for a caret that is nearest to a point.
    std::size_t byteAt(Vec2 point) const;

    void draw(Canvas& canvas, const Matrix& at, Color shade);

private:
    struct Paragraph {
        std::size_t begin, end;
        std::size_t firstGlyph, lastGlyph;
    };
    struct Line {
        std::size_t begin, end; // without the blanks at a wrapped end
        float width;
        float left = 0;
        float baseline = 0;
        float bottom = 0, height = 0;
    };
    // A painted glyph, ready to be drawn.
    struct Mark {
        Rect place;
        TextureArea area;
        const Texture* page;
        std::uint16_t tint;
        std::int8_t low, high; // its edges in the shading from foot to head, in 64ths
    };

    float sizeOf(const Span& span) const { return span.style.size * shrunk_; }
    float advance(const Glyph& glyph) const;
    std::size_t spanOf(std::size_t byte) const;
    float alignOf(std::size_t byte) const { return spans_[spanOf(byte)].centred ? 0.5f : flow_.align; }
    std::vector<float> widths(const Paragraph& paragraph) const;
    void shape(std::string text);
    void flowLines();
    float layLines(bool mayWrap);
    float longestWord() const;
    void wrap(const Paragraph& paragraph);
    bool showHyphens();
    float widthOf(std::string_view sign, std::size_t byte) const;
    std::size_t cutPlace() const;
    void stackLines();
    void placeGlyphs();
    const Line& lineAt(std::size_t byte) const;

    void build(float scale);
    void buildPass(int pass, float scale);
    void buildFilling(Canvas& canvas);
    void mixTints(Color shade);
    void drawMarks(Canvas& canvas, const Matrix& at, std::size_t from, std::size_t to) const;

    std::string text_;
    std::vector<Span> spans_;
    std::string shaped_; // the text with its hyphens, or what is left of it with an ellipsis
    std::vector<Paragraph> paragraphs_;
    std::vector<Glyph> glyphs_; // paragraph by paragraph, each from left to right; their runs are the spans

    Flow flow_;
    float shrunk_ = 1;
    std::vector<Line> lines_;
    std::vector<Vec2> places_; // of the glyphs
    Size size_;
    float textWidth_ = 0;

    float builtScale_ = 0;     // the pixels a unit that the marks are painted for; 0 before they are
    std::vector<Mark> marks_;  // shadows, then outlines, then letters
    std::size_t letters_ = 0;  // where those begin
    std::vector<Color> tints_; // the marks' colours, some for each span
    std::vector<std::shared_ptr<const GlyphPages>> pages_;
    Picture filling_;
    std::unique_ptr<Texture> filled_; // the letters with their filling
    Rect filledPlace_;
    std::optional<Matrix> drawnAt_;
};

}
