#pragma once

#include "walking/rules/walk_grid.h"

#include <array>
#include <optional>

namespace vq
{

inline constexpr float lordPace = 260; // pixels of a map that a lord runs in a second

// The cells at which a walk turns, without its start and with its end. From one to the next the line is clear. Empty
// when there is no way.
using Path = std::vector<Cell>;

// Where a walk towards a target ends: there, or on the first walkable cell on the way back to the start.
std::optional<Cell> findWalkablePath(const WalkGrid& grid, Cell start, Cell target);

// Whether the line between two centres touches only walkable cells, be it at a corner.
bool isLineClear(const WalkGrid& grid, Cell from, Cell to);

// Finds the shortest ways over one grid, which has to outlive it and stay as it is. It keeps its memory from one search
// to the next.
class PathFinder
{
public:
    explicit PathFinder(const WalkGrid& grid);

    // The straight line where that is clear. The start may be blocked; the target may not.
    Path findPath(Cell start, Cell target);

private:
    struct Spot {
        std::uint32_t search = 0; // that has reached it last; the rest counts only for this one
        int cost = 0;
        std::uint8_t step = 0; // by which it was reached
        std::uint8_t ways = 0; // a bit for each step that can be taken from it
        bool closed = false;
    };

    int placeOf(Cell cell) const { return (cell.x - 1) * rows_ + cell.y - 1; }
    bool search(Cell start, Cell target);
    Path turnsTo(Cell start, Cell target) const;

    const WalkGrid& grid_;
    const int rows_;
    std::vector<Spot> spots_;
    std::array<std::vector<Cell>, 32> open_; // by the estimate of the whole way, in a ring
    std::uint32_t searches_ = 0;
};

// The eight directions of a map, around the clock. South is down the screen.
enum Direction : std::uint8_t {
    DIR_NORTH = 1,
    DIR_EAST_NORTH,
    DIR_EAST,
    DIR_EAST_SOUTH,
    DIR_SOUTH,
    DIR_WEST_SOUTH,
    DIR_WEST,
    DIR_WEST_NORTH,
};

// Which way somebody faces who goes so far east and south. The four main ones have 30 degrees each, the others 60.
Direction computerDir(double east, double south);

}
