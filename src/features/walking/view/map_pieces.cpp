#include "walking/view/map_pieces.h"

namespace vq
{

namespace
{

// In map pixels around the screen. A running lord takes a second for the first; the second is wider, so that who walks
// to and fro loads nothing twice.
constexpr float loadedWithin = 256, keptWithin = 384;

// Half a pixel less on each side, or the filter would mix in what lies beside the piece, and draw a seam.
TextureArea withoutRim(const Picture& picture)
{
    const int across = 32768 / picture.texture->width(), down = 32768 / picture.texture->height();
    const TextureArea& area = picture.area;
    const auto edge = [](int place) { return static_cast<std::uint16_t>(place); };
    return {edge(area.left + across), edge(area.bottom - down), edge(area.right - across), edge(area.top + down)};
}

}

MapPieces::MapPieces(const PanMap& map, std::function<std::string(int, int)> nameOf)
    : map_(map), nameOf_(std::move(nameOf))
{
    onFrame([this](float) { updateCell(); });
}

bool MapPieces::Window::holds(int row, int column) const
{
    return row >= startRow && row <= endRow && column >= startCol && column <= endCol;
}

MapPieces::Window MapPieces::around(float margin) const
{
    const Size& whole = map_.size();
    const Rect area = map_.inSight().grownBy(margin).cutBy({0, 0, whole.width, whole.height});
    const auto first = [](float pieces) { return static_cast<int>(std::floor(pieces)); };
    const auto last = [](float pieces) { return static_cast<int>(std::ceil(pieces)) - 1; };
    return {first(area.x / CELL_WIDTH), last(area.right() / CELL_WIDTH),
            first((whole.height - area.top()) / CELL_HEIGHT), last((whole.height - area.y) / CELL_HEIGHT)};
}

void MapPieces::updateCell()
{
    const Window near = around(loadedWithin), kept = around(keptWithin);
    if (std::exchange(near_, near) == near)
        return;
    for (auto piece = pieces_.begin(); piece != pieces_.end();) {
        const auto [row, column] = piece->first;
        if (kept.holds(row, column)) {
            ++piece;
        } else {
            piece = pieces_.erase(piece);
            Pictures::current().releaseUnused(nameOf_(row, column));
        }
    }
    for (int row = near.startRow; row <= near.endRow; ++row)
        for (int column = near.startCol; column <= near.endCol; ++column)
            if (const auto [place, isNew] = pieces_.try_emplace({row, column}); isNew) {
                const std::string name = nameOf_(row, column);
                Piece& piece = place->second;
                Pictures::current().preload(
                    piece.loading, {name}, [&piece, name](int, int) { piece.picture = Pictures::current().get(name); });
            }
}

// After a jump of the camera this frame waits for its pieces: better than a hole.
void MapPieces::draw(Canvas& canvas, const Matrix& at, Color shade)
{
    updateCell();
    const Window seen = around(0);
    for (auto& [place, piece] : pieces_) {
        const auto [row, column] = place;
        if (!seen.holds(row, column))
            continue;
        if (!piece.picture.texture)
            piece.picture = Pictures::current().get(nameOf_(row, column));
        const Rect square{static_cast<float>(column) * CELL_WIDTH,
                          map_.size().height - static_cast<float>(row + 1) * CELL_HEIGHT, CELL_WIDTH, CELL_HEIGHT};
        canvas.quad(*piece.picture.texture, at, square, withoutRim(piece.picture), shade.premultiplied());
    }
}

}
