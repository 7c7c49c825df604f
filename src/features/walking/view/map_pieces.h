#pragma once

#include "scene/pictures.h"
#include "ui/maps/pan_map.h"

namespace vq
{

// A background too large for the memory, cut into squares. Those in sight are always there; those around them are
// loaded in the background, and those further off are let go. A piece may be painted at any size. Only one that is an
// atlas by itself, under its own name, can be let go.
class MapPieces : public Node
{
public:
    static constexpr float CELL_WIDTH = 512, CELL_HEIGHT = 512;

    // A child of the map. Rows count from its top and columns from its left, both from 0.
    MapPieces(const PanMap& map, std::function<std::string(int row, int column)> nameOf);

protected:
    void draw(Canvas& canvas, const Matrix& at, Color shade) override;

private:
    // From the first to the last, both included.
    struct Window {
        int startCol = 0, endCol = -1, startRow = 0, endRow = -1;
        bool holds(int row, int column) const;
        friend bool operator==(const Window&, const Window&) = default;
    };
    struct Piece {
        Picture picture; // without a texture while it loads
        Owner loading;
    };

    Window around(float margin) const;
    void updateCell();

    const PanMap& map_;
    std::function<std::string(int, int)> nameOf_;
    std::map<std::pair<int, int>, Piece> pieces_; // by row and column
    Window near_;
};

}
