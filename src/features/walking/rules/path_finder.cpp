/*
 * Finds how to walk between two cells of a WalkGrid, and which way a walker faces. findPath tries
 * the straight line first. If that is blocked, search spreads out from the start and notes in each
 * spot the step that reached it, turnsTo reads those steps back from the target, and pullTight
 * drops the turns that aren't needed. Lines and searched ways both rest on canStep, so they keep
 * the same rule at corners.
 */
#include "walking/rules/path_finder.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace vq
{

namespace
{

constexpr int straight = 10, diagonal = 14;

struct Step {
    int x, y, cost;
};
// A step's index here is also its bit in Spot::ways and the value of Spot::step, so a byte of ways
// has room for eight and no more.
constexpr Step steps[] = {{0, -1, straight},  {1, 0, straight},  {0, 1, straight}, {-1, 0, straight},
                          {-1, -1, diagonal}, {1, -1, diagonal}, {1, 1, diagonal}, {-1, 1, diagonal}};

// What the way would cost if nothing stood in it.
int estimate(Cell from, Cell to)
{
    // The shorter side is covered by diagonals, the rest straight: 5 across and 2 down give 10 * 5
    // + 4 * 2 = 58, the price of two diagonals and three straight steps.
    const int across = std::abs(to.x - from.x), down = std::abs(to.y - from.y);
    return across > down ? straight * across + (diagonal - straight) * down
                         : straight * down + (diagonal - straight) * across;
}

// Nobody squeezes past a corner.
bool canStep(const WalkGrid& grid, Cell from, int dx, int dy)
{
    // The cell that is left isn't checked, which is what lets a walk begin on a blocked one.
    return grid.isWalkEnable({from.x + dx, from.y + dy}) &&
           (dx == 0 || dy == 0 ||
            (grid.isWalkEnable({from.x + dx, from.y}) && grid.isWalkEnable({from.x, from.y + dy})));
}

// Leaves out every turn that a straight line can pass by.
Path pullTight(const WalkGrid& grid, Cell from, const Path& turns)
{
    Path path;
    // The line from `from` to turns[i] is clear at every pass: either it is a stretch of the
    // searched way, or the pass before has tested it. So a turn is kept only when the one after it
    // can't be seen from the last kept point.
    for (std::size_t i = 0; i < turns.size(); ++i)
        if (i + 1 == turns.size() || !isLineClear(grid, from, turns[i + 1]))
            path.push_back(from = turns[i]);
    return path;
}

}

std::optional<Cell> findWalkablePath(const WalkGrid& grid, Cell start, Cell target)
{
    constexpr int mostSteps = 1000;
    const auto nearest = [](double value) { return static_cast<int>(std::floor(value + 0.5)); };
    Cell at = target;
    for (int done = 0; !grid.isWalkEnable(at); ++done) {
        // Comes before the angle, which has no meaning once both cells are the same. Here the
        // start is blocked too, so there is nowhere to stand.
        if (at == start || done == mostSteps)
            return std::nullopt;
        const double angle = std::atan2(start.y - at.y, start.x - at.x);
        at = {nearest(at.x + std::cos(angle)), nearest(at.y + std::sin(angle))};
    }
    return at;
}

bool isLineClear(const WalkGrid& grid, Cell from, Cell to)
{
    const int across = std::abs(to.x - from.x), down = std::abs(to.y - from.y);
    const int signX = to.x > from.x ? 1 : -1, signY = to.y > from.y ? 1 : -1;
    // Above 0 the line leaves its cell to the side, below 0 up or down, and at 0 through the corner.
    int lead = across - down;
    for (Cell at = from; at != to;) {
        // For 3 across and 1 down, lead runs 2, 0, 4: a step to the side, one through the corner,
        // and one to the side again. On a level or upright line lead never changes its sign, so
        // the sign of the unused axis doesn't matter.
        const int dx = lead >= 0 ? signX : 0, dy = lead <= 0 ? signY : 0;
        if (!canStep(grid, at, dx, dy))
            return false;
        at = {at.x + dx, at.y + dy};
        lead += (dy != 0 ? 2 * across : 0) - (dx != 0 ? 2 * down : 0);
    }
    return grid.isWalkEnable(to);
}

PathFinder::PathFinder(const WalkGrid& grid) : grid_(grid), rows_(grid.info().gridYNum)
{
    spots_.reserve(static_cast<std::size_t>(grid.info().gridXNum * rows_));
    for (int x = 1; x <= grid.info().gridXNum; ++x)
        for (int y = 1; y <= rows_; ++y) {
            // Columns outside and rows inside, the order that placeOf counts in. Blocked cells get
            // their ways too, for a start that lies on one, and no way leads off the grid, so
            // search needs no bounds check.
            Spot& spot = spots_.emplace_back();
            for (int i = 0; i < std::ssize(steps); ++i)
                if (canStep(grid, {x, y}, steps[i].x, steps[i].y))
                    spot.ways |= static_cast<std::uint8_t>(1 << i);
        }
}

Path PathFinder::findPath(Cell start, Cell target)
{
    if (!grid_.contains(start) || !grid_.isWalkEnable(target))
        return {};
    if (isLineClear(grid_, start, target))
        return {target};
    return search(start, target) ? pullTight(grid_, start, turnsTo(start, target)) : Path();
}

// A*. A step raises the estimate of the whole way by at most twice its own cost, so a short ring of buckets keeps the
// open cells in order, and no heap is needed.
bool PathFinder::search(Cell start, Cell target)
{
    // While cells of total 100 are taken out, those waiting have totals from 100 to 128. With more
    // than 28 buckets no two of these totals share one.
    static_assert(std::tuple_size_v<decltype(open_)> > 2 * diagonal);
    const auto bucket = [this](int whole) -> auto&
    {
        return open_[static_cast<std::size_t>(whole) % open_.size()];
    };
    for (auto& cells : open_)
        cells.clear();
    // A new number makes the spots of all earlier searches stale at once, without a pass over the
    // grid. The buckets do need emptying, since a search that finds its target leaves cells in
    // them.
    ++searches_;
    Spot* const spots = spots_.data();
    int waiting = 0;
    const auto reach = [&](Cell cell, int cost, int step) {
        Spot& spot = spots[placeOf(cell)];
        if (spot.search == searches_ && spot.cost <= cost)
            return;
        // The ways belong to the grid and are carried over. An earlier, dearer entry of this cell
        // stays in its bucket, and is passed over later because the spot is closed by then.
        spot = {searches_, cost, static_cast<std::uint8_t>(step), spot.ways, false};
        bucket(cost + estimate(cell, target)).push_back(cell);
        ++waiting;
    };

    reach(start, 0, 0);
    for (int whole = estimate(start, target); waiting > 0; ++whole)
        for (auto& cells = bucket(whole); !cells.empty(); --waiting) {
            const Cell cell = cells.back();
            cells.pop_back();
            // Tested when the cell is taken out, not when it is reached: a cheaper way to it might
            // still turn up until its total is due.
            if (cell == target)
                return true;
            Spot& spot = spots[placeOf(cell)];
            if (std::exchange(spot.closed, true))
                continue;
            for (int i = 0; i < std::ssize(steps); ++i)
                if (spot.ways >> i & 1)
                    reach({cell.x + steps[i].x, cell.y + steps[i].y}, spot.cost + steps[i].cost, i);
        }
    return false;
}

// Follows the last search back from its target.
Path PathFinder::turnsTo(Cell start, Cell target) const
{
    Path turns;
    // No step has this number, so the target itself is always kept. With two steps right and then
    // one down to the right, the target and the cell before it remain.
    int after = -1;
    for (Cell at = target; at != start;) {
        const int step = spots_[static_cast<std::size_t>(placeOf(at))].step;
        if (std::exchange(after, step) != step)
            turns.push_back(at);
        at = {at.x - steps[step].x, at.y - steps[step].y};
    }
    std::ranges::reverse(turns);
    return turns;
}

Direction computerDir(double east, double south)
{
    // Each direction with the angle up to which it holds.
    constexpr std::pair<double, Direction> sectors[] = {
        {-165, DIR_WEST}, {-105, DIR_WEST_NORTH}, {-75, DIR_NORTH}, {-15, DIR_EAST_NORTH},
        {15, DIR_EAST},   {75, DIR_EAST_SOUTH},   {105, DIR_SOUTH}, {165, DIR_WEST_SOUTH}};
    constexpr double rounding = 1e-9;
    // The angle grows clockwise from east: 0 is east, 90 south, -90 north. West lies on both sides
    // of 180, so it has the first sector and also what is left after the last.
    const double angle = std::atan2(south, east) * 180 / std::numbers::pi;
    for (const auto& [upTo, direction] : sectors)
        if (angle <= upTo + rounding)
            return direction;
    return DIR_WEST;
}

}
