#include "scene/text/text_block.h"

#include "scene/text/plain_text.h"

#include <numeric>
#include <utility>

namespace vq
{

namespace
{

constexpr std::string_view ellipsis = "\u2026";
// Where a long word may be parted. It can't be seen but at the end of a line.
constexpr std::string_view softHyphen = "\u00ad";

// Two lines of small letters are better than one of tiny letters. Where no height is given, they may be so much higher
// than one line.
constexpr float twoLines = 1.4f;
// Letters get no smaller than this to keep a word in one piece.
constexpr float leastForAWord = 0.7f;
// A line holds no more words than this, even if they have no width.
constexpr std::size_t mostWords = 250;

// Where the lines of a text may begin and end; `part` says how much of the room it takes from one place to another. A
// word that is longer than a line is cut between two characters.
std::vector<std::size_t> linePlaces(std::string_view text, const auto& part)
{
    std::vector<std::size_t> places{0};
    for (const std::size_t next : lineBreaks(text)) {
        while (part(places.back(), next) > 1) {
            std::size_t cut = characterAfter(text, places.back());
            for (std::size_t more = cut; more < next && part(places.back(), more) <= 1;
                 more = characterAfter(text, more))
                cut = more;
            if (cut >= next)
                break;
            places.push_back(cut);
        }
        places.push_back(next);
    }
    return places;
}

// What speaks against a line that takes such a part of the room. Centred lines are to be about equally long, and rather
// end with a sentence than in the middle of one. Others fill their room; of those the last one is to be no lonely word.
float costOf(std::string_view line, float part, bool centred, bool last)
{
    constexpr float another = 100, parted = 0.2f, sentence = 0.04f, lonely = 0.25f;
    if (last && !centred)
        return another + std::max(0.0f, lonely - part);
    const bool ends = !last && centred && (line.ends_with('.') || line.ends_with('!') || line.ends_with('?'));
    return another + (1 - part) * (1 - part) + (line.ends_with(softHyphen) ? parted : 0) - (ends ? sentence : 0);
}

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
    for (std::size_t begin = 0; begin <= shaped_.size() && !spans_.empty();) {
        const std::size_t end = std::min(shaped_.find('\n', begin), shaped_.size());
        const std::size_t first = glyphs_.size();
        Fonts::current().shape(shaped_, begin, end, faces, glyphs_);
        paragraphs_.push_back({begin, end, first, glyphs_.size()});
        begin = end + 1;
    }
}

// ---- Lines

void TextBlock::arrange(const Flow& flow)
{
    flow_ = flow;
    if (shaped_ != text_)
        shape(text_);
    flowLines();
    if (flow_.maxLines > 0 && lines_.size() > static_cast<std::size_t>(flow_.maxLines)) {
        shape(text_.substr(0, cutPlace()).append(ellipsis));
        flowLines();
    }
    while (showHyphens())
        flowLines();
    stackLines();
    placeGlyphs();
    builtScale_ = 0;
}

bool TextBlock::cut() const
{
    return shaped_.ends_with(ellipsis) && !text_.ends_with(ellipsis);
}

float TextBlock::advance(const Glyph& glyph) const
{
    const Span& span = spans_[glyph.run];
    return span.room.width > 0 ? span.room.width * shrunk_ : glyph.advance * sizeOf(span);
}

std::size_t TextBlock::spanOf(std::size_t byte) const
{
    std::size_t span = 0;
    while (span + 1 < spans_.size() && byte >= spans_[span].end)
        ++span;
    return span;
}

// For each byte of a paragraph the width of what stands before it in the order of reading.
std::vector<float> TextBlock::widths(const Paragraph& paragraph) const
{
    std::vector<float> widths(paragraph.end - paragraph.begin + 1);
    for (std::size_t i = paragraph.firstGlyph; i < paragraph.lastGlyph; ++i)
        widths[glyphs_[i].byte - paragraph.begin + 1] += advance(glyphs_[i]);
    std::partial_sum(widths.begin(), widths.end(), widths.begin());
    return widths;
}

void TextBlock::flowLines()
{
    shrunk_ = 1;
    const float widest = layLines(!flow_.shrink);
    if (flow_.width <= 0 || widest <= flow_.width)
        return;
    if (!flow_.shrink) {
        // A word that is a little too long for a line makes all letters smaller: in two pieces nobody could read it.
        const float fits = flow_.width / (longestWord() + 0.1f);
        if (fits < 1 && fits >= leastForAWord && !flow_.typed) {
            shrunk_ = fits;
            layLines(true);
        }
        return;
    }
    const float onOneLine = flow_.width / widest;
    stackLines();
    const float height = flow_.height > 0 ? flow_.height : size_.height * twoLines;
    constexpr float step = 0.96f;
    if (flow_.height > 0 || onOneLine < 1 / twoLines)
        for (shrunk_ = std::min(1.0f, flow_.width / longestWord()); shrunk_ > onOneLine; shrunk_ *= step) {
            layLines(true);
            stackLines();
            if (size_.height <= height)
                return;
        }
    shrunk_ = onOneLine;
    layLines(false);
}

// Tells how wide the widest paragraph is on one line.
float TextBlock::layLines(bool mayWrap)
{
    lines_.clear();
    float widest = 0;
    for (const Paragraph& paragraph : paragraphs_) {
        float width = 0;
        for (std::size_t i = paragraph.firstGlyph; i < paragraph.lastGlyph; ++i)
            width += advance(glyphs_[i]);
        widest = std::max(widest, width);
        if (mayWrap && flow_.width > 0 && width > flow_.width)
            wrap(paragraph);
        else
            lines_.push_back({paragraph.begin, paragraph.end, width});
    }
    return widest;
}

// What has to stand on one line: a word, or each part of one that may be parted.
float TextBlock::longestWord() const
{
    float longest = 1;
    for (const Paragraph& paragraph : paragraphs_) {
        const std::string_view text =
            std::string_view(shaped_).substr(paragraph.begin, paragraph.end - paragraph.begin);
        const std::vector<float> before = widths(paragraph);
        std::size_t begin = 0;
        for (const std::size_t next : lineBreaks(text)) {
            std::size_t end = next;
            while (end > begin && text[end - 1] == ' ')
                --end;
            const bool parted = text.substr(0, end).ends_with(softHyphen);
            longest = std::max(longest, before[end] - before[begin] + (parted ? widthOf("-", paragraph.begin) : 0));
            begin = next;
        }
    }
    return longest;
}

// Parts a paragraph into as few lines as it needs, in the way that looks best.
void TextBlock::wrap(const Paragraph& paragraph)
{
    const std::string_view text = std::string_view(shaped_).substr(paragraph.begin, paragraph.end - paragraph.begin);
    const std::vector<float> before = widths(paragraph);
    const float hyphen = text.find(softHyphen) < text.size() ? widthOf("-", paragraph.begin) : 0;
    const bool centred = alignOf(paragraph.begin) == 0.5f;
    const auto visible = [&](std::size_t begin, std::size_t end) {
        while (end > begin && text[end - 1] == ' ')
            --end;
        return end;
    };
    // How much of the room a line takes.
    const auto part = [&](std::size_t begin, std::size_t end) {
        const bool parted = text.substr(0, end).ends_with(softHyphen);
        return (before[visible(begin, end)] - before[begin] + (parted ? hyphen : 0) - 0.01f) / flow_.width;
    };

    const std::vector<std::size_t> places = linePlaces(text, part);
    struct Way {
        float cost = std::numeric_limits<float>::max();
        std::size_t from = 0; // where the line begins that ends here
    };
    std::vector<Way> ways(places.size());
    ways[0].cost = 0;
    const std::size_t last = places.size() - 1;
    for (std::size_t from = 0; from < last; ++from)
        for (std::size_t to = from + 1, most = std::min(last, from + mostWords); to <= most; ++to) {
            const std::size_t begin = places[from], end = places[to];
            if (to > from + 1 && part(begin, end) > 1)
                break;
            if (flow_.typed && to < most && part(begin, places[to + 1]) <= 1)
                continue;
            const std::string_view line = text.substr(begin, visible(begin, end) - begin);
            const float cost = ways[from].cost + costOf(line, part(begin, end), centred, to == last);
            if (cost < ways[to].cost)
                ways[to] = {cost, from};
        }

    const auto first = static_cast<std::ptrdiff_t>(lines_.size());
    for (std::size_t to = last; to > 0; to = ways[to].from) {
        const std::size_t begin = places[ways[to].from], end = places[to];
        const std::size_t shown = end < text.size() ? visible(begin, end) : end;
        lines_.push_back({paragraph.begin + begin, paragraph.begin + shown, before[shown] - before[begin]});
    }
    std::reverse(lines_.begin() + first, lines_.end());
}

// Soft hyphens at the ends of lines become real ones. A hyphen with its line feed has as many bytes as a soft one, so
// all places stay.
bool TextBlock::showHyphens()
{
    std::string text = shaped_;
    for (const Line& line : lines_)
        if (line.end < text.size() && std::string_view(text).substr(0, line.end).ends_with(softHyphen))
            text.replace(line.end - softHyphen.size(), softHyphen.size(), "-\n");
    if (text == shaped_)
        return false;
    shape(std::move(text));
    return true;
}

float TextBlock::widthOf(std::string_view sign, std::size_t byte) const
{
    const Span& span = spans_[spanOf(byte)];
    std::vector<Glyph> glyphs;
    Fonts::current().shape(sign, 0, sign.size(), {{sign.size(), span.style.face}}, glyphs);
    return glyphs[0].advance * sizeOf(span);
}

// Where the last line that is allowed has to end to leave room for an ellipsis.
std::size_t TextBlock::cutPlace() const
{
    const std::size_t begin = lines_[static_cast<std::size_t>(flow_.maxLines) - 1].begin;
    const Paragraph& paragraph =
        *std::find_if(paragraphs_.begin(), paragraphs_.end(), [&](const Paragraph& each) { return begin <= each.end; });
    std::size_t place = paragraph.end;
    if (flow_.width > 0 && !flow_.shrink) {
        const std::vector<float> before = widths(paragraph);
        const float most = before[begin - paragraph.begin] + flow_.width - widthOf(ellipsis, begin);
        while (place > begin && before[place - paragraph.begin] > most)
            place = characterBefore(shaped_, place);
    }
    while (place > begin && shaped_[place - 1] == ' ')
        --place;
    return place;
}

// A line is as high as its highest part. Pictures stand in the middle of the capitals.
void TextBlock::stackLines()
{
    size_ = {flow_.width, 0};
    textWidth_ = 0;
    for (Line& line : lines_) {
        float above = 0, below = 0;
        for (std::size_t i = spanOf(line.begin); i < spans_.size(); ++i) {
            const float up = (lineHeight - lineBaseline) * sizeOf(spans_[i]), down = lineBaseline * sizeOf(spans_[i]);
            const float middle = (up - down) / 2, half = std::max(up + down, spans_[i].room.height * shrunk_) / 2;
            above = std::max(above, middle + half);
            below = std::max(below, half - middle);
            if (spans_[i].end >= line.end)
                break;
        }
        if (size_.height > 0)
            size_.height += flow_.spacing;
        line.height = above + below;
        size_.height += line.height;
        line.bottom = -size_.height;
        line.baseline = line.bottom + below;
        textWidth_ = std::max(textWidth_, line.width);
    }
    if (flow_.width <= 0 || flow_.shrink)
        size_.width = textWidth_;
    for (Line& line : lines_) {
        line.left = (size_.width - line.width) * alignOf(line.begin);
        line.bottom += size_.height;
        line.baseline += size_.height;
    }
}

// The glyphs of a paragraph come from left to right, whatever line they fall into; so each line fills from the left.
void TextBlock::placeGlyphs()
{
    places_.resize(glyphs_.size());
    std::vector<float> pens(lines_.size());
    std::size_t first = 0;
    for (const Paragraph& paragraph : paragraphs_) {
        std::size_t last = first;
        while (last + 1 < lines_.size() && lines_[last + 1].begin <= paragraph.end)
            ++last;
        for (std::size_t i = paragraph.firstGlyph; i < paragraph.lastGlyph; ++i) {
            std::size_t line = first;
            while (line < last && glyphs_[i].byte >= lines_[line + 1].begin)
                ++line;
            places_[i] = {lines_[line].left + pens[line], lines_[line].baseline};
            if (glyphs_[i].byte < lines_[line].end)
                pens[line] += advance(glyphs_[i]);
        }
        first = last + 1;
    }
}

// ---- Places in the text

Rect TextBlock::roomOf(std::size_t span) const
{
    for (std::size_t i = 0; i < glyphs_.size(); ++i)
        if (glyphs_[i].run == span) {
            const Size room{spans_[span].room.width * shrunk_, spans_[span].room.height * shrunk_};
            const float middle = places_[i].y + (lineHeight / 2 - lineBaseline) * sizeOf(spans_[span]);
            return {places_[i].x, middle - room.height / 2, room.width, room.height};
        }
    return {};
}

std::optional<std::size_t> TextBlock::spanAt(Vec2 point) const
{
    for (std::size_t i = 0; i < glyphs_.size(); ++i) {
        const Line& line = lineAt(glyphs_[i].byte);
        if (Rect{places_[i].x, line.bottom, advance(glyphs_[i]), line.height}.contains(point))
            return glyphs_[i].run;
    }
    return {};
}

const TextBlock::Line& TextBlock::lineAt(std::size_t byte) const
{
    std::size_t line = 0;
    while (line + 1 < lines_.size() && byte >= lines_[line + 1].begin)
        ++line;
    return lines_[line];
}

// The characters that share a glyph or a group of glyphs share its width.
Rect TextBlock::caret(std::size_t byte) const
{
    if (lines_.empty())
        return {};
    const Line& line = lineAt(byte);
    byte = std::min(byte, line.end);
    std::size_t begin = line.begin, end = line.end;
    for (const Glyph& glyph : glyphs_) {
        if (glyph.byte <= byte && glyph.byte < line.end)
            begin = std::max<std::size_t>(begin, glyph.byte);
        if (glyph.byte > byte)
            end = std::min<std::size_t>(end, glyph.byte);
    }
    float left = size_.width, right = 0;
    bool leftward = false;
    for (std::size_t i = 0; i < glyphs_.size(); ++i)
        if (glyphs_[i].byte == begin && begin < line.end) {
            left = std::min(left, places_[i].x);
            right = std::max(right, places_[i].x + advance(glyphs_[i]));
            leftward = glyphs_[i].leftward;
        }
    if (left > right)
        return {line.left, line.bottom, 0, line.height};
    const float part = static_cast<float>(byte - begin) / static_cast<float>(std::max<std::size_t>(end - begin, 1));
    return {leftward ? right - (right - left) * part : left + (right - left) * part, line.bottom, 0, line.height};
}

std::size_t TextBlock::byteAt(Vec2 point) const
{
    if (lines_.empty())
        return 0;
    const auto below =
        std::find_if(lines_.begin(), lines_.end() - 1, [&](const Line& line) { return point.y >= line.bottom; });
    std::size_t best = below->begin;
    float nearest = std::numeric_limits<float>::max();
    for (std::size_t byte = best;; byte = characterAfter(shaped_, byte)) {
        const float distance = std::abs(caret(byte).x - point.x);
        if (distance < nearest) {
            nearest = distance;
            best = byte;
        }
        if (byte >= below->end)
            return best;
    }
}

}
