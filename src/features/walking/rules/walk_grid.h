#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace vq
{

// A place of the walk grid: the column from the left and the row from the top, both from 1.
struct Cell {
    int x = 0;
    int y = 0;
    friend constexpr bool operator==(Cell, Cell) = default;
};

// A point of a map's picture. Map pixels count from its left bottom, net pixels from its left top.
struct Pixel {
    float x = 0;
    float y = 0;
    friend constexpr bool operator==(Pixel, Pixel) = default;
};

// What a cell is. Any other value is walked on like NORMAL.
enum class GridState : std::uint8_t {
    NO_WALKING = 0,
    NORMAL = 5,
    TRANSPARENT = 6, // behind something: who stands there shows through
};

// The head of a map file, with the names that it has there.
struct MapInfo {
    int mapId = 0;
    int pieceWidth = 0, pieceHeight = 0; // of one cell, in pixels
    int gridXNum = 0, gridYNum = 0;      // columns and rows
    int gridWidth = 0, gridHeight = 0;   // of the whole picture, in pixels
};

// Where one can walk on a map. Its file is one zlib stream: the seven numbers of MapInfo and a spare one, of four bytes
// each with the least first, and then a byte for each cell, column by column.
class WalkGrid
{
public:
    // All cells are alike at first. Throws DataError for sizes that no map has.
    explicit WalkGrid(const MapInfo& info, GridState all = GridState::NORMAL);

    // Throws DataError when the bytes are no whole map file.
    static WalkGrid read(std::string_view file);
    std::string write() const;

    const MapInfo& info() const { return info_; }
    bool contains(Cell cell) const
    {
        return cell.x >= 1 && cell.x <= info_.gridXNum && cell.y >= 1 && cell.y <= info_.gridYNum;
    }

    // Outside the grid everything is blocked, and stays so.
    GridState at(Cell cell) const { return contains(cell) ? cells_[placeOf(cell)] : GridState::NO_WALKING; }
    void set(Cell cell, GridState state);
    bool isWalkEnable(Cell cell) const { return at(cell) != GridState::NO_WALKING; }
    bool isTransparent(Cell cell) const { return at(cell) == GridState::TRANSPARENT; }

    // ---- Between pixels and cells. A cell's pixel is its centre; what lies outside counts as the nearest cell.

    Cell pixel2Grid(Pixel point) const { return netPixel2Grid({point.x, getFlipY(point.y)}); }
    Pixel grid2Pixel(Cell cell) const;
    Cell netPixel2Grid(Pixel point) const;
    Pixel grid2NetPixel(Cell cell) const;
    // A net pixel's y as a map pixel's, and the other way round.
    float getFlipY(float y) const { return static_cast<float>(info_.gridHeight) - y; }
    Cell clamp(Cell cell) const;

    // The walkable cells that lie from `least` to `most` cells away in each of the two axes.
    std::vector<Cell> freeAround(Cell centre, int least, int most) const;
    // All that one can walk to from any of these.
    std::vector<Cell> reachableFrom(std::vector<Cell> starts) const;

private:
    std::size_t placeOf(Cell cell) const
    {
        return static_cast<std::size_t>((cell.x - 1) * info_.gridYNum + cell.y - 1);
    }

    MapInfo info_;
    std::vector<GridState> cells_;
};

}
