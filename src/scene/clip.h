#pragma once

#include "scene/node.h"

namespace vq
{

// Shows its children only inside its own upright rectangle. Outside it they can't be touched either. They may fade out
// before its edges.
class ClipRect : public Node
{
public:
    explicit ClipRect(Size size) { Node::size(size); }

protected:
    void visit(Canvas& canvas, const Matrix& at, Color shade, Color below) override;
    bool admits(Vec2 world) const override { return containsWorld(world); }
    virtual Insets fade() const { return {}; }
};

// Shows its children only where its shapes are: a head in a round frame. Inverted it is the other way round: holes in a
// dark sheet. Shapes cut as smoothly as they are drawn.
//
//     auto& mask = view.add<Mask>().inverted(true);
//     mask.add<Box>(stage.size(), rgb(0)).opacity(128);
//     mask.shapes().add<Disc>(40, rgb(0)).pos(button);
class Mask : public Node
{
public:
    Mask();

    // What is added here cuts and isn't seen itself.
    Node& shapes() { return shapes_; }
    Mask& inverted(bool shapesAreHoles)
    {
        inverted_ = shapesAreHoles;
        return *this;
    }
    // Where a shape has no more alpha than this (0 to 1) it doesn't count, elsewhere it counts fully.
    Mask& threshold(float alpha);

protected:
    void visit(Canvas& canvas, const Matrix& at, Color shade, Color below) override;

private:
    // Nodes that are drawn only when they are asked for.
    struct Shapes : Node {
        void visit(Canvas&, const Matrix&, Color, Color) override {}
        void cut(Canvas& canvas, const Matrix& at) { Node::visit(canvas, at * toParent(), Color(), Color()); }
    };

    Shapes& shapes_;
    Filter edge_;
    bool inverted_ = false;
};

}
