/*
 * Draws filled areas, boxes and lines as triangles with soft edges. The corners go to setEdge(),
 * which brings them into counterclockwise order and cuts them into triangles once, so that draw()
 * only has to place them and find the way outwards at each. Fill, soft edge and border are all
 * built from these two. The order matters throughout: ears are found by it, and `outwards_` points
 * away from the area because of it.
 */
#include "scene/shapes.h"

#include <numbers>

namespace vq
{

namespace
{

constexpr Color clear{0, 0, 0, 0};
constexpr float longestMitre = 3; // how far a sharp corner may stick out, in widths of the line

float cross(Vec2 a, Vec2 b)
{
    return a.x * b.y - a.y * b.x;
}

Vec2 direction(Vec2 from, Vec2 to)
{
    const Vec2 way = to - from;
    // Two points in one place give a zero vector and no division by zero.
    return way * (1 / std::max(way.length(), 1e-6f));
}

// The way to the right of two edges that meet, so long that both move by one unit.
Vec2 mitre(Vec2 before, Vec2 after)
{
    const Vec2 sum{before.y + after.y, -before.x - after.x};
    const float length = sum.length();
    // The right length is 2 / length: edges along (1, 0) and (0, 1) give (1, -1), which moves both
    // by 1. Beyond 3 it is cut to 3, or a needle-sharp corner would stick out without end.
    return length * longestMitre < 2 ? sum * (longestMitre / std::max(length, 1e-6f)) : sum * (2 / (length * length));
}

bool inside(Vec2 p, Vec2 a, Vec2 b, Vec2 c)
{
    return cross(b - a, p - a) >= 0 && cross(c - b, p - b) >= 0 && cross(a - c, p - c) >= 0;
}

// Cuts off one corner after the other that has no other corner in it.
std::vector<std::array<std::uint16_t, 3>> triangulate(const std::vector<Vec2>& corners)
{
    std::vector<std::uint16_t> left(corners.size());
    for (std::size_t i = 0; i < left.size(); ++i)
        left[i] = static_cast<std::uint16_t>(i);
    std::vector<std::array<std::uint16_t, 3>> triangles;
    auto isEar = [&](std::uint16_t a, std::uint16_t b, std::uint16_t c) {
        // Only a left turn can be an ear, which is why the corners have to run counterclockwise.
        if (cross(corners[b] - corners[a], corners[c] - corners[b]) <= 0)
            return false;
        return std::none_of(left.begin(), left.end(), [&](std::uint16_t p) {
            return p != a && p != b && p != c && inside(corners[p], corners[a], corners[b], corners[c]);
        });
    };
    while (left.size() >= 3) {
        const std::size_t count = left.size();
        std::size_t ear = 0;
        while (ear < count && !isEar(left[ear], left[(ear + 1) % count], left[(ear + 2) % count]))
            ++ear;
        ear %= count; // an edge that crosses itself has no ear at last; any will do
        triangles.push_back({left[ear], left[(ear + 1) % count], left[(ear + 2) % count]});
        // The ear's middle corner goes, so the loop ends after n - 2 triangles for n corners.
        left.erase(left.begin() + static_cast<std::ptrdiff_t>((ear + 1) % count));
    }
    return triangles;
}

Canvas::Vertex vertex(Vec2 p, Color colour)
{
    return {p.x, p.y, 0, 0, colour};
}

Color partOf(Color colour, float part)
{
    const auto alpha = static_cast<std::uint8_t>(part * 255 + 0.5f);
    return colour * Color{alpha, alpha, alpha, alpha};
}

}

void Shape::setEdge(std::vector<Vec2> corners)
{
    corners_ = std::move(corners);
    // Becomes twice the area, and negative when the corners run clockwise.
    float area = 0;
    for (std::size_t i = 0; i < corners_.size(); ++i)
        area += cross(corners_[i], corners_[(i + 1) % corners_.size()]);
    if (area < 0)
        std::reverse(corners_.begin(), corners_.end());
    triangles_ = triangulate(corners_);
    placed_.resize(corners_.size());
    outwards_.resize(corners_.size());
}

void Shape::standAround(std::vector<Vec2> corners)
{
    Vec2 low = corners.front(), high = low;
    for (Vec2 p : corners) {
        low = {std::min(low.x, p.x), std::min(low.y, p.y)};
        high = {std::max(high.x, p.x), std::max(high.y, p.y)};
    }
    for (Vec2& p : corners)
        p = p - low;
    size(high.x - low.x, high.y - low.y);
    pos((low + high) * 0.5f);
    setEdge(std::move(corners));
}

// The edge fades over one pixel, half of it inside, which is what a pixel that is partly covered should show.
void Shape::draw(Canvas& canvas, const Matrix& at, Color shade)
{
    const std::size_t count = corners_.size();
    if (count < 3 || shade.a == 0)
        return;
    // Negative when the matrix mirrors. The placed corners then run clockwise, and the way to
    // their right would lead inwards if it weren't turned round below.
    const float turn = at.a * at.d - at.b * at.c;
    for (std::size_t i = 0; i < count; ++i)
        placed_[i] = at.apply(corners_[i]);
    for (std::size_t i = 0; i < count; ++i) {
        const Vec2 before = placed_[(i + count - 1) % count], here = placed_[i], after = placed_[(i + 1) % count];
        outwards_[i] = mitre(direction(before, here), direction(here, after)) * (turn < 0 ? -1.0f : 1.0f);
    }
    const float half = 0.5f / canvas.pixelsPerUnit().x;
    if (fill_.a > 0) {
        const Color colour = (fill_ * shade).premultiplied();
        auto corner = [&](std::uint16_t i) { return vertex(placed_[i] - outwards_[i] * half, colour); };
        // The triangles stop half a pixel inside, where the fading band takes over. Repeating a
        // corner makes a triangle of the quad.
        for (const auto& [a, b, c] : triangles_)
            canvas.quad(canvas.white(), {corner(a), corner(b), corner(c), corner(c)});
        band(canvas, -half, colour, half, clear);
    }
    // Half the border after placing, by the mean of both scales: 3 wide at a scale of 2 gives 3 on
    // each side.
    const float width = borderWidth_ * std::sqrt(std::abs(turn)) / 2;
    if (border_.a > 0 && width > 0) {
        // A border thinner than a pixel is still drawn with its full fade, so it gets paler
        // instead: a `width` of 0.25 with a `half` of 0.5 gives half the colour.
        const Color colour = partOf((border_ * shade).premultiplied(), std::min(1.0f, width / half));
        const float full = std::max(0.0f, width - half);
        band(canvas, -full - 2 * half, clear, -full, colour);
        if (full > 0)
            band(canvas, -full, colour, full, colour);
        band(canvas, full, colour, full + 2 * half, clear);
    }
}

// A closed band along the edge; distances are measured outwards.
void Shape::band(Canvas& canvas, float from, Color fromColour, float to, Color toColour) const
{
    // Starts with the edge from the last corner to the first, which closes the band. It needs the
    // arrays that draw() has just filled, with three corners at least.
    for (std::size_t i = placed_.size() - 1, next = 0; next < placed_.size(); i = next++)
        canvas.quad(canvas.white(), {vertex(placed_[i] + outwards_[i] * from, fromColour),
                                     vertex(placed_[next] + outwards_[next] * from, fromColour),
                                     vertex(placed_[next] + outwards_[next] * to, toColour),
                                     vertex(placed_[i] + outwards_[i] * to, toColour)});
}

Box::Box(Size size, Color colour, float radius) : radius_(radius)
{
    fill(colour);
    Node::size(size);
    Box::onResize();
}

void Box::onResize()
{
    const Size& all = size();
    // A box of 100 x 20 with a radius of 30 gets 10, so that opposite arcs meet and don't cross.
    const float radius = std::min({radius_, all.width / 2, all.height / 2});
    if (radius <= 0)
        return setEdge({{0, 0}, {all.width, 0}, {all.width, all.height}, {0, all.height}});
    // An arc leaves its chord by about radius * angle * angle / 8, so steps that grow with the
    // root keep this near 0.05 units or less for any radius. A radius of 10 gets 8 steps a
    // quarter.
    const int steps =
        static_cast<int>(std::ceil(2.5f * std::sqrt(radius))); // no corner to be seen at two pixels a unit
    const Vec2 centres[] = {{all.width - radius, radius},
                            {all.width - radius, all.height - radius},
                            {radius, all.height - radius},
                            {radius, radius}};
    std::vector<Vec2> corners;
    for (int quarter = 0; quarter < 4; ++quarter)
        for (int i = 0; i <= steps; ++i) {
            const float angle = (static_cast<float>(quarter - 1) + static_cast<float>(i) / static_cast<float>(steps)) *
                                std::numbers::pi_v<float> / 2;
            const Vec2 next = centres[quarter] + Vec2{std::cos(angle), std::sin(angle)} * radius;
            // Arcs touch where no straight side is left. A corner that stood there twice would
            // have an edge without direction, and mitre() would give a length of 2 in place of 1.
            if (corners.empty() || distance(corners.back(), next) > 0.01f)
                corners.push_back(next);
        }
    if (distance(corners.front(), corners.back()) < 0.01f)
        corners.pop_back();
    setEdge(std::move(corners));
}

Line::Line(const std::vector<Vec2>& points, float width, Color colour)
{
    require(points.size() >= 2, "a line has two points at least");
    fill(colour);
    std::vector<Vec2> right, left;
    for (std::size_t i = 0; i < points.size(); ++i) {
        const Vec2 before = i > 0 ? direction(points[i - 1], points[i]) : direction(points[0], points[1]);
        // An end has one edge, which is taken twice, so the line is cut off square there.
        const Vec2 after = i + 1 < points.size() ? direction(points[i], points[i + 1]) : before;
        right.push_back(points[i] + mitre(before, after) * (width / 2));
        left.push_back(points[i] - mitre(before, after) * (width / 2));
    }
    // Along the right side and back along the left gives a closed edge: (0, 0) to (10, 0) with
    // width 2 becomes (0, -1), (10, -1), (10, 1), (0, 1).
    right.insert(right.end(), left.rbegin(), left.rend());
    standAround(std::move(right));
}

Polygon::Polygon(std::vector<Vec2> corners, Color colour)
{
    require(corners.size() >= 3, "an area has three corners at least");
    fill(colour);
    // The corners may run either way round, as setEdge() reverses them if need be.
    standAround(std::move(corners));
}

}
