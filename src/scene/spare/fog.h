#pragma once

#include "scene/node.h"

namespace vq
{

// Covers a map and clears up around points that were seen. The node's colour is the fog's.
class FogWarMap : public Node
{
public:
    explicit FogWarMap(Size mapSize, Size gridSize = {60, 60});

    // Clears the fog at the corner of the grid that is nearest to a point of the map.
    void onUpdateSprite(Vec2 point);

protected:
    void draw(Canvas& canvas, const Matrix& at, Color shade) override;

private:
    // One pixel for each corner of the grid; between them the fog thins out by itself.
    Size grid_;
    int columns_, rows_;
    Texture fog_;
};

}
