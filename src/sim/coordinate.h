#pragma once

#include "core/record.h"

// Where things stand: cells of the battle grid, places in a team's block, and points of the battle layer, on which the
// grid is drawn as diamonds of 56 by 28 units.

namespace vq::sim
{

struct Cell {
    int x = 0, y = 0;

    bool operator==(const Cell&) const = default;
    static void fields(auto& f)
    {
        f("x", &Cell::x, needed);
        f("y", &Cell::y, needed);
    }
};

struct Point {
    double x = 0, y = 0;

    bool operator==(const Point&) const = default;
    static void fields(auto& f)
    {
        f("x", &Point::x, needed);
        f("y", &Point::y, needed);
    }
};

// A team's block has 15 places in three block columns of five. Column 1 lies towards the lower columns of the grid, and
// place 3 of a column on the team's own line.
constexpr int columnOf(int slot)
{
    return (slot + 4) / 5;
}
constexpr int placeOf(int slot)
{
    return (slot - 1) % 5 + 1;
}

Point getPositionByPoint(Cell cell);
// The cell under a point on the screen, while the layer lies at `offset`. It may lie beyond the grid.
Cell getGridPointByPosition(Point touch, Point offset);
// How far a place lies from its team's position.
Point getPositionByIndex(int slot);

double getDistanceByPoints(Point a, Point b);
double getDistanceInTeam(int slot, int otherSlot);
double getDistanceDifferentTeam(Cell a, int slotA, Cell b, int slotB);

}
