/*
 * The fog is a small texture with one pixel for each grid corner, opaque at first; a seen point
 * clears the nearest pixel, and drawing stretches the texture over the map.
 */
#include "scene/spare/fog.h"

namespace vq
{

FogWarMap::FogWarMap(Size mapSize, Size gridSize)
    : grid_(gridSize), columns_(static_cast<int>(std::ceil(mapSize.width / gridSize.width))),
      rows_(static_cast<int>(std::ceil(mapSize.height / gridSize.height))),
      fog_(columns_ + 1, rows_ + 1,
           std::vector<std::uint8_t>(static_cast<std::size_t>((columns_ + 1) * (rows_ + 1) * 4), 255).data())
{
    size(mapSize).color(rgb(0x101828));
}

void FogWarMap::onUpdateSprite(Vec2 point)
{
    // With a grid of 60, x = 90 gives column 1 and x = 91 gives 2.
    const int column = static_cast<int>(std::ceil(point.x / grid_.width - 0.5f));
    const int row = static_cast<int>(std::ceil(point.y / grid_.height - 0.5f));
    const std::uint8_t clear[4] = {};
    if (column >= 0 && column <= columns_ && row >= 0 && row <= rows_)
        fog_.write(column, rows_ - row, 1, 1, clear);
}

void FogWarMap::draw(Canvas& canvas, const Matrix& at, Color shade)
{
    // Half a pixel is left out at each side, so that pixel centres lie on the grid's corners.
    const float columns = static_cast<float>(columns_), rows = static_cast<float>(rows_);
    canvas.quad(fog_, at, {0, 0, columns * grid_.width, rows * grid_.height},
                TextureArea::of(fog_, 0.5f, 0.5f, columns + 0.5f, rows + 0.5f), shade.premultiplied());
}

}
