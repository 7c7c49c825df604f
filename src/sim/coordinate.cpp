/*
 * Converts between grid cells, places in a team's block and points of the battle layer, and
 * measures distances in layer units. A step up in x moves a point by (-28, -14), a step up in y by
 * (28, -14).
 */
#include "sim/coordinate.h"

#include "core/errors.h"

#include <cmath>

namespace vq::sim
{

namespace
{
constexpr Point gridOrigin{1600, 1190};
constexpr double halfWidth = 28, halfHeight = 14;

Point operator+(Point a, Point b)
{
    return {a.x + b.x, a.y + b.y};
}
}

Point getPositionByPoint(Cell cell)
{
    return {gridOrigin.x + halfWidth * cell.y - halfWidth * cell.x,
            gridOrigin.y - halfHeight * cell.y - halfHeight * cell.x};
}

Cell getGridPointByPosition(Point touch, Point offset)
{
    // Solves getPositionByPoint for the cell: (1600, 1162) gives 56 / 56 = 1 for both. Rounding
    // down, not towards zero, keeps points beyond the grid out of cell 0.
    const double u = touch.x - offset.x, v = touch.y - offset.y;
    return {static_cast<int>(std::floor((3980 - 2 * v - u) / 56)),
            static_cast<int>(std::floor((780 + u - 2 * v) / 56))};
}

Point getPositionByIndex(int slot)
{
    if (slot < 1 || slot > 15)
        throw Error(fmt::format("there is no place {}: a team holds at most 15 soldiers", slot));
    const int column = columnOf(slot) - 1, place = placeOf(slot) - 1;
    // Place 3 lies at (28, 14), place 8 at (-28, -14): a block column is two cells deep.
    return {-28.0 - 56 * column + 28 * place, 42.0 - 28 * column - 14 * place};
}

double getDistanceByPoints(Point a, Point b)
{
    const double dx = b.x - a.x, dy = b.y - a.y;
    return std::sqrt(dx * dx + dy * dy);
}

double getDistanceInTeam(int slot, int otherSlot)
{
    return getDistanceByPoints(getPositionByIndex(slot), getPositionByIndex(otherSlot));
}

double getDistanceDifferentTeam(Cell a, int slotA, Cell b, int slotB)
{
    return getDistanceByPoints(getPositionByPoint(a) + getPositionByIndex(slotA),
                               getPositionByPoint(b) + getPositionByIndex(slotB));
}

}
