#pragma once

#include "scene/node.h"

// Areas and lines without a picture. Their edges are smooth at any size and turn:
//
//     root.add<Box>(stage.size(), rgb(0)).opacity(128);
//     map.add<Disc>(6, rgb(0xffd040)).border(rgb(0x402000), 1.5f).pos(town);
//     map.add<Line>(std::vector{here, there}, 3, rgb(0xffffff));

namespace vq
{

class Shape : public Node
{
public:
    // What lies inside; the node's own colour and opacity are laid over it as over a picture.
    Shape& fill(Color colour)
    {
        fill_ = colour;
        return *this;
    }
    // Drawn along the edge, half of it inside.
    Shape& border(Color colour, float width)
    {
        border_ = colour;
        borderWidth_ = width;
        return *this;
    }

protected:
    // The corners of the area in order around, in the node's own units. The edge must not cross itself.
    void setEdge(std::vector<Vec2> corners);
    // The same in the parent's units: the node is put around them.
    void standAround(std::vector<Vec2> corners);
    void draw(Canvas& canvas, const Matrix& at, Color shade) override;

private:
    void band(Canvas& canvas, float from, Color fromColour, float to, Color toColour) const;

    std::vector<Vec2> corners_;
    std::vector<std::array<std::uint16_t, 3>> triangles_;
    // As they stand on the canvas, with the way outwards that moves both edges at a corner by one unit.
    std::vector<Vec2> placed_, outwards_;
    Color fill_, border_;
    float borderWidth_ = 0;
};

// A rectangle as large as the node, with round corners if wanted.
class Box : public Shape
{
public:
    Box(Size size, Color colour, float radius = 0);

protected:
    void onResize() override;

private:
    float radius_;
};

class Disc : public Box
{
public:
    Disc(float radius, Color colour) : Box({2 * radius, 2 * radius}, colour, radius) {}
};

// A line through points, or the area between them, given in the units of the node that it is added to.
class Line : public Shape
{
public:
    Line(const std::vector<Vec2>& points, float width, Color colour);
};

class Polygon : public Shape
{
public:
    Polygon(std::vector<Vec2> corners, Color colour);
};

}
