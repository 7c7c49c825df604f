#include "scene/clip.h"

namespace vq
{

namespace
{

// Whole on one side of the threshold and nothing on the other, but for the one pixel between them.
const auto sharpEdge = std::make_shared<const std::string>(R"(
vec4 shade(vec4 texel, vec4 tint, vec2 at) {
    return vec4(clamp((texel.a - p0.x) / max(fwidth(texel.a), 0.001) + 0.5, 0.0, 1.0));
})");

}

void ClipRect::visit(Canvas& canvas, const Matrix& at, Color shade, Color below)
{
    const auto [left, bottom, right, top] = fade();
    const float x = std::abs(at.a), y = std::abs(at.d);
    canvas.pushClip(at.around({0, 0, size().width, size().height}), {left * x, bottom * y, right * x, top * y});
    if (!canvas.clip().empty())
        Node::visit(canvas, at, shade, below);
    canvas.popClip();
}

Mask::Mask() : shapes_(add<Shapes>()) {}

Mask& Mask::threshold(float alpha)
{
    edge_ = {sharpEdge, {{{std::max(alpha, 0.01f)}}}};
    return *this;
}

void Mask::visit(Canvas& canvas, const Matrix& at, Color shade, Color below)
{
    const Filter* const edge = edge_.shade ? &edge_ : nullptr;
    const Rect area = inverted_ ? canvas.clip() : canvas.clip().cutBy(shapes_.boundsAt(at * shapes_.toParent()));
    if (area.empty())
        return;
    canvas.beginLayer(area);
    Node::visit(canvas, at, shade, below);
    if (inverted_) {
        canvas.setBlend(Blend::cut);
        canvas.setFilter(edge);
        shapes_.cut(canvas, at);
    } else {
        // What is to stay may be several shapes, so they have to be one first.
        canvas.beginLayer(area);
        shapes_.cut(canvas, at);
        canvas.endLayer(Blend::keep, edge);
    }
    canvas.endLayer();
}

}
