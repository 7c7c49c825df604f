/*
 * Holds the cells of a map and moves them between memory and the packed map file. read unpacks the
 * head, lets the constructor check its sizes, and only then makes room for the cells and unpacks
 * them; write goes the same way back. The other methods turn pixels into cells and back, or gather
 * walkable cells. Cells are stored column by column, and numbers from outside the grid are either
 * clamped or treated as blocked before they become an index.
 */
#include "walking/rules/walk_grid.h"

#include "core/errors.h"

#include <zlib.h>

#include <algorithm>
#include <array>
#include <cmath>

namespace vq
{

namespace
{

// read and write both go through this list, so its order is the order in the file. The seven
// numbers fill 28 of the head's 32 bytes.
constexpr std::array headNumbers{&MapInfo::mapId,    &MapInfo::pieceWidth, &MapInfo::pieceHeight, &MapInfo::gridXNum,
                                 &MapInfo::gridYNum, &MapInfo::gridWidth,  &MapInfo::gridHeight};
constexpr std::size_t headSize = 32;
constexpr int mostPixels = 65535; // a position travels in two bytes
// With this limit the product of both sides is at most 4194304, which fits an int and bounds the
// memory that a head can ask for.
constexpr int mostCells = 2048;   // along one side

// Gives a zlib stream's bytes piece by piece, so that no more is unpacked than the head has promised.
class Inflater
{
public:
    explicit Inflater(std::string_view packed)
    {
        // Only the address is kept, so the packed bytes must outlive the Inflater. zlib takes a
        // pointer that isn't const, but doesn't write through it.
        stream_.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(packed.data()));
        stream_.avail_in = static_cast<uInt>(packed.size());
        require(inflateInit(&stream_) == Z_OK, "zlib doesn't start");
    }
    Inflater(const Inflater&) = delete;
    ~Inflater() { inflateEnd(&stream_); }

    void take(void* into, std::size_t count)
    {
        stream_.next_out = static_cast<Bytef*>(into);
        stream_.avail_out = static_cast<uInt>(count);
        const int result = inflate(&stream_, Z_SYNC_FLUSH);
        // Z_OK alone isn't enough: with room left in the output, the input has run out early. The
        // end of the stream is fine as long as the piece is full.
        if ((result != Z_OK && result != Z_STREAM_END) || stream_.avail_out > 0)
            throw DataError("a map file that is broken, or shorter than it says");
    }

private:
    z_stream stream_{};
};

// The number of the cell in which a distance from the grid's edge ends. A border belongs to the cell before it.
int cellAt(float distance, int cellSize, int cells)
{
    // With cells of 40 pixels, 41 gives cell 2 and 40 still cell 1. 0 would give cell 0, and is
    // lifted to 1. The clamp comes before the cast, since a float too large for an int has no
    // defined result.
    return static_cast<int>(
        std::clamp(std::ceil(distance / static_cast<float>(cellSize)), 1.0f, static_cast<float>(cells)));
}

}

WalkGrid::WalkGrid(const MapInfo& info, GridState all) : info_(info)
{
    const auto within = [](int most, auto... sizes) { return ((sizes >= 1 && sizes <= most) && ...); };
    // Must stand before the product below. A number of the file with its highest bit set arrives
    // here as a negative one, and is refused as well.
    if (!within(mostCells, info.gridXNum, info.gridYNum) ||
        !within(mostPixels, info.pieceWidth, info.pieceHeight, info.gridWidth, info.gridHeight))
        throw DataError(fmt::format("no map has {} by {} cells of {} by {} on {} by {} pixels", info.gridXNum,
                                    info.gridYNum, info.pieceWidth, info.pieceHeight, info.gridWidth, info.gridHeight));
    cells_.assign(static_cast<std::size_t>(info.gridXNum * info.gridYNum), all);
}

