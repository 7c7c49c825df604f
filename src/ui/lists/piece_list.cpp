/*
 * Keeps the offered pieces by key, each with its place in the offered order, by which the rows are
 * sorted. A tap and choose both end in mark, which stores the key, has the rows drawn anew and
 * tells the listener. An offer changes the pieces but leaves the chosen key as it was.
 */
#include "ui/lists/piece_list.h"

#include "ui/look.h"
#include "ui/widgets/rich_text.h"

namespace vq
{

Color inkOfQuality(int quality)
{
    return quality > 1 ? getColorByQuality(quality) * rgb(0xb8b8b8) : colorOf("brown");
}

PieceList::PieceList(const Options&) : QEScrollList({.row = "piece_row", .gap = {0, 2}, .bar = true})
{
    show(
        pieces_, [this](ListRow& row, const Placed& placed) { fillRow(row, placed.second); },
        [](const Placed& a, const Placed& b) { return a.first < b.first; });
}

void PieceList::offer(std::vector<ListedPiece> pieces)
{
    // Gathered first, so that nothing is removed from pieces_ while the loop still walks over it.
    std::vector<std::string> gone;
    for (const auto& [key, placed] : pieces_)
        if (std::ranges::count(pieces, key, &ListedPiece::key) == 0)
            gone.push_back(key);
    for (const std::string& key : gone)
        pieces_.remove(key);
    for (std::size_t place = 0; place < pieces.size(); ++place)
        pieces_.set(pieces[place].key, {place, pieces[place]});
}

void PieceList::choose(const std::string& key)
{
    mark(key);
    if (pieces_.contains(key))
        scrollToItem(key);
}

void PieceList::mark(const std::string& key)
{
    // Stored before the refresh, because fillRow compares each piece with it to pick the back
    // picture.
    chosen_ = key;
    refresh();
    if (step_)
        step_(key);
}

void PieceList::fillRow(ListRow& row, const ListedPiece& piece)
{
    row.picture("back").picture(piece.key == chosen_ ? "row_selected" : "row").size(row.size());
    row.part<QEIcons>("icon").show(piece.icon);
    row.label("name").setString(piece.name).color(inkOfQuality(piece.quality));
    row.part<QERichText>("note").setString(piece.note);
    row.part<Node>("ribbon").visible(!piece.ribbon.empty());
    row.label("ribbon_word").setString(piece.ribbon);
    auto& dot = row.part<QERedDot>("dot");
    dot.reSet();
    for (const RedDotId& id : piece.dots)
        dot.bindRdId(id);
    if (piece.calls)
        dot.setShow(true);
    // The tap holds its own copy of the key, since a later offer may replace the piece.
    row.onClicked([this, key = piece.key] { mark(key); });
}

}
