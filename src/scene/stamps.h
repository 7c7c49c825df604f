#pragma once

#include "scene/node.h"
#include "scene/pictures.h"

namespace vq
{

// One of the pictures that a ground is stamped with.
struct Stamp {
    Picture picture;
    Vec2 at;
    Vec2 scale{1, 1}; // mirrored with a negative width
    Color colour;
    float foot = 0.5f;    // the part of its height that lies below its place
    Color right = colour; // towards its right edge it runs into this one
};

// A landscape of thousands of pictures, too many to be nodes. They are drawn in their order, under the node's children.
class Stamps : public Node
{
public:
    explicit Stamps(std::vector<Stamp> stamps) : stamps_(std::move(stamps)) {}

private:
    void draw(Canvas& canvas, const Matrix& at, Color shade) override;

    std::vector<Stamp> stamps_;
};

}