WalkGrid WalkGrid::read(std::string_view file)
{
    Inflater bytes(file);
    std::array<std::uint8_t, headSize> head;
    bytes.take(head.data(), head.size());
    MapInfo info;
    const std::uint8_t* next = head.data();
    for (const auto number : headNumbers) {
        std::uint32_t bits = 0;
        // The bytes 44, 1, 0, 0 give 44 + 256 = 300.
        for (int shift = 0; shift < 32; shift += 8)
            bits |= std::uint32_t{*next++} << shift;
        info.*number = static_cast<int>(bits);
    }
    WalkGrid grid(info);
    bytes.take(grid.cells_.data(), grid.cells_.size());
    return grid;
}

std::string WalkGrid::write() const
{
    std::vector<Bytef> plain;
    for (const auto number : headNumbers)
        for (int shift = 0; shift < 32; shift += 8)
            plain.push_back(static_cast<Bytef>(info_.*number >> shift));
    // Fills the spare number with zeros, and has to come before the cells, which begin at byte 32.
    plain.resize(headSize);
    for (const GridState cell : cells_)
        plain.push_back(static_cast<Bytef>(cell));

    // compress needs room for the worst case, and then sets length to what it has used.
    uLongf length = compressBound(plain.size());
    std::string packed(length, '\0');
    require(compress(reinterpret_cast<Bytef*>(packed.data()), &length, plain.data(), plain.size()) == Z_OK,
            "a map can't be packed");
    packed.resize(length);
    return packed;
}

void WalkGrid::set(Cell cell, GridState state)
{
    if (contains(cell))
        cells_[placeOf(cell)] = state;
}

Pixel WalkGrid::grid2Pixel(Cell cell) const
{
    const Pixel net = grid2NetPixel(cell);
    return {net.x, getFlipY(net.y)};
}

Cell WalkGrid::netPixel2Grid(Pixel point) const
{
    return {cellAt(point.x, info_.pieceWidth, info_.gridXNum), cellAt(point.y, info_.pieceHeight, info_.gridYNum)};
}

Pixel WalkGrid::grid2NetPixel(Cell cell) const
{
    // The third cell of 40 pixels spans 80 to 120, and (2 * 3 - 1) * 40 / 2 = 100. Halving comes
    // last and in float, so an odd size keeps its half pixel.
    const auto centre = [](int number, int size) { return static_cast<float>((2 * number - 1) * size) / 2; };
    cell = clamp(cell);
    return {centre(cell.x, info_.pieceWidth), centre(cell.y, info_.pieceHeight)};
}

Cell WalkGrid::clamp(Cell cell) const
{
    return {std::clamp(cell.x, 1, info_.gridXNum), std::clamp(cell.y, 1, info_.gridYNum)};
}

std::vector<Cell> WalkGrid::freeAround(Cell centre, int least, int most) const
{
    std::vector<Cell> free;
    // Both axes must keep the distance: 2 to 3 gives only the four corner blocks of 2 by 2 cells,
    // while a least of 0 takes in the centre itself.
    for (int dx = -most; dx <= most; ++dx)
        for (int dy = -most; dy <= most; ++dy)
            if (const Cell cell{centre.x + dx, centre.y + dy};
                std::abs(dx) >= least && std::abs(dy) >= least && isWalkEnable(cell))
                free.push_back(cell);
    return free;
}

std::vector<Cell> WalkGrid::reachableFrom(std::vector<Cell> starts) const
{
    std::vector<bool> seen(cells_.size());
    std::vector<Cell> reached, open = std::move(starts);
    while (!open.empty()) {
        const Cell cell = open.back();
        open.pop_back();
        // isWalkEnable comes first because it turns away cells outside the grid, for which seen
        // has no place. A cell can wait here several times, once for each neighbour that named it,
        // and is counted once.
        if (!isWalkEnable(cell) || seen[placeOf(cell)])
            continue;
        seen[placeOf(cell)] = true;
        reached.push_back(cell);
        // Four directions are enough: PathFinder takes a diagonal only when both cells beside it
        // are walkable, so two straight steps lead to the same place.
        open.insert(open.end(),
                    {{cell.x - 1, cell.y}, {cell.x + 1, cell.y}, {cell.x, cell.y - 1}, {cell.x, cell.y + 1}});
    }
    return reached;
}

}
