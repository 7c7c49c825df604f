/*
 * Draws part of a sprite by cutting each rectangle of its picture with straight lines and drawing
 * the convex pieces that remain. Positions and texture coordinates are cut together, so the
 * picture is cropped and not squeezed. At 100 % the sprite draws itself, and at 0 nothing is
 * drawn.
 */
#include "scene/progress.h"

#include "scene/tween.h"

#include <numbers>

namespace vq
{

namespace
{

// A rectangle of a picture, or what is left of it.
struct Corner {
    Vec2 at;
    Vec2 uv;
};
struct Piece {
    // A rectangle has four corners and a cut through a convex piece adds one at most, so two cuts
    // give six.
    std::array<Corner, 8> corners;
    std::size_t count = 0;
    void add(const Corner& corner) { corners[count++] = corner; }
};

// Keeps what lies to the left of a line.
void cut(Piece& piece, Vec2 on, Vec2 along)
{
    auto left = [&](const Corner& c) { return along.x * (c.at.y - on.y) - along.y * (c.at.x - on.x); };
    Piece kept;
    for (std::size_t i = 0; i < piece.count; ++i) {
        const Corner &here = piece.corners[i], &next = piece.corners[(i + 1) % piece.count];
        const float a = left(here), b = left(next);
        if (a >= 0)
            kept.add(here);
        if ((a > 0 && b < 0) || (a < 0 && b > 0)) {
            // With `a` 10 and `b` -30 the part is 10 / 40, so the new corner lies a quarter of the
            // way to `next`.
            const float part = a / (a - b);
            kept.add({here.at + (next.at - here.at) * part, here.uv + (next.uv - here.uv) * part});
        }
    }
    piece = kept;
}

}

void Progress::draw(Canvas& canvas, const Matrix& at, Color shade)
{
    if (percent_ >= 100)
        return Sprite::draw(canvas, at, shade);
    if (percent_ <= 0 || !picture().texture || shade.a == 0)
        return;
    const Color colour = tint(shade);
    auto put = [&](const Piece& piece) {
        auto vertex = [&](std::size_t i) {
            const Corner& corner = piece.corners[std::min(i, piece.count - 1)];
            const Vec2 place = at.apply(corner.at);
            return Canvas::Vertex{place.x, place.y, static_cast<std::uint16_t>(corner.uv.x + 0.5f),
                                  static_cast<std::uint16_t>(corner.uv.y + 0.5f), colour};
        };
        // A fan around corner 0, two triangles to a quad. With five corners the second quad
        // repeats the last one; fewer than three draw nothing.
        for (std::size_t i = 1; i + 1 < piece.count; i += 2)
            canvas.quad(*picture().texture, {vertex(0), vertex(i), vertex(i + 1), vertex(i + 2)});
    };
    const float part = percent_ / 100;
    const Vec2 whole = size().vec(), centre = whole * 0.5f;
    eachPart([&](const Rect& r, const TextureArea& area) {
        const float left = area.left, right = area.right, bottom = area.bottom, top = area.top;
        Piece piece;
        piece.add({{r.x, r.y}, {left, bottom}});
        piece.add({{r.right(), r.y}, {right, bottom}});
        piece.add({{r.right(), r.top()}, {right, top}});
        piece.add({{r.x, r.top()}, {left, top}});
        switch (fill_) {
        case Fill::right:
            cut(piece, whole * part, {0, 1});
            break;
        case Fill::left:
            cut(piece, whole * (1 - part), {0, -1});
            break;
        case Fill::up:
            cut(piece, whole * part, {-1, 0});
            break;
        case Fill::down:
            cut(piece, whole * (1 - part), {1, 0});
            break;
        // More than half a sweep isn't convex and one cut can't make it, so the right and the left
        // half are drawn on their own. At 75 % the right half is whole, and the hand points left
        // and keeps the lower part of the left half.
        case Fill::clockwise: {
            const float angle = part * 2 * std::numbers::pi_v<float>;
            const Vec2 hand{std::sin(angle), std::cos(angle)};
            Piece firstHalf = piece;
            cut(firstHalf, centre, {0, -1});
            if (part < 0.5f)
                cut(firstHalf, centre, hand);
            put(firstHalf);
            if (part <= 0.5f)
                return;
            cut(piece, centre, {0, 1});
            cut(piece, centre, hand);
            break;
        }
        }
        put(piece);
    });
}

ActionPtr progressTo(double seconds, float percent)
{
    return tween(
        seconds, [](Node& node) { return static_cast<Progress&>(node).percent(); },
        [percent](Node& node, float from, float part) {
            // From 20 to 80, a part of 0.5 sets 50.
            static_cast<Progress&>(node).percent(from + (percent - from) * part);
        });
}

}
