/*
 * Turns styled text into glyphs, lines and textured quads. Setting a text shapes it paragraph by
 * paragraph; arranging wraps these into lines, shortens what is too long and gives the glyphs
 * their places; drawing paints glyph images when the pages or the scale call for it, and otherwise
 * just sends quads. Glyphs, spans and lines are tied together by byte offsets into shaped_, which
 * differs from text_ once an ellipsis is in it. Arranging drops pages_, and the next draw takes
 * this as the sign to build the marks anew.
 */
#include "scene/text_block.h"

#include "scene/text_breaks.h"

#include <numeric>

namespace vq
{

namespace
{

constexpr std::string_view ellipsis = "\u2026";

// Letters up to this size stand between pixels, by quarters; above it nobody sees the difference.
constexpr float finelyPlaced = 28;
// Larger ones are painted so large and stretched.
constexpr float mostPixels = 200;

// Their order is the order of painting and also that of a span's three tints.
enum Pass { shadowPass, outlinePass, letterPass, passes };

}

void TextBlock::set(std::string text, std::vector<Span> spans)
{
    text_ = std::move(text);
    spans_ = std::move(spans);
    shape(text_);
}

void TextBlock::shape(std::string text)
{
    shaped_ = std::move(text);
    paragraphs_.clear();
    glyphs_.clear();
    std::vector<Fonts::FaceRun> faces;
    for (const Span& span : spans_)
        faces.push_back({span.end, span.style.face});
    // The <= gives an empty text, or one that ends in a line feed, a last empty paragraph and so a
    // line: "a\n" has the paragraphs 0 to 1 and 2 to 2. Without spans there is no style, and
    // nothing is made.
    for (std::size_t begin = 0; begin <= shaped_.size() && !spans_.empty();) {
        const std::size_t end = std::min(shaped_.find('\n', begin), shaped_.size());
        const std::size_t first = glyphs_.size();
        Fonts::current().shape(shaped_, begin, end, faces, glyphs_);
        paragraphs_.push_back({begin, end, first, glyphs_.size()});
        begin = end + 1;
    }
}

void TextBlock::arrange(const Flow& flow)
{
    flow_ = flow;
    // An earlier call may have left an ellipsis here. The whole text has to be back before its
    // lines are counted, and because cutPlace gives a byte of shaped_ that is used on text_.
    if (shaped_ != text_)
        shape(text_);
    flowLines();
    if (flow_.maxLines > 0 && lines_.size() > static_cast<std::size_t>(flow_.maxLines)) {
        shape(text_.substr(0, cutPlace()).append(ellipsis));
        flowLines();
    }
    placeLines();
    pages_ = nullptr;
}

std::size_t TextBlock::spanAt(std::size_t byte) const
{
    // The last span also takes what lies beyond its end, as an ellipsis may. With ends at 5 and
    // 10, byte 4 is in span 0, bytes 5 and 12 are in span 1.
    std::size_t span = 0;
    while (span + 1 < spans_.size() && byte >= spans_[span].end)
        ++span;
    return span;
}

float TextBlock::advance(const Glyph& glyph) const
{
    const Span& span = spans_[spanAt(glyph.byte)];
    // The font's advance is for a size of 1, while a picture's width is already in units.
    return span.room.width > 0 ? span.room.width : glyph.advance * span.style.size;
}

// For each byte of a paragraph the width of what stands before it in the order of reading.
std::vector<float> TextBlock::widths(const Paragraph& paragraph) const
{
    std::vector<float> widths(paragraph.end - paragraph.begin + 1);
    // An advance is put one byte behind its glyph, so the sum at a place leaves out what begins
    // there. Over three bytes, glyphs of 10 at byte 0 and 12 at byte 2 give 0, 10, 10, 22.
    for (std::size_t i = paragraph.firstGlyph; i < paragraph.lastGlyph; ++i)
        widths[glyphs_[i].byte - paragraph.begin + 1] += advance(glyphs_[i]);
    std::partial_sum(widths.begin(), widths.end(), widths.begin());
    return widths;
}

void TextBlock::flowLines()
{
    lines_.clear();
    for (const Paragraph& paragraph : paragraphs_) {
        float width = 0;
        for (std::size_t i = paragraph.firstGlyph; i < paragraph.lastGlyph; ++i)
            width += advance(glyphs_[i]);
        if (flow_.width > 0 && width > flow_.width)
            wrap(paragraph);
        else
            lines_.push_back({paragraph.begin, paragraph.end});
    }
}

// Fills each line as far as it goes. A word that is longer than a line is cut between two characters.
void TextBlock::wrap(const Paragraph& paragraph)
{
    const std::string_view text = std::string_view(shaped_).substr(paragraph.begin, paragraph.end - paragraph.begin);
    const std::vector<float> before = widths(paragraph);
    const std::vector<std::uint32_t> breaks = lineBreaks(text);
    // Blanks at the end of a line need no room. With letters and blanks of 20 and a width of 60,
    // "aaa bbb" breaks at byte 4, as "aaa" alone fills the 60.
    auto visible = [&](std::size_t begin, std::size_t end) {
        while (end > begin && text[end - 1] == ' ')
            --end;
        return end;
    };
    auto fits = [&](std::size_t begin, std::size_t end) {
        return before[visible(begin, end)] - before[begin] <= flow_.width + 0.01f;
    };
    std::size_t begin = 0;
    auto next = breaks.begin();
    while (begin < text.size()) {
        std::size_t end = begin;
        for (; next != breaks.end() && fits(begin, *next); ++next)
            end = *next;
        if (end == begin) {
            // One character is taken even if it is too wide, or begin would stand still and the
            // loop never end.
            end = characterAfter(text, begin);
            for (std::size_t more = end; more < *next && fits(begin, more); more = characterAfter(text, more))
                end = more;
        }
        lines_.push_back({paragraph.begin + begin, paragraph.begin + (end < text.size() ? visible(begin, end) : end)});
        begin = end;
    }
}

// Where the last line that is allowed has to end to leave room for an ellipsis.
std::size_t TextBlock::cutPlace() const
{
    const Line& last = lines_[static_cast<std::size_t>(flow_.maxLines) - 1];
    const Paragraph& paragraph = *std::find_if(paragraphs_.begin(), paragraphs_.end(),
                                               [&](const Paragraph& each) { return last.begin <= each.end; });
    if (flow_.width <= 0)
        return paragraph.end;
    const std::vector<float> before = widths(paragraph);
    const TextStyle& style = spans_[spanAt(last.begin)].style;
    std::vector<Glyph> dots;
    Fonts::current().shape(ellipsis, 0, ellipsis.size(), {{ellipsis.size(), style.face}}, dots);
    const float room = flow_.width - dots[0].advance * style.size;
    std::size_t place = last.begin;
    // This goes on to the end of the paragraph and not of the line, so part of a wrapped word can
    // still fill the room. If the ellipsis alone is too wide, place stays at the line's start.
    for (std::size_t next = place; next <= paragraph.end; next = characterAfter(shaped_, next)) {
        if (before[next - paragraph.begin] - before[last.begin - paragraph.begin] > room)
            break;
        place = next;
        if (next == paragraph.end)
            break;
    }
    while (place > last.begin && shaped_[place - 1] == ' ')
        --place;
    return place;
}

void TextBlock::placeLines()
{
    places_.assign(glyphs_.size(), {});
    std::vector<std::size_t> lineOf(glyphs_.size());
    std::size_t first = 0;
    for (const Paragraph& paragraph : paragraphs_) {
        std::size_t last = first;
        while (last + 1 < lines_.size() && lines_[last + 1].begin <= paragraph.end)
            ++last;
        for (std::size_t i = paragraph.firstGlyph; i < paragraph.lastGlyph; ++i) {
            std::size_t line = first;
            while (line < last && glyphs_[i].byte >= lines_[line + 1].begin)
                ++line;
            lineOf[i] = line;
            // The glyphs come from left to right, so the width gathered so far is the next one's
            // x. Blanks cut from a wrapped end get a place but add no width, which would shift an
            // aligned line.
            places_[i].x = lines_[line].width;
            if (glyphs_[i].byte < lines_[line].end)
                lines_[line].width += advance(glyphs_[i]);
        }
        first = last + 1;
    }

    size_ = {};
    for (std::size_t i = 0; i < lines_.size(); ++i) {
        // A line is as high as its highest part; pictures stand in the middle of the capitals.
        float above = 0, below = 0;
        // Even an empty line looks at one span, and gets its height from it.
        for (std::size_t span = spanAt(lines_[i].begin); span < spans_.size(); ++span) {
            const float size = spans_[span].style.size;
            const float up = (lineHeight - lineBaseline) * size, down = lineBaseline * size;
            // Without a picture this gives back up and down. With up 16 and down 4 the middle is
            // at 6; a picture 40 high reaches 20 from there both ways, so above is 26 and below
            // 14.
            const float middle = (up - down) / 2, half = std::max(up + down, spans_[span].room.height) / 2;
            above = std::max(above, middle + half);
            below = std::max(below, half - middle);
            if (spans_[span].end >= lines_[i].end)
                break;
        }
        size_.height += above + (i > 0 ? flow_.spacing : 0);
        // Counted down from the top until the whole height is known. Two lines with 16 above, 4
        // below and a spacing of 2 get -16 and -38; the height of 42 makes them 26 and 4.
        lines_[i].baseline = -size_.height;
        size_.height += below;
        size_.width = std::max(size_.width, lines_[i].width);
    }
    if (flow_.width > 0)
        size_.width = flow_.width;
    for (Line& line : lines_)
        line.baseline += size_.height;
    for (std::size_t i = 0; i < glyphs_.size(); ++i) {
        const Line& line = lines_[lineOf[i]];
        places_[i] = {places_[i].x + (size_.width - line.width) * flow_.align, line.baseline};
    }
}

void TextBlock::build(float scale)
{
    Fonts& fonts = Fonts::current();
    // A full set of pages is replaced in the middle of this; then all is built anew, on the new ones.
    do {
        // Taken before the first image is asked for, so that the check at the end notices a change
        // on the way.
        pages_ = fonts.pages();
        marks_.clear();
        // The passes go over the whole text, so that no shadow or outline covers a neighbouring
        // letter.
        for (int pass = 0; pass < passes; ++pass) {
            for (std::size_t i = 0; i < glyphs_.size(); ++i) {
                const std::size_t span = spanAt(glyphs_[i].byte);
                const TextStyle& style = spans_[span].style;
                if (spans_[span].room.width > 0 || (pass == shadowPass && style.shadow == Vec2()) ||
                    (pass == outlinePass && style.outline <= 0))
                    continue;
                const float pixels = style.size * scale;
                // Size 100 at scale 4 covers 400 pixels. It is painted at 200, which is 2 pixels a
                // unit, and its quad stretches it.
                const float painted = std::min(pixels, mostPixels) / pixels * scale; // pixels a unit
                Vec2 at = places_[i] + glyphs_[i].offset * style.size;
                if (pass == shadowPass)
                    at += style.shadow;
                const bool fine = pixels <= finelyPlaced;
                // 10.3 pixels become 41 quarters, which is pixel 10 and quarter 1. The floor keeps
                // the quarter within 0 to 3 below zero too: -0.3 is pixel -1 and quarter 3.
                const float quarters = std::round(at.x * painted * (fine ? 4.0f : 1.0f)) * (fine ? 1.0f : 4.0f);
                const float x = std::floor(quarters / 4), y = std::round(at.y * painted);
                const Fonts::Image& image =
                    fonts.image(glyphs_[i], style.size * painted, pass == letterPass ? 0 : style.outline * painted,
                                static_cast<int>(quarters - x * 4));
                if (image.place.empty() || (image.coloured && pass != letterPass))
                    continue;
                // A mark keeps an index and no colour, so a new shade needs no build. The outline
                // of span 2 has 2 * 3 + 1 = 7.
                const std::size_t tint =
                    image.coloured ? tints_.size() - 1 : span * passes + static_cast<std::size_t>(pass);
                marks_.push_back({{(x + image.place.x) / painted, (y + image.place.y) / painted,
                                   image.place.width / painted, image.place.height / painted},
                                  image.area,
                                  static_cast<std::uint16_t>(tint),
                                  image.page});
            }
        }
    } while (pages_ != fonts.pages());
    builtScale_ = scale;
}

void TextBlock::draw(Canvas& canvas, const Matrix& at, Color shade)
{
    if (shade.a == 0 || glyphs_.empty())
        return;
    // Letters are painted for the pixels they cover once the text stands still; while it moves they are stretched.
    const Vec2 pixels = canvas.pixelsPerUnit();
    const bool first = drawnAt_ == Matrix{0, 0, 0, 0, 0, 0}, still = at == drawnAt_;
    drawnAt_ = at;
    // The root of the determinant is the matrix's scale, however it is turned: doubled both ways
    // at 1.5 pixels a unit, it gives 3. The first draw cannot know yet whether the text moves, so
    // a scaled one is built again once it stands still.
    const float scale = still   ? pixels.y * std::sqrt(std::abs(at.a * at.d - at.b * at.c))
                        : first ? pixels.y
                                : builtScale_;
    // This comes before build, which finds the last tint by the size.
    tints_.resize(spans_.size() * passes + 1);
    if (pages_ != Fonts::current().pages() || std::abs(scale - builtScale_) > 0.01f * scale)
        build(scale);

    Matrix place = at;
    // Whole pixels keep resting text sharp: 10.3 at 2 pixels a unit is 20.6, goes to 21 and
    // becomes 10.5. Moving text would jerk.
    if ((first || still) && at.b == 0 && at.c == 0) {
        place.tx = std::round(at.tx * pixels.x) / pixels.x;
        place.ty = std::round(at.ty * pixels.y) / pixels.y;
    }
    auto times = [](std::uint8_t a, std::uint8_t b) { return static_cast<std::uint8_t>((a * b + 127) / 255); };
    for (std::size_t i = 0; i < spans_.size(); ++i) {
        const TextStyle& style = spans_[i].style;
        const Color letters{times(style.color.r, shade.r), times(style.color.g, shade.g), times(style.color.b, shade.b),
                            times(style.color.a, shade.a)};
        // Shadow and outline fade with the letters, but the colour of shade does not touch them.
        tints_[i * passes + shadowPass] =
            style.shadowColor.withAlpha(times(style.shadowColor.a, letters.a)).premultiplied();
        tints_[i * passes + outlinePass] =
            style.outlineColor.withAlpha(times(style.outlineColor.a, letters.a)).premultiplied();
        tints_[i * passes + letterPass] = letters.premultiplied();
    }
    tints_.back() = Color{255, 255, 255, shade.a}.premultiplied();
    for (const Mark& mark : marks_)
        canvas.quad(*(*pages_)[mark.page], place, mark.place, mark.area, tints_[mark.tint]);
}

}
