/*
 * Turns the glyphs that `arrange` has placed into textured quads and keeps them from one frame to
 * the next. `draw` picks a scale from the matrix, lets `build` redo the marks when that scale or
 * the glyph pages have changed, then mixes the tints and sends the marks to the canvas. A mark
 * holds the index of a tint and no colour, so a text can fade without being rebuilt. With a
 * filling, the letters go through a texture of their own, while shadows and outlines are still
 * drawn directly.
 */
#include "scene/text/text_block.h"

#include "scene/gpu/canvas.h"

// How a laid out text is painted: quads of letters in three passes, for as many pixels as they cover.

namespace vq
{

namespace
{

// Letters up to this size stand between pixels, by quarters; above it nobody sees the difference.
constexpr float finelyPlaced = 28;
// Larger ones are painted so large and stretched.
constexpr float mostPixels = 200;
// What is painted of each letter, from the back to the front. Each has its tint; the feet of the letters have another.
enum Pass : std::uint8_t { shadowPass, outlinePass, letterPass, footTint, tintsOfSpan };

constexpr int plainEdge = 64; // the head's colour all over

// Takes both as parts of 255 and rounds to the nearest, so 255 leaves the other value as it is;
// 128 and 128 give 64.
std::uint8_t times(std::uint8_t a, std::uint8_t b)
{
    return static_cast<std::uint8_t>((a * b + 127) / 255);
}

// `edge` 0 gives the foot's colour, 64 the head's; what lies beyond is continued.
Color between(Color foot, Color head, int edge)
{
    auto part = [edge](int low, int high) {
        // From 100 at the foot to 200 at the head, edge 96 gives 250; edge 128 would give 300 and
        // is held at 255, as the cast would wrap it.
        return static_cast<std::uint8_t>(std::clamp(low + (high - low) * edge / 64, 0, 255));
    };
    return {part(foot.r, head.r), part(foot.g, head.g), part(foot.b, head.b), part(foot.a, head.a)};
}

}

void TextBlock::fill(Picture picture)
{
    filling_ = std::move(picture);
    // No scale above 0 is near enough to 0, so the next `draw` builds again.
    builtScale_ = 0;
}

void TextBlock::build(float scale)
{
    // Marks point to their page without owning it; `pages_` keeps the pages alive until the next
    // build.
    pages_.assign(1, Fonts::current().pages());
    marks_.clear();
    for (int pass = shadowPass; pass <= letterPass; ++pass) {
        // Set before each pass, so the last value stays: the place where the letters begin.
        letters_ = marks_.size();
        buildPass(pass, scale);
    }
    builtScale_ = scale;
}

void TextBlock::buildPass(int pass, float scale)
{
    Fonts& fonts = Fonts::current();
    for (std::size_t i = 0; i < glyphs_.size(); ++i) {
        const Span& span = spans_[glyphs_[i].run];
        const TextStyle& style = span.style;
        if (span.room.width > 0 || (pass == shadowPass && style.shadow == Vec2()) ||
            (pass == outlinePass && style.outline <= 0))
            continue;
        const float size = sizeOf(span);
        // At scale 15 a letter of size 20 would need 300 pixels; `fine` becomes 10, it is painted
        // with 200, and dividing by `fine` below stretches it to its full size.
        const float fine = std::min(scale, mostPixels / size); // the pixels a unit that it is painted with
        const Vec2 origin = places_[i] + glyphs_[i].offset * size + (pass == shadowPass ? style.shadow : Vec2());
        const float steps = size * fine <= finelyPlaced ? 4 : 1;
        // A small letter at pixel 10.6 goes to 10.5: `x` is 10 and the image is asked for at
        // quarter 2. With one step the quarter is 0.
        const float right = std::round(origin.x * fine * steps) / steps;
        const float x = std::floor(right), y = std::round(origin.y * fine);
        // The shadow gets the outline's width too, so it has the shape of the outlined letter.
        const Fonts::Image& image = fonts.image(glyphs_[i], size * fine, pass == letterPass ? 0 : style.outline * fine,
                                                static_cast<int>((right - x) * 4));
        if (image.place.empty() || (image.coloured && pass != letterPass))
            continue;
        if (pages_.back() != fonts.pages())
            pages_.push_back(fonts.pages());
        const Rect place{(x + image.place.x) / fine, (y + image.place.y) / fine, image.place.width / fine,
                         image.place.height / fine};
        // 0 at the baseline, 64 at the top of the capitals; what hangs below the baseline is
        // negative. The limits keep it within an int8.
        const auto edge = [&](float at) {
            const float capitals = (lineHeight - 2 * lineBaseline) * size;
            return static_cast<std::int8_t>(std::clamp((at - places_[i].y) / capitals * 64, -127.0f, 127.0f));
        };
        const bool shaded = pass == letterPass && style.foot;
        const std::size_t tint = image.coloured
                                     ? spans_.size() * tintsOfSpan
                                     : glyphs_[i].run * std::size_t{tintsOfSpan} + static_cast<std::size_t>(pass);
        marks_.push_back({place, image.area, image.page, static_cast<std::uint16_t>(tint),
                          shaded ? edge(place.y) : std::int8_t{plainEdge},
                          shaded ? edge(place.top()) : std::int8_t{plainEdge}});
    }
}

// Paints the letters in white and multiplies the picture onto them.
void TextBlock::buildFilling(Canvas& canvas)
{
    filledPlace_ = {};
    for (std::size_t i = letters_; i < marks_.size(); ++i)
        filledPlace_ = filledPlace_.unitedWith(marks_[i].place);
    const auto pixels = [this](float length) {
        return std::max(1, static_cast<int>(std::lround(length * builtScale_)));
    };
    filled_ = std::make_unique<Texture>(pixels(filledPlace_.width), pixels(filledPlace_.height), nullptr);
    canvas.pushTarget(*filled_, {filledPlace_.width, filledPlace_.height});
    // Moves the corner of the letters' place to the origin of the texture.
    const Matrix at{1, 0, 0, 1, -filledPlace_.x, -filledPlace_.y};
    // These tints serve the texture alone; `draw` has to mix them again with its own shade
    // afterwards.
    mixTints(Color());
    drawMarks(canvas, at, letters_, marks_.size());
    canvas.setBlend(Blend::multiply);
    for (const Line& line : lines_)
        canvas.quad(*filling_.texture, at, {filledPlace_.x, line.bottom, filledPlace_.width, line.height},
                    filling_.area, Color());
    canvas.popTarget();
}

void TextBlock::mixTints(Color shade)
{
    tints_.resize(spans_.size() * tintsOfSpan + 1);
    for (std::size_t i = 0; i < spans_.size(); ++i) {
        const TextStyle& style = spans_[i].style;
        const Color letters{times(style.color.r, shade.r), times(style.color.g, shade.g), times(style.color.b, shade.b),
                            times(style.color.a, shade.a)};
        // Shadow and outline fade with the letters but don't take the shade's hue: alpha 128
        // behind letters of alpha 128 becomes 64.
        const auto behind = [&](Color own) { return own.withAlpha(times(own.a, letters.a)).premultiplied(); };
        Color* const tints = &tints_[i * tintsOfSpan];
        tints[shadowPass] = behind(style.shadowColor);
        tints[outlinePass] = behind(style.outlineColor);
        tints[letterPass] = letters.premultiplied();
        tints[footTint] = behind(style.foot.value_or(letters));
    }
    tints_.back() = Color{255, 255, 255, shade.a}.premultiplied();
}

void TextBlock::drawMarks(Canvas& canvas, const Matrix& at, std::size_t from, std::size_t to) const
{
    for (std::size_t i = from; i < to; ++i) {
        const Mark& mark = marks_[i];
        const Color head = tints_[mark.tint];
        if (mark.low == plainEdge && mark.high == plainEdge) {
            canvas.quad(*mark.page, at, mark.place, mark.area, head);
            continue;
        }
        const Color foot = tints_[mark.tint + 1u];
        const Color low = between(foot, head, mark.low), high = between(foot, head, mark.high);
        const auto corner = [&](float x, float y, std::uint16_t u, std::uint16_t v, Color colour) {
            const Vec2 point = at.apply({x, y});
            return Canvas::Vertex{point.x, point.y, u, v, colour};
        };
        const Rect& p = mark.place;
        const TextureArea& a = mark.area;
        canvas.quad(*mark.page,
                    {corner(p.x, p.y, a.left, a.bottom, low), corner(p.right(), p.y, a.right, a.bottom, low),
                     corner(p.right(), p.top(), a.right, a.top, high), corner(p.x, p.top(), a.left, a.top, high)});
    }
}

void TextBlock::draw(Canvas& canvas, const Matrix& at, Color shade)
{
    if (shade.a == 0 || glyphs_.empty())
        return;
    // Letters are painted for the pixels they cover. While the text grows or turns they are stretched instead.
    const Vec2 pixels = canvas.pixelsPerUnit();
    // The first time there is no matrix to compare with; the zeros make the text count as growing,
    // but not as moving.
    const Matrix before = std::exchange(drawnAt_, at).value_or(Matrix{0, 0, 0, 0, at.tx, at.ty});
    const bool moving = before.tx != at.tx || before.ty != at.ty;
    const bool steady = before.a == at.a && before.b == at.b && before.c == at.c && before.d == at.d;
    const float scale = steady            ? pixels.y * std::sqrt(std::abs(at.a * at.d - at.b * at.c))
                        : builtScale_ > 0 ? builtScale_
                                          : pixels.y;
    if (scale <= 0)
        return;
    // A change of up to a hundredth is stretched. The last pages are compared, because a build may
    // have met several sets and ends with the newest. Before the first build `pages_` is empty,
    // but then the scale alone decides.
    if (std::abs(scale - builtScale_) > 0.01f * scale || pages_.back() != Fonts::current().pages()) {
        build(scale);
        if (filling_.texture)
            buildFilling(canvas);
    }
    Matrix place = at;
    // Glyphs were rounded to pixels from the text's origin, so a resting, upright text needs that
    // origin on a whole pixel: 10.3 at 2 pixels a unit becomes 10.5. A moving one would jerk.
    if (!moving && at.b == 0 && at.c == 0) {
        place.tx = std::round(at.tx * pixels.x) / pixels.x;
        place.ty = std::round(at.ty * pixels.y) / pixels.y;
    }
    mixTints(shade);
    // With a filling, only the marks before `letters_` are drawn here; the texture brings the
    // letters on top.
    drawMarks(canvas, place, 0, filling_.texture ? letters_ : marks_.size());
    if (filling_.texture)
        canvas.quad(*filled_, place, filledPlace_, TextureArea(), shade.premultiplied());
}

}
