/*
 * Draws each stamp that has a texture and may touch the clip as one quad. The clip is first
 * brought into the node's own coordinates, so a stamp can be dropped before the matrix is applied
 * to its corners.
 */
#include "scene/stamps.h"

#include "scene/gpu/canvas.h"

namespace vq
{

void Stamps::draw(Canvas& canvas, const Matrix& at, Color shade)
{
    const Rect seen = at.inverse().around(canvas.clip());
    for (const Stamp& it : stamps_) {
        const auto& [texture, area, size, frame, slice] = it.picture;
        // A negative scale.x puts left beyond right: a mirrored picture 10 wide at 100 has 105 and
        // 95. The test below therefore takes the larger and the smaller of the two.
        const float left = it.at.x + (frame.x - size.width / 2) * it.scale.x, right = left + frame.width * it.scale.x;
        const float bottom = it.at.y + (frame.y - size.height * it.foot) * it.scale.y,
                    top = bottom + frame.height * it.scale.y;
        if (!texture || std::max(left, right) < seen.x || std::min(left, right) > seen.right() || top < seen.y ||
            bottom > seen.top())
            continue;
        const Color colour = (it.colour * shade).premultiplied(), last = (it.right * shade).premultiplied();
        const auto corner = [&](float x, float y, auto u, auto v, Color its) {
            const Vec2 point = at.apply({x, y});
            return Canvas::Vertex{point.x, point.y, u, v, its};
        };
        canvas.quad(*texture,
                    {corner(left, bottom, area.left, area.bottom, colour),
                     corner(right, bottom, area.right, area.bottom, last),
                     corner(right, top, area.right, area.top, last), corner(left, top, area.left, area.top, colour)});
    }
}

}
